import type {
  AmountCents,
  AmountYuan,
  IndependentWorkRecord,
  PaymentMethod,
  SettledView,
} from './independent'
import type { Flag } from './user'
import type { ReportSection } from './pay/wages'

/** A month's work on one product at one price, or of one kind of pay. `cnt` is the number of entries. */
export interface MonthlySummaryRow {
  product_id?: number
  product_name?: string
  unit?: string
  price?: AmountYuan
  total_quantity?: number
  total_amount?: AmountYuan
  total_net_weight?: number
  record_type?: string
  cnt?: number
}

/** The total wages of one month. */
export interface MonthlyTrendRow {
  month: string
  total_amount: AmountYuan
}

/** Output and wages of one day, or of all days together. */
export interface DayFigures {
  submission_count: number
  total_amount: AmountYuan
  total_quantity: number
  gross_weight: number
  tare_weight: number
  net_weight: number
}

export interface DailyReport {
  days: Array<DayFigures & { work_date: string }>
  /** `work_days` doesn't count days with only a bonus. */
  totals: DayFigures & { work_days?: number }
}

/** The work records of a day or month. */
export interface RecordsReport {
  records: IndependentWorkRecord[]
}

/** Wages earned, received and still unpaid in one month, by work place. */
export interface PlaceLedger {
  groups: PlaceLedgerGroup[]
  totals: PlaceLedgerTotals
  cumulative: { unpaidCents: AmountCents; unsettledDateCount: number }
  payments: { monthAmountCents: AmountCents; count: number; list: PlaceLedgerPayment[] }
  /** Piece work and penalties, which the other figures don't include. */
  other?: { pieceCents: AmountCents; penaltyCents: AmountCents }
}

export interface PlaceLedgerTotals {
  recordCount: number
  earnedCents: AmountCents
  paidCents: AmountCents
  unpaidCents: AmountCents
  unsettledDateCount: number
  /** Days of work, with a half day as 0.5: "12.50". */
  dayCount: string
  dayRatioRecordCount: number
}

export interface PlaceLedgerGroup extends PlaceLedgerTotals {
  key: string
  name: string
  placeId?: number | null
  settledView: SettledView
  actualWorkDateCount: number
  otherPieceCents: AmountCents
  otherPenaltyCents: AmountCents
}

export interface PlaceLedgerPayment {
  id: number
  paymentDate: string
  method: PaymentMethod
  amountCents: AmountCents
  voided: boolean
  allocations: Array<{ workMonth: string; workDate: string; amountCents: AmountCents }>
}

export interface PlaceLedgerRecord {
  id: number
  workDate: string
  workTime?: string | null
  workContent?: string | null
  recordType: string
  settlementMode: string
  rateCents?: AmountCents | null
  workHours?: number | null
  dayCount?: number | string | null
  amountCents: AmountCents
  paidCents: AmountCents
  unpaidCents: AmountCents
  paidOnWorkday?: Flag
  settledView: SettledView
  placeId?: number | null
  placeName?: string | null
}

/** A worker's annual report. Each section contains figures or an error, or is missing. */
export interface AnnualReport {
  income?: ReportSection<AnnualIncome> | null
  work?: ReportSection<{ days: number; hours: number }> | null
  settlement?: ReportSection<{ paid: AmountYuan; unpaid: AmountYuan }> | null
  by_employer?: ReportSection<AnnualShare[]> | null
  by_project?: ReportSection<AnnualShare[]> | null
  /** Change from the same period of the previous year; missing without figures for it. */
  yoy?: { delta_pct?: number | null } | null
  meta?: { degraded?: string[] }
}

export interface AnnualShare {
  name: string
  quantity?: number
  amount: AmountYuan
}

export interface AnnualIncome {
  total: AmountYuan
  work_total: AmountYuan
  /**
   * Work entries. `work_total` also includes `attendance_wage`, `salary_paid` (from factories) and bonuses.
   */
  work_record: AmountYuan
  attendance_wage: AmountYuan
  salary_paid: AmountYuan
  side_income: AmountYuan
  expense: AmountYuan
  net: AmountYuan
  by_engine: Partial<Record<'piece' | 'daily' | 'hourly' | 'monthly' | 'attendance', AmountYuan>>
  /** The part that belongs to none of these types of pay. */
  unallocated?: AmountYuan
  by_engine_note?: string
  by_month: Array<{ month: string; amount: AmountYuan }>
}

/** The content of a spreadsheet file. */
export interface AnnualExport {
  sheets?: Array<{ name?: string; title?: unknown; headers?: unknown; rows?: unknown } | null>
  meta_lines?: unknown
  /** Sections that failed to load; `true` if the whole response is an old copy. */
  degraded?: unknown
  meta?: { degraded?: unknown }
  filename?: string
}
