import type { Account } from '../../../accounts'
import type { MySalaryHistory, OwnMonth } from '../../../../src/core/model/pay/wages'
import type { Api, Ask } from '../../../api'
import type { Database, AllFields } from '../../../database'
import { monthsInFactories } from '../../../employments'
import { fenOf, number, plain, sum } from '../../../fields'
import { refuse } from '../../../refusal'
import { groupBy, ownRows } from '../base/shared'
import { ownMonth } from './ownPay'
import { payslip } from './payslip'
import { statementView, wagesOf } from './statements'

/** What factories have paid or owe a person, month by month, also when he has left them. */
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

/** The months for which somebody who has left, or works elsewhere now, has got something or waits for it. */
const monthsElsewhere = ({ db, user }: Ask) =>
  factoryMonths(db, user).filter(
    ({ factoryId, pay }) => factoryId !== user.factory_id && (pay.total_amount || pay.deduct_amount),
  )

function pastWages(ask: Ask): MySalaryHistory {
  const list = monthsElsewhere(ask).map(({ factoryId, month, statement, pay }): AllFields<OwnMonth> => ({
    month,
    factory_id: factoryId,
    factory_name: plain(ask.db.get('factory', factoryId)?.name),
    ...ownMonth(pay),
    paid: statement?.status === 'paid',
  }))
  return { list: list.sort((a, b) => b.month.localeCompare(a.month)) }
}

/** In yuan; a member reads among his wages what others owe him. */
export const owedByFormer = (ask: Ask) =>
  ask.user.factory_id
    ? 0
    : sum(pastWages(ask).list, ({ paid, net_amount }) => (paid ? 0 : fenOf(net_amount))) / 100

/** No right is asked for: whoever has left holds none, and his wages are his. */
export function answerPastPay(api: Api) {
  api.get('/salary/past', pastWages)
  api.get('/salary/past/payslip-pdf', async (ask) => {
    const { month, factory_id } = ask.query
    const factoryId = number(factory_id)
    const isOwn = monthsElsewhere(ask).some((row) => row.factoryId === factoryId && row.month === month)
    if (!isOwn) refuse('这个月没有工资', 404)
    const file = await payslip({ db: ask.db, factoryId }, ask.user, month!)
    return new Response(file, { headers: { 'content-type': 'application/pdf' } })
  })
}
