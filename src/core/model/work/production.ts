import type { AmountYuan } from '../independent'
import type { FactoryProduct } from '../products/products'
import type { Flag } from '../user'
import type { DispatchOrder } from './dispatch'

/** A factory worker's output; weighed products count their net kilograms. */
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
  /** Who has looked at it and said how good it is. */
  judged_by?: number | null
  privacy?: Flag
  photo_url?: string | null
  /** What the price is for one of, and how many of these one kilogram makes. */
  rate_unit?: string
  weight_factor?: number
  /** The month whose wages pay for it: a later one when its own was settled already. */
  salary_month?: string
  created_at?: string
  idempotency_key?: string
  /** Who told it, for himself, for his team or for somebody else. */
  reported_by?: number
  /** The report of a whole team that it came with. */
  group_report_id?: number
}

export interface RecordQuery {
  page?: number
  pageSize?: number
  user_id?: number | string
  product_id?: number
  group_id?: number
  work_date?: string
  /** The month whose wages pay for it. */
  month?: string
  /** The sums as well. */
  summary?: boolean
}

/** What a form tells of output; the rest is for the service to find out. */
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
  /** Whose output it is, where somebody else enters it. */
  reported_for_user_id?: number
  warehouse_id?: number | null
}

export interface RecordDeletion {
  reason: string
}

/** The asker's own output of today. */
export interface OutputToday {
  /** Null when it is counted in several units. */
  total_quantity: number | null
  unit?: string
  /** One figure a unit. */
  quantities?: Array<{ quantity: number; unit: string }>
  total_amount: AmountYuan
  count?: number
}

/** What a product will pay the person who asks. */
export interface PricePreview {
  unit_price: AmountYuan
  price_source: string
  rate_unit: string
  /** How many priced units one kilogram makes; 0 when the output is counted, or can't be told by its weight. */
  weight_factor: number
  preview_incomplete: boolean
  preview_message: string
}

/** What the service makes of a scanned label. */
export interface ScanResolution {
  code_type: 'product' | 'dispatch_order'
  product?: FactoryProduct
  order?: Pick<DispatchOrder, 'id' | 'status'>
  hint?: string
}

/** Output of a whole team: counted, or weighed in kilograms. */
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
  /** How many reports of others for the same team, product and day the sender knows; of a further one he is asked. */
  expected_snapshot?: { reports: number }
}

export interface RosterMember {
  id: number
  name: string
  role?: string
}

/** One report that credits every member of a team with the same quantity. */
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

/** What one shift leaves to the next. */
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
