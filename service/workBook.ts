import type {
  AttendanceAgreement,
  BonusRecord,
  IndependentProduct,
  IndependentWorkRecord,
  NewDayMark,
  NewIndependentProduct,
  NewWorkPlace,
  NewWorkRecord,
  SettledView,
} from '../src/core/model/independent'
import { weighedIn } from '../src/core/format/units'
import { within } from './conditions'
import type { Database, StoredForm, Row, AllFields } from './database'
import { yuan } from './fields'

declare module './database' {
  interface Kinds {
    work_record: StoredForm<Omit<NewWorkRecord, keyof PayBasis | 'idempotency_key'>, WorkRecordFields>
    work_product: StoredForm<
      Omit<NewIndependentProduct & IndependentProduct, 'id' | 'name' | 'price'>,
      WorkProduct
    >
    work_place: StoredForm<NewWorkPlace, WorkPlaceFields>
    work_month: StoredForm<AttendanceAgreement, WorkMonthFields>
    work_day: StoredForm<NewDayMark, WorkDayFields>
    bonus: StoredForm<Omit<BonusRecord, 'id' | 'idempotency_key'>, BonusFields>
  }
}

/** The values from which `priceEntry` calculated an entry's pay. Each type of pay has some of them. */
export interface PayBasis {
  pricing_mode?: 'quantity' | 'weight' | 'fixed'
  product_id?: number
  product_name?: string
  unit?: string
  unit_price_snapshot?: number
  quantity?: number
  gross_weight?: number
  tare_weight?: number
  net_weight?: number
  rate_cents?: number
  input_mode?: 'rate' | 'direct'
  day_work_ratio?: number
  day_fraction_tenths?: number
  work_hours?: number
  monthly_salary_cents?: number
  attendance_days?: number
  leave_days?: number
}

/** An entry of an independent worker, as stored. */
export interface WorkRecordFields extends PayBasis {
  user_id: number
  record_type: 'normal' | 'overtime' | 'penalty' | 'leave'
  settlement_mode: 'piece_quantity' | 'piece_weight' | 'daily' | 'hourly' | 'monthly'
  work_content: string | null
  work_date: string
  work_time: string | null
  shift: string | null
  place_id: number | null
  temporary_location: string | null
  /** 1 if the worker was paid on the day of work, without a payment record. `paid_cents` stays 0 then. */
  paid_on_workday: 0 | 1
  /** Negative for a penalty. */
  amount_cents: number
  /** The part that payments have settled. */
  paid_cents: number
  note: string | null
  /** The reasons for its latest change and for its latest restoration. */
  edit_reason?: string
  restore_reason?: string
  deleted_at: string | null
  /** Lets the device recognise an entry whose response was lost. */
  idempotency_key?: string
}
export type WorkRecord = Row<WorkRecordFields>

/** A product of an independent worker, with the agreed price in yuan. */
export type WorkProduct = {
  user_id: number
  product_name: string
  unit_price: number
  unit: string
  piece_rate_type: 'quantity' | 'weight'
}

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
  /** In yuan. */
  amount: number
  note: string | null
  /** Lets the device recognise an entry whose response was lost. */
  idempotency_key?: string
}

/** The worker's entries outside the recycle bin, latest work first: all, or those of a year, month or day. */
export function recordsOf(db: Database, userId: number, period = '') {
  return db
    .find('work_record', { user_id: userId, deleted_at: null, ...(period && { work_date: within(period) }) })
    .sort((a, b) => whenWorked(b).localeCompare(whenWorked(a)) || b.id - a.id)
}
const whenWorked = ({ work_date: day, work_time: time }: WorkRecord) => `${day}${time?.slice(10) ?? ''}`

export const isPiece = (record: WorkRecord) =>
  record.record_type === 'normal' && record.settlement_mode.startsWith('piece')

/** The wage for an entry in fen; 0 for a penalty. */
export const earnedFen = (record: WorkRecord) => Math.max(0, record.amount_cents)
/** The part of the wage that the worker has received, in fen. */
export const paidFen = (record: WorkRecord) =>
  record.paid_on_workday ? earnedFen(record) : record.paid_cents
export const unpaidFen = (record: WorkRecord) => earnedFen(record) - paidFen(record)

/** Whether an amount was paid in full, in part or not at all. */
export const settledView = (earned: number, paid: number): SettledView =>
  earned > 0 && paid >= earned ? 'settled' : paid > 0 ? 'partial' : 'unsettled'

/**
 * Whether the entry was paid in full, in part or not at all. Penalties and leave count as settled, because
 * nothing is owed for them.
 */
export const settledViewOf = (record: WorkRecord) =>
  unpaidFen(record) ? settledView(earnedFen(record), paidFen(record)) : 'settled'

/** The unit of a piece-work entry; 件 if a counted one has none. */
export const unitOf = ({ settlement_mode: mode, unit }: WorkRecord) =>
  mode === 'piece_weight' ? weighedIn(unit) : unit || '件'

/** The name, quantity and unit of an entry's work, such as 法兰钻孔, 120 and 件, or 小时工, 3 and 小时. */
export function workDone(record: WorkRecord) {
  if (isPiece(record))
    return {
      name: record.product_name ?? '',
      quantity: record.net_weight ?? record.quantity ?? 0,
      unit: unitOf(record),
    }
  if (record.record_type === 'overtime') return { name: '加班', quantity: 1, unit: '笔' }
  if (record.record_type === 'penalty') return { name: '罚款', quantity: 1, unit: '笔' }
  if (record.settlement_mode === 'hourly')
    return { name: '小时工', quantity: record.work_hours ?? 0, unit: '小时' }
  if (record.settlement_mode === 'daily')
    return { name: '日工', quantity: record.day_work_ratio ?? 1, unit: '天' }
  return { name: '月薪', quantity: 1, unit: '笔' }
}

/** The fields of an entry in responses, besides those of `PayBasis`. */
type ShownRecord = PayBasis &
  AllFields<
    IndependentWorkRecord,
    keyof PayBasis | 'price' | 'project_name' | 'sync_status' | 'idempotency_key'
  >

/** Entries as sent to the worker, with the current name of their work place. */
export function describeRecords(db: Database, userId: number, records: WorkRecord[]) {
  const places = new Map(db.find('work_place', { user_id: userId }).map((place) => [place.id, place]))
  return records.map((record) => {
    const place = record.place_id ? places.get(record.place_id) : undefined
    return {
      ...record,
      pricing_mode: record.pricing_mode ?? 'fixed',
      unit: isPiece(record) ? unitOf(record) : record.unit,
      quantity: record.net_weight ?? record.quantity,
      unit_price: record.unit_price_snapshot,
      amount: yuan(record.amount_cents),
      paid_cents: paidFen(record),
      unpaid_cents: unpaidFen(record),
      settled_view: settledViewOf(record),
      place_name: place?.name ?? null,
      place_kind: place?.kind ?? null,
      production_time: record.work_time?.replace('T', ' ') ?? record.created_at,
    } satisfies ShownRecord
  })
}
