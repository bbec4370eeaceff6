import type { Account } from './accounts'
import { daysOfMonth } from './clock'
import type { Database, Row } from './database'
import { fenOf, sum, wholeFen, yuan } from './fields'

/** One entry of an independent worker, as it is stored. */
export interface WorkRecordFields {
  user_id: number
  record_type: 'normal' | 'overtime' | 'penalty' | 'leave'
  settlement_mode: 'piece_quantity' | 'piece_weight' | 'daily' | 'hourly' | 'monthly'
  pricing_mode?: string
  product_id?: number
  product_name?: string
  unit?: string
  unit_price_snapshot?: number
  quantity?: number
  gross_weight?: number
  tare_weight?: number
  net_weight?: number
  rate_cents?: number
  input_mode?: string
  day_work_ratio?: number
  day_fraction_tenths?: number
  work_hours?: number
  work_content: string | null
  work_date: string
  work_time: string | null
  shift: string | null
  place_id: number | null
  temporary_location: string | null
  paid_on_workday: 0 | 1
  /** Below zero for a penalty. */
  amount_cents: number
  /** What collections have settled of it. */
  paid_cents: number
  note: string | null
  /** Why it was changed or brought back last. */
  edit_reason?: string
  restore_reason?: string
  deleted_at: string | null
}
export type WorkRecord = Row<WorkRecordFields>

export interface WorkPlaceFields {
  user_id: number
  kind: 'project' | 'factory'
  name: string
  address: string
  contact: string
  default_daily_rate_cents: number | null
  status: 'active' | 'ended'
  archived_at: string | null
}

export interface WorkMonthFields {
  user_id: number
  salary_month: string
  monthly_salary_cents: number
  full_attendance_days: number
}

export interface WorkDayFields {
  user_id: number
  work_date: string
  status: 'work' | 'rest' | 'leave'
  note: string
}

export interface BonusFields {
  user_id: number
  bonus_type: 'monthly' | 'yearly'
  year: number
  month: number
  amount: number
  note: string | null
}

/** The worker's entries that are not in the recycle bin, latest work first. */
export function recordsOf(db: Database, userId: number, month = '') {
  return db
    .find<WorkRecordFields>('work_record', { user_id: userId, deleted_at: null })
    .filter((record) => record.work_date.startsWith(month))
    .sort((a, b) => whenWorked(b).localeCompare(whenWorked(a)) || b.id - a.id)
}
const whenWorked = ({ work_date: day, work_time: time }: WorkRecord) => `${day}${time?.slice(10) ?? ''}`

export const isPiece = (record: WorkRecord) =>
  record.record_type === 'normal' && record.settlement_mode.startsWith('piece')

export const earnedFen = (record: WorkRecord) => Math.max(0, record.amount_cents)
export const paidFen = (record: WorkRecord) =>
  record.paid_on_workday ? earnedFen(record) : record.paid_cents
export const unpaidFen = (record: WorkRecord) => earnedFen(record) - paidFen(record)

export const settledView = (earned: number, paid: number) =>
  earned > 0 && paid >= earned ? 'settled' : paid > 0 ? 'partial' : 'unsettled'

/** Entries as the worker sees them, with the place by its name of today. */
export function describeRecords(db: Database, userId: number, records: WorkRecord[]) {
  const places = new Map(
    db.find<WorkPlaceFields>('work_place', { user_id: userId }).map((place) => [place.id, place]),
  )
  return records.map((record) => {
    const place = record.place_id ? places.get(record.place_id) : undefined
    return {
      ...record,
      unit_price: record.unit_price_snapshot,
      amount: yuan(record.amount_cents),
      paid_cents: paidFen(record),
      unpaid_cents: unpaidFen(record),
      settled_view: settledView(earnedFen(record), paidFen(record)),
      place_name: place?.name ?? null,
      place_kind: place?.kind ?? null,
      production_time: record.work_time?.replace('T', ' ') ?? record.created_at,
    }
  })
}

export type EarningKind =
  'attendance' | 'piece' | 'dailyHourly' | 'overtime' | 'fixed' | 'monthlyReported' | 'bonus'

/** A piece of income: every total of the worker's is a sum of these. Bonuses belong to a month but to no day. */
export interface Earning {
  kind: EarningKind
  month: string
  day?: string
  fen: number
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
 * to the month to the fen, and no day beyond full attendance adds anything.
 */
function spread(salaryFen: number, fullDays: number, days: string[]) {
  const upTo = (count: number) => Math.min(salaryFen, wholeFen((salaryFen * count) / fullDays))
  return days.map((day, index) => ({ day, fen: upTo(index + 1) - upTo(index) }))
}

/** What the day marks of one month earn: by the month's agreement, else by the worker's own monthly salary. */
function attendanceEarnings(
  user: Account,
  month: string,
  marks: Row<WorkDayFields>[],
  salary: number,
  agreed?: WorkMonthFields,
) {
  const inOrder = marks.toSorted((a, b) => a.work_date.localeCompare(b.work_date))
  const worked = inOrder.filter(({ status }) => status === 'work').map(({ work_date }) => work_date)
  const earnings = (kind: EarningKind, days: { day: string; fen: number }[]): Earning[] =>
    days.map(({ day, fen }) => ({ kind, month, day, fen }))

  if (agreed)
    return earnings('attendance', spread(agreed.monthly_salary_cents, agreed.full_attendance_days, worked))
  if (!salary)
    return earnings(
      'attendance',
      worked.map((day) => ({ day, fen: 0 })),
    )
  if (!user.full_attendance_enabled) {
    const paid = inOrder.filter(({ status }) => status !== 'leave').map(({ work_date }) => work_date)
    return earnings('fixed', spread(salary, daysOfMonth(month).length, paid))
  }
  const fixed = earnings('fixed', spread(salary, user.full_attendance_days, worked))
  const full = worked.length >= user.full_attendance_days && marks.every(({ status }) => status !== 'leave')
  const bonus = full ? fenOf(user.full_attendance_bonus) : 0
  return bonus ? [...fixed, { kind: 'bonus' as const, month, fen: bonus }] : fixed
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
      month: record.work_date.slice(0, 7),
      day: record.work_date,
      fen: record.amount_cents,
      record,
    })),
    ...[...markedMonths].flatMap((marked) =>
      attendanceEarnings(
        user,
        marked,
        marks.filter(({ work_date }) => work_date.startsWith(marked)),
        reported(marked) ? 0 : salary,
        agreements.find(({ salary_month }) => salary_month === marked),
      ),
    ),
    ...db.find<BonusFields>('bonus', own).flatMap((bonus) => {
      const paidIn = `${bonus.year}-${String(bonus.month).padStart(2, '0')}`
      return paidIn.startsWith(month)
        ? [{ kind: 'bonus' as const, month: paidIn, fen: fenOf(bonus.amount) }]
        : []
    }),
  ]
}

export const total = (earnings: Earning[]) => sum(earnings, ({ fen }) => fen)

/** A bonus or a salary reported for a month is no day's work. */
const ofDays = (earnings: Earning[]) => earnings.filter(({ kind, day }) => day && kind !== 'monthlyReported')

/** Days on which something was earned or attendance was marked. */
export const daysWorked = (earnings: Earning[]) => new Set(ofDays(earnings).map(({ day }) => day)).size

export const averageDay = (earnings: Earning[]) =>
  Math.round(total(ofDays(earnings)) / (daysWorked(earnings) || 1))
