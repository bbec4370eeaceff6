import type { AmountYuan } from '../independent'
import type { FactoryProduct } from '../products/products'
import type { Flag } from '../user'
import type { DispatchOrder } from './dispatch'

/** An output record of a factory worker. Weighed products are counted in net kilograms. */
export interface ProductionRecord {
  id: number
  user_id?: number
  user_name?: string | null
  product_id?: number
  product_name?: string | null
  quantity?: number
  unit?: string
  unit_price?: AmountYuan
  amount?: AmountYuan
  work_date?: string
  work_time?: string | null
  work_hours?: number | string | null
  /** Recorded for a past day. */
  is_retroactive?: Flag
  gross_weight?: number | null
  tare_weight?: number | null
  net_weight?: number | null
  quality?: string | null
  /** The user who assessed its quality. */
  judged_by?: number | null
  privacy?: Flag
  photo_url?: string | null
  /** The unit to which the price refers, and the number of these units in one kilogram. */
  rate_unit?: string
  weight_factor?: number
  /** The month whose wages include it: a later one if its own month was settled before. */
  salary_month?: string
  created_at?: string
  idempotency_key?: string
  /** The user who reported it: the worker, a team leader or another person. */
  reported_by?: number
  /** The team report that it belongs to. */
  group_report_id?: number
}

export interface RecordQuery {
  page?: number
  pageSize?: number
  user_id?: number | string
  product_id?: number
  group_id?: number
  work_date?: string
  /** The month whose wages include the records. */
  month?: string
  /** Include totals. */
  summary?: boolean
}

/** The fields that a form sends for an output record; the service adds the rest. */
export type NewProductionRecord = Partial<
  Omit<
    ProductionRecord,
    | 'id'
    | 'user_id'
    | 'user_name'
    | 'work_hours'
    | 'judged_by'
    | 'photo_url'
    | 'rate_unit'
    | 'weight_factor'
    | 'salary_month'
    | 'created_at'
    | 'idempotency_key'
    | 'reported_by'
    | 'group_report_id'
  >
> & {
  /** The worker, if another user enters the record. */
  reported_for_user_id?: number
  warehouse_id?: number | null
}

export interface RecordDeletion {
  reason: string
}

/** The user's own output of today. */
export interface OutputToday {
  /** Null when it is counted in several units. */
  total_quantity: number | null
  unit?: string
  /** The totals by unit. */
  quantities?: Array<{ quantity: number; unit: string }>
  total_amount: AmountYuan
  count?: number
}

/** The price that a product pays the user. */
export interface PricePreview {
  unit_price: AmountYuan
  price_source: string
  rate_unit: string
  /**
   * Number of priced units in one kilogram; 0 if output is counted, or can't be converted from its weight.
   */
  weight_factor: number
  preview_incomplete: boolean
  preview_message: string
}

/** The product or work order that a scanned code refers to. */
export interface ScanResolution {
  code_type: 'product' | 'dispatch_order'
  product?: FactoryProduct
  order?: Pick<DispatchOrder, 'id' | 'status'>
  hint?: string
}

/** A report of a whole team's output, by quantity or by weight in kilograms. */
export interface NewGroupReport {
  group_id: number
  product_id: number
  product_name?: string
  unit?: string
  worker_ids: number[]
  work_date: string
  total_quantity?: number
  gross_weight?: number
  tare_weight?: number
  /**
   * The number of reports by others for the same team, product and day that the user knows of. If there are
   * more, the service asks the user to confirm.
   */
  expected_snapshot?: { reports: number }
}

/** A member of a team, to choose from in a report for the whole team. */
export interface RosterMember {
  id: number
  name: string
  role?: string
}

/** The result of a team report, which credits each member with the same quantity. */
export interface GroupReportResult {
  group_report_id: number
  group_name: string
  worker_count: number
  /** In the product's unit; the weights are kilograms. */
  total_quantity: number
  gross_weight?: number | null
  tare_weight?: number | null
  net_weight?: number | null
}

/** Notes from one shift for the next. */
export interface ShiftHandoverRecord {
  id: number
  worker_name?: string
  shift: string
  handover_date: string
  last_shift_output: number
  current_shift_output: number
  machine_status?: string
  notes?: string
}

export type NewHandover = Omit<ShiftHandoverRecord, 'id' | 'worker_name'>

export interface HandoversToday {
  totalCount: number
  shiftStats: { shift: string; count: number }[]
}
