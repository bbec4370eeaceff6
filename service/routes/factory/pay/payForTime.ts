import { isRestLeaveType } from '../../../../src/core/model/people/attendance'
import type { Account } from '../../../accounts'
import { daysOfMonth, now, today } from '../../../clock'
import type { Row } from '../../../database'
import { fenOf, sum, roundQuantity, wholeFen } from '../../../fields'
import type { PayTerms } from '../../../payTerms'
import type { SalaryRules } from '../base/config'
import type { Attendance, Leave } from '../base/rows'
import { groupBy } from '../base/shared'
import type { PayFacts } from './facts'
import type { PayKind, PayLine } from './lines'

/** Number of the given days that were approved, unpaid leave. */
export const leaveDays = (leaves: Leave[], days: string[]) =>
  days.filter((day) =>
    leaves.some(
      ({ type, status, start_date, end_date }) =>
        status === 'approved' && !isRestLeaveType(type) && start_date <= day && day <= end_date,
    ),
  ).length

interface MonthlyTerms {
  /** Number of days that a full salary covers. */
  days: number
  /** Number of days of unpaid leave. */
  leave: number
  /** Fraction of the month for which this salary applied. */
  part: number
}

/** Monthly salary in fen for a part of the month, at least 0. Only unpaid leave is deducted, not days off. */
export const monthlySalary = (fen: number, { days, leave, part }: MonthlyTerms) =>
  Math.max(0, wholeFen(fen * part - (fen * leave) / days))

/** The end of the shift, if it has passed without a punch-out. It counts until the worker corrects it. */
const assumedEnd = ({ punch_out, shift_end }: Attendance) =>
  !punch_out && shift_end && shift_end <= now() ? shift_end.slice(11) : undefined

const hoursBetween = (day: Attendance) => {
  const [from, until] = [day.punch_in, day.punch_out ?? assumedEnd(day)]
  if (!from || !until) return 0
  const minutes = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))
  return ((minutes(until) - minutes(from) + 1440) % 1440) / 60
}
/**
 * Total hours between punching in and out. If a punch-out is missing, the hours count up to the end of the
 * shift once that has passed.
 */
export const hoursWorked = (days: Attendance[]) => roundQuantity(sum(days, hoursBetween))

/**
 * Daily or hourly pay for one day; empty for other pay types. `isThere`: whether the person punched in or
 * reported output.
 */
export function timeLines(terms: PayTerms, day: string, isThere: boolean, punches: Row<Attendance>[]) {
  const line = (kind: PayKind, fen: number, name: string): PayLine[] =>
    fen ? [{ kind, day, fen, source: punches[0]?.id ?? 0, name }] : []
  if (terms.salary_type === 'daily' && isThere) return line('day', fenOf(terms.daily_salary), '日薪')
  if (terms.salary_type === 'hourly') {
    const end = punches.map(assumedEnd).find(Boolean)?.slice(0, 5)
    const name = end ? `时薪（未打下班卡，工时算到${end}）` : '时薪'
    return line('hours', wholeFen(fenOf(terms.hourly_rate) * sum(punches, hoursBetween)), name)
  }
  return []
}

/**
 * Monthly salary and full-attendance bonus. If the salary changes within the month, each amount gets its own
 * line.
 */
function salaryLines(facts: PayFacts, person: Account, month: string, rules: SalaryRules): PayLine[] {
  const calendar = daysOfMonth(month)
  const [termsOn, employed] = [facts.termsOf(person), facts.isEmployed(person)]
  const salaryOn = (day: string) => {
    const { salary_type, monthly_salary } = termsOn(day)
    return salary_type === 'monthly' && employed(day) ? fenOf(monthly_salary) : 0
  }
  const stretches = [...groupBy(calendar, salaryOn)].filter(([salary]) => salary)
  const leaveIn = (days: string[]) => leaveDays(facts.leavesOf(person), days)
  const salaries = stretches.flatMap(([salary, days]): PayLine[] => {
    const salaryFor = (coveredDays: string[]) =>
      monthlySalary(salary, {
        days: rules.fullDays || calendar.length,
        leave: leaveIn(coveredDays),
        part: coveredDays.length / calendar.length,
      })
    const fen = salaryFor(days)
    const ahead = fen - Math.min(fen, salaryFor(days.filter((day) => day <= today())))
    const [from, day] = [days[0]!, days.at(-1)!]
    const leave = leaveIn(days)
    return fen ? [{ day, from, source: person.id, kind: 'month', fen, ahead, leave, name: '月薪' }] : []
  })
  // Full attendance is only known at the end of the month. A raise within the month doesn't affect the bonus.
  const isFull =
    calendar.at(-1)! < today() &&
    sum(stretches, ([, days]) => days.length) === calendar.length &&
    !leaveIn(calendar) &&
    !facts.punchesOf(person, month).some(({ status }) => status === 'absent')
  if (!rules.bonus || !salaries.length || !isFull) return salaries
  const bonus = { day: calendar.at(-1)!, source: person.id, fen: rules.bonus, name: '满勤奖' }
  return [...salaries, { ...bonus, kind: 'attendance' }]
}

/** Whether the person is paid by the piece on every day of the month. */
export function isByPiece(facts: PayFacts, person: Account, month: string) {
  const termsOn = facts.termsOf(person)
  return daysOfMonth(month).every((day) => termsOn(day).salary_type === 'piece')
}

/**
 * All time wages of a month, including the monthly salary and the full-attendance bonus. A day with reported
 * output counts as attendance, even without a punch.
 */
export function paidForTime(
  facts: PayFacts,
  person: Account,
  month: string,
  reports: { work_date: string }[],
  rules = facts.rulesOf(month),
): PayLine[] {
  if (isByPiece(facts, person, month)) return []
  const termsOn = facts.termsOf(person)
  const punched = groupBy(facts.punchesOf(person, month), ({ punch_date }) => punch_date)
  const reported = new Set(reports.map(({ work_date }) => work_date))
  const daily = daysOfMonth(month).flatMap((day) => {
    const ofDay = punched.get(day) ?? []
    const isThere = reported.has(day) || ofDay.some(({ punch_in }) => punch_in)
    return timeLines(termsOn(day), day, isThere, ofDay)
  })
  return [...daily, ...salaryLines(facts, person, month, rules)]
}
