import type { Account } from '../../../accounts'
import type {
  MySalaryHistory,
  MySalarySummary,
  OwnMonth,
  WorkerAnnualReport,
} from '../../../../src/core/model/pay/wages'
import type { Api, Ask } from '../../../api'
import { within } from '../../../conditions'
import type { Row, Whole } from '../../../database'
import { fenOf, monthAsked, sum, tidy } from '../../../fields'
import { refuse } from '../../../refusal'
import { yearAsked } from '../../../yearReport'
import { needWagesInSight } from '../base/inCharge'
import { EARNED } from './monthPay'
import type { PayLine } from './lines'
import { hoursWorked } from './payForTime'
import { peopleToPay } from './payLines'
import { isSettled } from './payMonths'
import { payslip } from './payslip'
import { byId, groupBy, ownRows, yuanOf } from '../base/shared'
import { linesPaid, needMonth, rateSnapshot, type Salary, statementView, wagesOf } from './statements'

/** One month of a worker as he reads it himself; a salary stands where the piece wages would. */
export function ownMonth(
  pay: ReturnType<ReturnType<typeof wagesOf>>,
): Whole<OwnMonth, 'month' | 'paid' | 'factory_id' | 'factory_name'> {
  return {
    work_days: pay.work_days,
    total_quantity: pay.total_quantity,
    quantities: pay.quantities,
    piece_amount: yuanOf(fenOf(pay.piece_amount) + fenOf(pay.base_amount)),
    base_amount: pay.base_amount,
    bonus: pay.other_income,
    deduction: pay.deduct_amount,
    actual: pay.total_amount,
  }
}

const paidOn = (row?: Salary) => ({ paid: row?.status === 'paid', paid_at: row?.paid_at ?? null })

const ownHistory = (ask: Ask): MySalaryHistory => ({
  list: ownRows(ask, 'salary', { user_id: ask.user.id })
    .sort((a, b) => b.salary_month.localeCompare(a.salary_month))
    .map((row) => ({ month: row.salary_month, ...ownMonth(statementView(ask)(row)), ...paidOn(row) })),
})

function ownSummary(ask: Ask, month: string): Whole<MySalarySummary> {
  const { user } = ask
  const pay = wagesOf(ask, month, user.id)(user)
  const [statement] = ownRows(ask, 'salary', { user_id: user.id, salary_month: month })
  return {
    ...ownMonth(pay),
    ...paidOn(statement),
    rate_snapshot: statement?.rate_snapshot ?? rateSnapshot(ask, month)(user),
    deduction_breakdown: pay.deduction_breakdown,
    advance_carried: pay.advance_carried,
    overpaid_carried: pay.overpaid_carried,
    overpaid_items: pay.overpaid_items,
    net_amount: pay.net_amount,
    fine_items: pay.fine_items,
  }
}

/** The whole year, as far as its statements are approved. */
function annualReport(ask: Ask): WorkerAnnualReport {
  const { user, query } = ask
  const year = yearAsked(query)
  const booked = ownRows(ask, 'salary', { user_id: user.id }).filter(isSettled)
  const of = (wanted: string) => booked.filter(({ salary_month }) => salary_month.startsWith(wanted))
  const earned = (rows: Row<Salary>[]) => sum(rows, ({ total_amount }) => fenOf(total_amount))
  const statements = of(year).sort((a, b) => a.salary_month.localeCompare(b.salary_month))
  const net = (rows: Row<Salary>[]) => sum(rows, ({ net_amount }) => fenOf(net_amount))
  const settled = net(statements.filter(({ status }) => status === 'paid'))
  const months = new Set(statements.map(({ salary_month }) => salary_month))
  const lines = [...months].flatMap(linesPaid(ask, user)).filter(({ kind }) => EARNED.includes(kind))
  const split = (nameOf: (line: PayLine) => string) =>
    [...groupBy(lines, nameOf)]
      .map(([name, rows]) => ({
        name,
        ...(rows[0]!.kind === 'piece' && { quantity: tidy(sum(rows, ({ quantity = 0 }) => quantity)) }),
        amount: yuanOf(sum(rows, ({ fen }) => fen)),
      }))
      .sort((a, b) => b.amount - a.amount)
  const groups = byId(ownRows(ask, 'group'))
  const present = ownRows(ask, 'attendance', { user_id: user.id, punch_date: within(year) }).filter(
    ({ punch_in }) => punch_in,
  )
  const lastYear = String(Number(year) - 1)
  const sameMonths = of(lastYear).filter(({ salary_month }) => months.has(year + salary_month.slice(4)))
  const before = earned(sameMonths)
  return {
    income: {
      earned: yuanOf(earned(statements)),
      settled: yuanOf(settled),
      unpaid: yuanOf(net(statements) - settled),
      deducted: yuanOf(earned(statements) - net(statements)),
      by_month: statements.map((row) => ({ month: row.salary_month, amount: yuanOf(earned([row])) })),
    },
    attendance: { work_days: present.length, total_hours: hoursWorked(present) },
    by_product: split(({ name }) => name),
    by_group: split(({ kind, group_id }) =>
      kind === 'piece' ? (groups.get(Number(group_id))?.name ?? '未分组') : '计时与其他',
    ).map(({ name, amount }) => ({ name, amount })),
    yoy: before ? { delta_pct: Math.round(((earned(statements) - before) / before) * 1000) / 10 } : undefined,
  }
}

/** What a person reads about his own wages. */
export function answerOwnPay(api: Api) {
  api.get('/salary/my-salary', (ask) =>
    ask.query.month ? ownSummary(ask, needMonth(ask.query.month)) : ownHistory(ask),
  )
  api.get('/salary/other-income', (ask) => {
    const { extras } = wagesOf(ask, monthAsked(ask.query), ask.user.id)(ask.user)
    return { list: extras, total: extras.length }
  })
  api.get('/worker/annual', annualReport)
  api.get('/salary/payslip/by-user-pdf', async (ask) => {
    const userId = Number(ask.query.user_id)
    needWagesInSight(ask, userId)
    const month = needMonth(ask.query.month)
    const person: Account =
      peopleToPay(ask, month).find(({ id }) => id === userId) ?? refuse('员工不存在', 404)
    const file = await payslip(ask, person, month)
    return new Response(file, { headers: { 'content-type': 'application/pdf' } })
  })
}
