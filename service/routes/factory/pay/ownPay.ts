/*
 * Builds what a worker reads about his own wages: one month, the list of his statements, and a
 * report of a year. The month comes from a calculation or a stored statement, and both pass
 * through `ownMonth`, which takes off the part of a salary that lies ahead. The annual report
 * builds on the same monthly figures, adds them up in fen and turns them into yuan at the end. The
 * routes at the bottom choose between these views, and the payslip route also serves other people
 * after a check of who is asking.
 */
import type { Account } from '../../../accounts'
import type {
  MySalaryHistory,
  MySalarySummary,
  OwnMonth,
  WorkerAnnualReport,
} from '../../../../src/core/model/pay/wages'
import type { Api, ApiRequest } from '../../../api'
import { monthOf, monthsOfYear, today } from '../../../clock'
import { within } from '../../../conditions'
import type { AllFields } from '../../../database'
import { fenOf, requestedMonth, sum, roundQuantity } from '../../../fields'
import { refuse } from '../../../refusal'
import { requestedYear } from '../../../yearReport'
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
  // Subtracts in fen, so that yuan fractions leave no rounding error. With a `salary_ahead` of
  // 1800, a total of 4800 is shown as 3000, and a net amount of 1500 would become -300, which
  // `net_amount` below raises to 0.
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

/**
 * A month without a statement counts as unpaid, with a `paid_at` of null.
 */
const paidOn = (row?: Salary) => ({ paid: row?.status === 'paid', paid_at: row?.paid_at ?? null })

/**
 * Lists only months that have a statement, the newest first. Comparing the months as text is
 * enough, because year and month have a fixed width.
 */
const ownHistory = (request: ApiRequest): MySalaryHistory => ({
  list: ownRows(request, 'salary', { user_id: request.user.id })
    .sort((a, b) => b.salary_month.localeCompare(a.salary_month))
    .map((row) => ({ month: row.salary_month, ...ownMonth(statementView(request)(row)), ...paidOn(row) })),
})

function ownSummary(
  request: ApiRequest,
  month: string,
): AllFields<MySalarySummary, 'told_later'> & Pick<MySalarySummary, 'told_later'> {
  const { user } = request
  // The month is calculated here, so the summary also works before a statement exists. The
  // statement adds only the payment status and the rate.
  const pay = wagesOf(request, month, user.id)(user)
  const [statement] = ownRows(request, 'salary', { user_id: user.id, salary_month: month })
  // The rate is frozen by the approval: a settled statement shows the snapshot it holds. An open
  // or absent statement, or one without a snapshot, shows the rate of now.
  return {
    ...ownMonth(pay),
    ...paidOn(statement),
    rate_snapshot:
      (statement && isSettled(statement) && statement.rate_snapshot) || rateSnapshot(request, month)(user),
    deduction_breakdown: pay.deduction_breakdown,
    advance_carried: pay.advance_carried,
    overpaid_carried: pay.overpaid_carried,
    overpaid_items: pay.overpaid_items,
    told_later: latePay(request, user, month),
    fine_items: pay.fine_items,
  }
}

/**
 * The months of a year with earnings or deductions, including a future one that already pays for current
 * work.
 */
function monthsEarned(request: ApiRequest, year: string) {
  // The upper limit is a month, not a year, and is compared as text. If it is 2027-04, the year
  // 2027 gives four months, 2026 all twelve and 2028 none.
  const last = nextUnsettledMonth(request, request.user.id, monthOf(today()))
  return monthsOfYear(year)
    .filter((month) => month <= last)
    .map((month) => {
      const [statement] = ownRows(request, 'salary', { user_id: request.user.id, salary_month: month })
      // Keeps the statement beside the figures, because `annualReport` needs its status. The
      // filter below also keeps a month that has nothing but a deduction.
      return { month, statement, ...ownMonth(wagesOf(request, month, request.user.id)(request.user)) }
    })
    .filter(({ actual, deduction }) => actual || deduction)
}

/** A worker's year: wages earned, paid and outstanding, and their split by month, product and team. */
function annualReport(request: ApiRequest): WorkerAnnualReport {
  const { user, query } = request
  const year = requestedYear(query)
  const months = monthsEarned(request, year)
  type Months = typeof months
  const earned = (rows: Months) => sum(rows, ({ actual }) => fenOf(actual))
  // Each month's net amount is already at least 0, so a month with more deductions than wages
  // doesn't reduce the others.
  const net = (rows: Months) => sum(rows, ({ net_amount }) => fenOf(net_amount))
  // A month without a statement is unpaid too, since its status is undefined.
  const unpaid = (rows: Months) => net(rows.filter(({ statement }) => statement?.status !== 'paid'))
  // Takes the part ahead off each line, as `ownMonth` does for the month, so that the split by
  // product and team also stops at today.
  const lines = months
    .flatMap(({ month }) => linesPaid(request, user)(month))
    .filter(({ kind }) => EARNED.includes(kind))
    .map((line) => ({ ...line, fen: line.fen - (line.ahead ?? 0) }))
  // The first line of a group decides whether a quantity is shown. Two piece lines of 60 and 40
  // pieces for 3000 and 2000 fen become one row with 100 pieces and 50 yuan.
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
  const groups = byId(ownRows(request, 'group'))
  const present = ownRows(request, 'attendance', { user_id: user.id, punch_date: within(year) }).filter(
    ({ punch_in }) => punch_in,
  )
  // Only settled months are compared with the previous year.
  const whole = months.filter(({ statement }) => statement && isSettled(statement))
  const lastYear = String(Number(year) - 1)
  // Moves each settled month back a year by replacing the first four characters: 2027-03 becomes
  // 2026-03.
  const sameMonths = new Set(whole.map(({ month }) => lastYear + month.slice(4)))
  const monthsBefore = monthsEarned(request, lastYear)
  const before = earned(monthsBefore.filter(({ month }) => sameMonths.has(month)))
  // With 5000 earned, 4700 net and 1700 of that unpaid, `settled` is 3000 and `deducted` is 300.
  // The change in `yoy` has one decimal: 5333 after 5000 gives 6.7. It is left out when the
  // earlier months earned nothing, which would mean dividing by 0.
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

/** Endpoints for reading a worker's own wages, and payslips of everyone whose wages the user may see. */
export function addOwnPayRoutes(api: Api) {
  api.get('/salary/my-salary', (request) =>
    request.query.month ? ownSummary(request, needMonth(request.query.month)) : ownHistory(request),
  )
  api.get('/salary/other-income', (request) => {
    const { extras } = wagesOf(request, requestedMonth(request.query), request.user.id)(request.user)
    return { list: extras, total: extras.length }
  })
  api.get('/worker/annual', annualReport)
  api.get('/salary/payslip/by-user-pdf', async (request) => {
    const userId = Number(request.query.user_id)
    // Comes before the search for the person, so that a user who may not see these wages is
    // refused whether or not the person exists.
    needVisibleWages(request, userId)
    const month = needMonth(request.query.month)
    // Searches the people to pay in that month, not the present staff. A missing `user_id` becomes
    // NaN, which equals no id, and ends in the 404.
    const person: Account =
      peopleToPay(request, month).find(({ id }) => id === userId) ?? refuse('员工不存在', 404)
    const file = await payslip(request, person, month)
    return new Response(file, { headers: { 'content-type': 'application/pdf' } })
  })
}
