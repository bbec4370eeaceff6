import type { Account } from './accounts'
import { daysOfMonth, today } from './clock'
import type { Database, Row } from './database'
import { fenOf, sum, wholeFen } from './fields'
import {
  type BonusFields,
  earnedFen,
  recordsOf,
  type WorkDayFields,
  type WorkMonthFields,
  type WorkRecord,
} from './workBook'

export type EarningKind =
  'attendance' | 'piece' | 'dailyHourly' | 'overtime' | 'fixed' | 'monthlyReported' | 'bonus'

/** A piece of wage: every total of the worker's is a sum of these, so all of them agree. */
export interface Earning {
  kind: EarningKind
  day: string
  fen: number
  /** The entry that it was booked by; a marked day's pay has none. */
  record?: WorkRecord
}

const KIND_BY_MODE = {
  piece_quantity: 'piece',
  piece_weight: 'piece',
  daily: 'dailyHourly',
  hourly: 'dailyHourly',
  monthly: 'monthlyReported',
} as const

/**
 * Spreads a month's pay over its paid days. Each day gets what the running total grows by, so the days add up
 * to the month to the fen, and no day beyond the most that is due adds anything.
 */
function spread(salaryFen: number, fullDays: number, days: string[], most = salaryFen) {
  const upTo = (count: number) => Math.min(most, wholeFen((salaryFen * count) / fullDays))
  return days.map((day, index) => ({ day, fen: upTo(index + 1) - upTo(index) }))
}

/**
 * A month at the worker's own salary: only leave is taken off. Until the month is over, each day worked brings its
 * share; the days off are paid with the last of them.
 */
function salaryByDay(user: Account, month: string, salary: number, worked: string[], leave: Set<string>) {
  const calendar = daysOfMonth(month)
  const fullDays = user.full_attendance_enabled ? user.full_attendance_days : calendar.length
  const due = wholeFen((salary * Math.max(0, fullDays - leave.size)) / fullDays)
  if (month >= today().slice(0, 7)) return spread(salary, fullDays, worked, due)
  const days = worked.length ? worked : calendar.filter((day) => !leave.has(day))
  return spread(due, days.length, days)
}

/** What the day marks of one month earn: by the month's agreement, else by the worker's own monthly salary. */
function markedEarnings(
  user: Account,
  month: string,
  marks: Row<WorkDayFields>[],
  salary: number,
  agreed?: WorkMonthFields,
): Earning[] {
  const daysOf = (wanted: WorkDayFields['status']) =>
    marks
      .filter(({ status }) => status === wanted)
      .map(({ work_date }) => work_date)
      .sort()
  const worked = daysOf('work')
  const earnings = (kind: EarningKind, days: { day: string; fen: number }[]) =>
    days.map(({ day, fen }) => ({ kind, day, fen }))

  if (agreed)
    return earnings('attendance', spread(agreed.monthly_salary_cents, agreed.full_attendance_days, worked))
  if (!salary)
    return earnings(
      'attendance',
      worked.map((day) => ({ day, fen: 0 })),
    )
  const leave = new Set(daysOf('leave'))
  const paid = earnings('fixed', salaryByDay(user, month, salary, worked, leave))
  const isFull = user.full_attendance_enabled && !leave.size && worked.length >= user.full_attendance_days
  const bonus = isFull ? fenOf(user.full_attendance_bonus) : 0
  return bonus ? [...paid, { kind: 'bonus', day: worked.at(-1)!, fen: bonus }] : paid
}

/** A bonus counts on the day it was noted, or on the nearest day of the month it is for. */
function bonusDay({ year, month, created_at: noted }: Row<BonusFields>) {
  const days = daysOfMonth(`${year}-${String(month).padStart(2, '0')}`)
  const day = noted.slice(0, 10)
  return day < days[0]! ? days[0]! : day > days.at(-1)! ? days.at(-1)! : day
}

/** Everything the worker has earned, in one month or ever. */
export function earningsOf(db: Database, user: Account, month = ''): Earning[] {
  const own = { user_id: user.id }
  const records = recordsOf(db, user.id, month).filter(earnedFen)
  const marks = db.find<WorkDayFields>('work_day', own).filter(({ work_date }) => work_date.startsWith(month))
  const markedMonths = new Set(marks.map(({ work_date }) => work_date.slice(0, 7)))
  const agreements = db.find<WorkMonthFields>('work_month', own)
  const salary = user.salary_type === 'monthly' && !user.factory_id ? fenOf(user.monthly_salary) : 0
  /** Where the worker has written down the month's salary, the marks only tell the days. */
  const reported = (marked: string) =>
    records.some((record) => record.settlement_mode === 'monthly' && record.work_date.startsWith(marked))
  return [
    ...records.map((record) => ({
      kind: record.record_type === 'overtime' ? ('overtime' as const) : KIND_BY_MODE[record.settlement_mode],
      day: record.work_date,
      fen: record.amount_cents,
      record,
    })),
    ...[...markedMonths].flatMap((marked) =>
      markedEarnings(
        user,
        marked,
        marks.filter(({ work_date }) => work_date.startsWith(marked)),
        reported(marked) ? 0 : salary,
        agreements.find(({ salary_month }) => salary_month === marked),
      ),
    ),
    ...db
      .find<BonusFields>('bonus', own)
      .map((bonus) => ({ kind: 'bonus' as const, day: bonusDay(bonus), fen: fenOf(bonus.amount) }))
      .filter(({ day }) => day.startsWith(month)),
  ]
}

export const total = (earnings: Earning[]) => sum(earnings, ({ fen }) => fen)
export const during = (earnings: Earning[], period: string) =>
  earnings.filter(({ day }) => day.startsWith(period))

/** The days worked in one month: those with an entry or a mark, or as many as a month's salary was written down for. */
function daysWorkedIn(month: Earning[]) {
  const ofDays = month.filter(({ kind }) => kind !== 'bonus' && kind !== 'monthlyReported')
  const reported = sum(month, ({ kind, record }) =>
    kind === 'monthlyReported' ? record!.attendance_days! - record!.leave_days! : 0,
  )
  return Math.max(new Set(ofDays.map(({ day }) => day)).size, reported)
}

export function daysWorked(earnings: Earning[]) {
  const months = new Set(earnings.map(({ day }) => day.slice(0, 7)))
  return sum(months, (month) => daysWorkedIn(during(earnings, month)))
}

export const averageDay = (earnings: Earning[]) => Math.round(total(earnings) / (daysWorked(earnings) || 1))
