import type { Account } from '../../../accounts'
import type {
  MySalaryHistory,
  MySalarySummary,
  OwnMonth,
  WorkerAnnualReport,
} from '../../../../src/core/model/pay/wages'
import type { Api, Ask } from '../../../api'
import { monthOf, monthsOfYear, today } from '../../../clock'
import { within } from '../../../conditions'
import type { AllFields } from '../../../database'
import { fenOf, monthAsked, sum, roundQuantity } from '../../../fields'
import { refuse } from '../../../refusal'
import { yearAsked } from '../../../yearReport'
import { needVisibleWages } from '../base/managedPeople'
import { EARNED } from './monthPay'
import type { PayLine } from './lines'
import { hoursWorked } from './payForTime'
import { peopleToPay } from './payLines'
import { isSettled, nextUnsettledMonth } from './payMonths'
import { payslip } from './payslip'
import { byId, groupBy, ownRows, yuanOf } from '../base/shared'
import {
  linesPaid,
  needMonth,
  rateSnapshot,
  type Salary,
  statementView,
  latePay,
  wagesOf,
} from './statements'

/**
 * One month's wages as the worker sees them. `piece_amount` includes time wages, and a monthly salary counts
 * only up to today.
 */
export function ownMonth(
  pay: ReturnType<ReturnType<typeof wagesOf>> & Pick<Salary, 'only_total'>,
): AllFields<OwnMonth, 'month' | 'paid' | 'factory_id' | 'factory_name'> {
  const soFar = (yuan: unknown) => yuanOf(fenOf(yuan) - fenOf(pay.salary_ahead))
  return {
    work_days: pay.work_days,
    total_quantity: pay.total_quantity,
    quantities: pay.quantities,
    piece_amount: yuanOf(fenOf(pay.piece_amount) + fenOf(soFar(pay.base_amount))),
    base_amount: soFar(pay.base_amount),
    bonus: pay.other_income,
    deduction: pay.deduct_amount,
    actual: soFar(pay.total_amount),
    salary_ahead: pay.salary_ahead,
    net_amount: Math.max(0, soFar(pay.net_amount)),
    only_total: Boolean(pay.only_total),
  }
}

const paidOn = (row?: Salary) => ({ paid: row?.status === 'paid', paid_at: row?.paid_at ?? null })

const ownHistory = (ask: Ask): MySalaryHistory => ({
  list: ownRows(ask, 'salary', { user_id: ask.user.id })
    .sort((a, b) => b.salary_month.localeCompare(a.salary_month))
    .map((row) => ({ month: row.salary_month, ...ownMonth(statementView(ask)(row)), ...paidOn(row) })),
})

function ownSummary(
  ask: Ask,
  month: string,
): AllFields<MySalarySummary, 'told_later'> & Pick<MySalarySummary, 'told_later'> {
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
    told_later: latePay(ask, user, month),
    fine_items: pay.fine_items,
  }
}

/**
 * The months of a year with earnings or deductions, including a future one that already pays for current
 * work.
 */
function monthsEarned(ask: Ask, year: string) {
  const last = nextUnsettledMonth(ask, ask.user.id, monthOf(today()))
  return monthsOfYear(year)
    .filter((month) => month <= last)
    .map((month) => {
      const [statement] = ownRows(ask, 'salary', { user_id: ask.user.id, salary_month: month })
      return { month, statement, ...ownMonth(wagesOf(ask, month, ask.user.id)(ask.user)) }
    })
    .filter(({ actual, deduction }) => actual || deduction)
}

/** A worker's year: wages earned, paid and outstanding, and their split by month, product and team. */
function annualReport(ask: Ask): WorkerAnnualReport {
  const { user, query } = ask
  const year = yearAsked(query)
  const months = monthsEarned(ask, year)
  type Months = typeof months
  const earned = (rows: Months) => sum(rows, ({ actual }) => fenOf(actual))
  const net = (rows: Months) => sum(rows, ({ net_amount }) => fenOf(net_amount))
  const unpaid = (rows: Months) => net(rows.filter(({ statement }) => statement?.status !== 'paid'))
  const lines = months
    .flatMap(({ month }) => linesPaid(ask, user)(month))
    .filter(({ kind }) => EARNED.includes(kind))
    .map((line) => ({ ...line, fen: line.fen - (line.ahead ?? 0) }))
  const split = (nameOf: (line: PayLine) => string) =>
    [...groupBy(lines, nameOf)]
      .map(([name, rows]) => ({
        name,
        ...(rows[0]!.kind === 'piece' && {
          quantity: roundQuantity(sum(rows, ({ quantity = 0 }) => quantity)),
        }),
        amount: yuanOf(sum(rows, ({ fen }) => fen)),
      }))
      .sort((a, b) => b.amount - a.amount)
  const groups = byId(ownRows(ask, 'group'))
  const present = ownRows(ask, 'attendance', { user_id: user.id, punch_date: within(year) }).filter(
    ({ punch_in }) => punch_in,
  )
  // Only settled months are compared with the previous year.
  const whole = months.filter(({ statement }) => statement && isSettled(statement))
  const lastYear = String(Number(year) - 1)
  const sameMonths = new Set(whole.map(({ month }) => lastYear + month.slice(4)))
  const monthsBefore = monthsEarned(ask, lastYear)
  const before = earned(monthsBefore.filter(({ month }) => sameMonths.has(month)))
  return {
    income: {
      earned: yuanOf(earned(months)),
      settled: yuanOf(net(months) - unpaid(months)),
      unpaid: yuanOf(unpaid(months)),
      unpaid_before: yuanOf(unpaid(monthsBefore)),
      deducted: yuanOf(earned(months) - net(months)),
      by_month: months.map(({ month, actual }) => ({ month, amount: actual })),
    },
    attendance: { work_days: present.length, total_hours: hoursWorked(present) },
    by_product: split(({ name }) => name),
    by_group: split(({ kind, group_id }) =>
      kind === 'piece' ? (groups.get(Number(group_id))?.name ?? '未分组') : '计时与其他',
    ).map(({ name, amount }) => ({ name, amount })),
    yoy: before ? { delta_pct: Math.round(((earned(whole) - before) / before) * 1000) / 10 } : undefined,
  }
}

/** Endpoints for a worker's own wages and payslips. */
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
    needVisibleWages(ask, userId)
    const month = needMonth(ask.query.month)
    const person: Account =
      peopleToPay(ask, month).find(({ id }) => id === userId) ?? refuse('员工不存在', 404)
    const file = await payslip(ask, person, month)
    return new Response(file, { headers: { 'content-type': 'application/pdf' } })
  })
}
