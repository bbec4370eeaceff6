import { type Account, ownPayTerms } from './accounts'
import { daysOfMonth, today } from './clock'
import type { Database, Row } from './database'
import { daysInFactories } from './employments'
import { fenOf, sum, wholeFen } from './fields'
import { type PayTerms, payTermsOf } from './payTerms'
import {
  type BonusFields,
  earnedFen,
  recordsOf,
  type WorkDayFields,
  type WorkMonthFields,
  type WorkRecord,
} from './workBook'

export type EarningKind =
  /** Marked days: their share of the salary agreed for that month, or 0 if none was agreed. */
  | 'attendance'
  | 'piece'
  | 'dailyHourly'
  | 'overtime'
  /** Marked days: the daily wage in the worker's pay terms, or their share of the monthly salary. */
  | 'fixed'
  /** A monthly salary that the worker entered as a record. */
  | 'monthlyReported'
  | 'bonus'
  /** Wages from a factory, also in the months in which the worker joined or left it. */
  | 'factory'

/**
 * An amount that a worker has earned on one day. All totals are sums of these, so they agree with each other.
 */
export interface Earning {
  kind: EarningKind
  day: string
  fen: number
  /** The work entry; missing for other earnings, such as for marked days. */
  record?: WorkRecord
  /** The name of the factory that pays it. */
  factory?: string
  /** The worker has received it already, like every bonus that he recorded. */
  isReceived?: true
}

const KIND_BY_MODE = {
  piece_quantity: 'piece',
  piece_weight: 'piece',
  daily: 'dailyHourly',
  hourly: 'dailyHourly',
  monthly: 'monthlyReported',
} as const

/**
 * Divides a month's pay among its paid days. Each day gets the difference between two rounded running totals,
 * so the days add up to the exact amount, which is never more than `most`.
 */
function spreadPay(salaryFen: number, fullDays: number, days: string[], most = salaryFen) {
  const upTo = (count: number) => Math.min(most, wholeFen((salaryFen * count) / fullDays))
  return days.map((day, index) => ({ day, fen: upTo(index + 1) - upTo(index) }))
}

/**
 * Consecutive days of a month with the same monthly salary and daily wage. They are 0 if none was agreed, or
 * while the worker belonged to a factory.
 */
interface SalaryDays {
  terms: PayTerms
  fen: number
  dayFen: number
  days: string[]
}

function salaryDays(db: Database, user: Account, month: string): SalaryDays[] {
  const termsOn = payTermsOf(db, { user_id: user.id, factory_id: null }, ownPayTerms(user))
  const isEmployed = daysInFactories(db, user)
  const stretches: SalaryDays[] = []
  for (const day of daysOfMonth(month)) {
    const terms = termsOn(day)
    const type = isEmployed(day) ? undefined : terms.salary_type
    const fen = type === 'monthly' ? fenOf(terms.monthly_salary) : 0
    const dayFen = type === 'daily' ? fenOf(terms.daily_salary) : 0
    const last = stretches.at(-1)
    // If the terms for full attendance changed, the last ones count.
    if (last?.fen === fen && last.dayFen === dayFen) Object.assign(last, { terms, days: [...last.days, day] })
    else stretches.push({ terms, fen, dayFen, days: [day] })
  }
  return stretches
}

/**
 * Divides the monthly salary for a month, or a part of it, among its days. Only leave is deducted. In the
 * current month, only the days worked so far earn their share.
 */
function salaryByDay(
  { terms, fen: salary, days: stretch }: SalaryDays,
  worked: string[],
  leave: Set<string>,
) {
  const month = stretch[0]!.slice(0, 7)
  const calendar = daysOfMonth(month)
  const fullDays = terms.full_attendance_enabled ? terms.full_attendance_days : calendar.length
  const daysDue = (fullDays * stretch.length) / calendar.length
  const due = wholeFen((salary * Math.max(0, daysDue - leave.size)) / fullDays)
  if (month >= today().slice(0, 7)) return spreadPay(salary, fullDays, worked, due)
  const days = worked.length ? worked : stretch.filter((day) => !leave.has(day))
  return spreadPay(due, days.length, days)
}

/**
 * The wages for a month's marked days, by the agreement for that month or else by the worker's pay terms. The
 * daily wage isn't paid again for days on which a record of day work states the pay.
 */
