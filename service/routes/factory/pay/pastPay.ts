import type { Account } from '../../../accounts'
import type { MySalaryHistory, OwnMonth } from '../../../../src/core/model/pay/wages'
import type { Api, ApiRequest } from '../../../api'
import type { Database, AllFields } from '../../../database'
import { monthsInFactories } from '../../../employments'
import { fenOf, number, plainText, sum } from '../../../fields'
import { refuse } from '../../../refusal'
import { groupBy, ownRows } from '../base/shared'
import { ownMonth } from './ownPay'
import { payslip } from './payslip'
import { statementView, wagesOf } from './statements'

/** A person's wages from every factory that has employed him, by month. */
function factoryMonths(db: Database, user: Account) {
  return [...groupBy(monthsInFactories(db, user), ({ factoryId }) => factoryId)].flatMap(
    ([factoryId, ofFactory]) => {
      const books = { db, factoryId }
      const viewOf = statementView(books)
      const statements = new Map(
        ownRows(books, 'salary', { user_id: user.id }).map((row) => [row.salary_month, row]),
      )
      return [...new Set(ofFactory.map(({ month }) => month))].map((month) => {
        const statement = statements.get(month)
        const pay = statement ? viewOf(statement) : wagesOf(books, month, user.id)(user)
        return { factoryId, month, statement, pay }
      })
    },
  )
}

/** Months with wages or deductions from factories other than the person's current one. */
const monthsElsewhere = ({ db, user }: ApiRequest) =>
  factoryMonths(db, user).filter(
    ({ factoryId, pay }) => factoryId !== user.factory_id && (pay.total_amount || pay.deduct_amount),
  )

function pastWages(request: ApiRequest): MySalaryHistory {
  const list = monthsElsewhere(request).map(({ factoryId, month, statement, pay }): AllFields<OwnMonth> => ({
    month,
    factory_id: factoryId,
    factory_name: plainText(request.db.get('factory', factoryId)?.name),
    ...ownMonth(pay),
    paid: statement?.status === 'paid',
  }))
  return { list: list.sort((a, b) => b.month.localeCompare(a.month)) }
}

/**
 * Unpaid wages from former factories, in yuan. 0 for members of a factory, who see them among their wages.
 */
export const owedByFormer = (request: ApiRequest) =>
  request.user.factory_id
    ? 0
    : sum(pastWages(request).list, ({ paid, net_amount }) => (paid ? 0 : fenOf(net_amount))) / 100

/** Endpoints for wages from former factories. They need no permission, because former members have none. */
export function addPastPayRoutes(api: Api) {
  api.get('/salary/past', pastWages)
  api.get('/salary/past/payslip-pdf', async (request) => {
    const { month, factory_id } = request.query
    const factoryId = number(factory_id)
    const isOwn = monthsElsewhere(request).some((row) => row.factoryId === factoryId && row.month === month)
    if (!isOwn) refuse('这个月没有工资', 404)
    const file = await payslip({ db: request.db, factoryId }, request.user, month!)
    return new Response(file, { headers: { 'content-type': 'application/pdf' } })
  })
}