function markedEarnings(
  marks: Row<WorkDayFields>[],
  salaries: SalaryDays[],
  records: WorkRecord[],
  agreed?: WorkMonthFields,
) {
  const daysOf = (wanted: WorkDayFields['status'], among?: string[]) =>
    marks
      .filter(({ status, work_date }) => status === wanted && (!among || among.includes(work_date)))
      .map(({ work_date }) => work_date)
      .sort()
  const earnings = (kind: EarningKind, days: { day: string; fen: number }[]) =>
    days.map(({ day, fen }): Earning => ({ kind, day, fen }))

  if (agreed)
    return earnings(
      'attendance',
      spreadPay(agreed.monthly_salary_cents, agreed.full_attendance_days, daysOf('work')),
    )
  const recordedDays = new Set(
    records
      .filter(({ record_type, settlement_mode }) => record_type === 'normal' && settlement_mode === 'daily')
      .map(({ work_date }) => work_date),
  )
  const paid = salaries.flatMap((salary) => {
    const worked = daysOf('work', salary.days)
    if (salary.fen)
      return earnings('fixed', salaryByDay(salary, worked, new Set(daysOf('leave', salary.days))))
    return worked.flatMap((day) => {
      const fen = recordedDays.has(day) ? 0 : salary.dayFen
      return earnings(fen ? 'fixed' : 'attendance', [{ day, fen }])
    })
  })
  // A raise within the month doesn't affect the bonus for full attendance.
  const { full_attendance_enabled, full_attendance_days, full_attendance_bonus } = salaries.at(-1)!.terms
  const worked = daysOf('work')
  const isFull =
    full_attendance_enabled &&
    salaries.every(({ fen }) => fen) &&
    !daysOf('leave').length &&
    worked.length >= full_attendance_days
  const bonus = isFull ? fenOf(full_attendance_bonus) : 0
  return bonus ? [...paid, { kind: 'bonus' as const, day: worked.at(-1)!, fen: bonus }] : paid
}

/** The day to which a bonus belongs: when it was recorded, or the nearest day in its month. */
function bonusDay({ year, month, created_at: noted }: Row<BonusFields>) {
  const days = daysOfMonth(`${year}-${String(month).padStart(2, '0')}`)
  const day = noted.slice(0, 10)
  return day < days[0]! ? days[0]! : day > days.at(-1)! ? days.at(-1)! : day
}

/**
 * All earnings from a worker's own ledger, in one month or in total. Wages from factories aren't included.
 */
export function earningsOf(db: Database, user: Account, month = ''): Earning[] {
  const own = { user_id: user.id }
  const allRecords = recordsOf(db, user.id, month)
  const records = allRecords.filter(earnedFen)
  const marks = db.find('work_day', own).filter(({ work_date }) => work_date.startsWith(month))
  const markedMonths = new Set(marks.map(({ work_date }) => work_date.slice(0, 7)))
  const agreements = db.find('work_month', own)
  /** Whether the worker entered the salary for this month, even as 0. Marked days then earn nothing more. */
  const reported = (marked: string) =>
    allRecords.some((record) => record.settlement_mode === 'monthly' && record.work_date.startsWith(marked))
  return [
    ...records.map((record) => ({
      kind: record.record_type === 'overtime' ? ('overtime' as const) : KIND_BY_MODE[record.settlement_mode],
      day: record.work_date,
      fen: record.amount_cents,
      record,
    })),
    ...[...markedMonths].flatMap((marked) =>
      markedEarnings(
        marks.filter(({ work_date }) => work_date.startsWith(marked)),
        salaryDays(db, user, marked).map((part) =>
          reported(marked) ? { ...part, fen: 0, dayFen: 0 } : part,
        ),
        allRecords,
        agreements.find(({ salary_month }) => salary_month === marked),
      ),
    ),
    ...db
      .find('bonus', own)
      .map((bonus) => ({
        kind: 'bonus' as const,
        day: bonusDay(bonus),
        fen: fenOf(bonus.amount),
        isReceived: true as const,
      }))
      .filter(({ day }) => day.startsWith(month)),
  ]
}

/** The sum of earnings in fen. */
export const total = (earnings: Earning[]) => sum(earnings, ({ fen }) => fen)
/** The earnings within a year, month or day, such as "2027-01". */
export const earningsIn = (earnings: Earning[], period: string) =>
  earnings.filter(({ day }) => day.startsWith(period))

/**
 * The days worked in one month: those with an entry or a mark, or the number of days in the worker's monthly
 * salary entry if that is higher.
 */
function daysWorkedIn(month: string, earnings: Earning[]) {
  // Days in a factory are included as earnings of 0 with the kind `attendance`.
  const ofDays = earnings.filter(({ kind }) => !['bonus', 'monthlyReported', 'factory'].includes(kind))
  const reported = sum(earnings, ({ kind, record }) =>
    kind === 'monthlyReported' ? record!.attendance_days! - record!.leave_days! : 0,
  )
  // Two monthly salaries are earned on the same days, so they can't add up to more than the month has.
  return Math.max(new Set(ofDays.map(({ day }) => day)).size, Math.min(reported, daysOfMonth(month).length))
}

/**
 * The number of days worked for these earnings. For each month, these are the days with entries or marks, or
 * those stated in its salary entry if they are more.
 */
export function daysWorked(earnings: Earning[]) {
  const months = new Set(earnings.map(({ day }) => day.slice(0, 7)))
  return sum(months, (month) => daysWorkedIn(month, earningsIn(earnings, month)))
}

/** The average earnings for a day worked, in fen; the total if there are no such days. */
export const averageDay = (earnings: Earning[]) => Math.round(total(earnings) / (daysWorked(earnings) || 1))
