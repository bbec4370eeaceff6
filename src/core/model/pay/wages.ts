import type { AmountCents, AmountYuan } from '../independent'
import type { Flag, SalaryType } from '../user'

/** One worker's statement of one month. */
export interface SalaryStatement {
  id: number
  user_id: number
  name?: string | null
  phone?: string | null
  /** YYYY-MM */
  salary_month: string
  group_name?: string | null
  salary_type?: SalaryType | null
  work_days?: number
  total_quantity?: number
  piece_amount?: AmountYuan
  base_salary?: AmountYuan
  base_amount?: AmountYuan
  production_amount?: AmountYuan
  production_salary?: AmountYuan
  /** Days of unpaid leave that were taken off the monthly salary. */
  leave_days?: number
  bonus_amount?: AmountYuan
  bonus?: AmountYuan
  deduct_amount?: AmountYuan
  other_income?: AmountYuan
  borrow_deduct?: AmountYuan
  advance_carried?: AmountYuan
  attendance_fine?: AmountYuan
  overpaid_deduct?: AmountYuan
  deduction_breakdown?: unknown
  total_amount?: AmountYuan
  net_amount?: AmountYuan
  is_confirmed?: Flag
  paid_at?: string | null
  status?: string
  /** Settled before its approval. */
  locked?: Flag
  /** The tier and rates of the day it was priced, as a record or its JSON text. */
  rate_snapshot?: Record<string, unknown> | string | null
}

/** Work that was told after its month was approved is paid with a later one. */
export interface LatePay {
  month: string
  amount: AmountYuan
}

/** What a month will come to, for one worker or the whole factory. */
export interface SalaryPreview {
  total_amount?: AmountYuan
  estimated_amount?: AmountYuan
  month_amount?: AmountYuan
  total_estimate?: AmountYuan
  piece_income?: AmountYuan
  daily_income?: AmountYuan
  other_income?: AmountYuan
  borrow_deduct?: AmountYuan
  avg_daily?: AmountYuan
  work_days?: number
  attendance_days?: number
  reported_count?: number
  /** Of one person. */
  told_later?: LatePay
  /** How the factory pays him today. */
  salary_type?: SalaryType
  monthly_salary?: AmountYuan | null
  daily_salary?: AmountYuan | null
  hourly_rate?: AmountYuan | null
}

export interface NewSalaryTier {
  factory_id?: number
  tier_name: string
  daily_wage?: AmountYuan | null
  piece_rate?: AmountYuan | null
  effective_date?: string | null
}

export interface SalaryTier extends NewSalaryTier {
  id: number
  status?: string
  employee_count?: number
  /** Percent of the products that have a price in this tier. */
  pricing_coverage?: number
}

/** A product's price in one tier of the factory. */
export interface PriceInTier {
  id: number
  product_name?: string
  price_type?: string
  /** What the price is for: "个", "吨". */
  priced_unit?: string
  unit_price?: AmountYuan | null
  /** The product's own, which holds where the tier has none. */
  base_price?: AmountYuan | null
  product_type?: string
}

/** One price as a price table on screen holds it. */
export interface TierPriceEntry {
  product_id: number
  process_step_id?: number | null
  tier_id: number
  unit_price: AmountYuan
  rate_unit_id?: number | null
}

/** A new price in the list of one tier, by the id of its row. */
export type ChangedPrice = Required<Pick<PriceInTier, 'id' | 'unit_price'>>

/** All prices of a tier at once: times a factor, or as another tier's times a ratio. */
export interface PriceAdjustment {
  factor: number
}
export interface PriceCopy {
  source_tier_id: number
  ratio: number
}

/** A worker bound to a tier from a day on. */
export interface TierBinding {
  id?: number
  user_id?: number
  tier_id?: number
  tier_name?: string | null
  daily_wage?: AmountYuan | null
  piece_rate?: AmountYuan | null
  monthly_salary?: AmountYuan | null
  effective_date?: string
  /** In force while this is empty or not yet past. */
  expired_at?: string | null
}

export interface NewTierBinding {
  factory_id?: number
  user_id: number
  tier_id: number
  effective_date?: string
}

/** All who belong to a tier. */
export interface TierPeople {
  tier_id: number
  user_ids: number[]
  /** What they make. */
  product_ids?: number[]
}

/** Somebody paid by the day or month, or bound to a tier. */
export interface TierEmployee {
  id: number
  user_id?: number
  name?: string
  real_name?: string
  phone?: string | null
  tier_name?: string | null
  salary_type?: SalaryType | null
  daily_salary?: AmountYuan | null
  monthly_salary?: AmountYuan | null
  hourly_rate?: AmountYuan | null
}

/** Work of open months that a former price still pays: a new one counts from the day on which it is set. */
/** What decides pay, each with a first day. */
export type PayRuleKind = 'prices' | 'wages' | 'allowances' | 'attendance' | 'fines'

/** Days of months that nobody has approved yet, which still go by something that was changed since. */
export interface FormerPay {
  /** Names it among the others. */
  key: string
  from: string
  until: string
  /** "1,000个", "「夜班补贴」", "3 次迟到"; nothing where the place says it */
  what: string
  /** "¥3.58/个", "月薪 ¥85,000.00" */
  was: string
  now: string
  /** By how much wages change when they go by what holds now. */
  difference: AmountYuan
  user_id?: number
  product_id?: number
  product_name?: string
  /** Of the people who did the work; none for those without a tier. */
  tier_id?: number | null
  tier_name?: string | null
}

/** Whose pay or which price is asked for, where not all of the factory's. */
export interface FormerPayAsked {
  user_id?: number
  product_id?: number
  tier_id?: number | null
}

/** The one tap that puts it right, with what was shown: what has changed since is told anew. */
export interface FormerPayReplaced extends FormerPayAsked {
  of: PayRuleKind
  key: string
  now: string
}

export interface FactoryBudget {
  id: number
  category: string
  /** YYYY-MM */
  period: string
  amount: number
  amount_cents?: AmountCents
}

export interface FactoryBudgets {
  period: string
  list: FactoryBudget[]
  source?: string
}

/** The tier and the rate that a month was paid by. */
export interface RateSnapshot {
  tier_name?: string | null
  salary_type?: SalaryType
  piece_rate?: AmountYuan | null
  daily_wage?: AmountYuan | null
  monthly_salary?: AmountYuan | null
  hourly_rate?: AmountYuan | null
}

/** How many statements of a month stand where. */
export interface StatementSummary {
  total: number
  calculated: number
  reviewed: number
  approved: number
  partially_paid: number
  paid: number
  other: number
  can_approve?: boolean
  can_mark_paid?: boolean
}

/** What was made adds up only within a unit. */
export interface QuantityInUnit {
  quantity: number
  unit: string
}

/** What is still missing before wages can be worked out. */
export interface SetupChecks extends Record<
  'enterprise_profile' | 'has_products' | 'has_tiers' | 'has_staff',
  { ok: boolean }
> {
  products_without_price: UnpricedProduct[]
  staff_without_tier: { id: number; name: string }[]
}
export interface SalarySetupHealth {
  overall_status?: string
  checks?: Partial<SetupChecks> | null
}

/** A product without a price that pays anybody. */
export interface UnpricedProduct {
  id: number
  name: string
  unit?: string
}

/** One worker's line of the month's payroll. */
export interface SalaryReportRow {
  user_id: number
  name: string
  phone?: string | null
  group_name?: string | null
  work_days: number
  /** "fixed" for who is paid by time. */
  salary_type: string
  total_quantity: number
  quantities?: QuantityInUnit[]
  piece_amount: AmountYuan
  bonus: AmountYuan
  deduction: AmountYuan
  /** After deductions. */
  actual: AmountYuan
  /** What of it is earned by now: a salary grows by the day. */
  by_today?: AmountYuan
}

export interface SalaryMonthReport {
  list: SalaryReportRow[]
  summary: {
    total_workers: number
    total_piece: AmountYuan
    total_bonus: AmountYuan
    total_deduction: AmountYuan
    total_actual: AmountYuan
    total_by_today?: AmountYuan
  }
  paid: boolean
  paid_at?: string | null
  statement_summary: StatementSummary
  /** The first month before this one whose wages aren't all paid. */
  unpaid_month?: string | null
}

/** What became of a month's wages, or of the statements that were chosen. */
export interface PaidMonth {
  paid: boolean
  paid_at?: string | null
  paid_amount?: AmountYuan
}
export interface ApprovedWages {
  approved?: boolean
  /** Somebody was faster. */
  already?: boolean
  count?: number
}

/** What a settled month had paid too much, by what became known later. */
interface Overpayment {
  description: string
  amount: AmountYuan
}

export interface SalaryDailyDetail {
  user: { name: string }
  work_days: number
  total_amount: AmountYuan
  overpaid_items?: Overpayment[]
  daily: Array<{
    work_date: string
    quantity: number
    quantities?: QuantityInUnit[]
    /** What was paid beside the pieces: "月薪", "夜班补贴". */
    beside?: string[]
    salary: AmountYuan
  }>
}

interface OwnSalary {
  work_days: number
  total_quantity: number
  quantities?: QuantityInUnit[]
  piece_amount: AmountYuan
  /** What of it was paid by time. */
  base_amount?: AmountYuan
  bonus: AmountYuan
  deduction: AmountYuan
  /** Before deductions; of a month under way what was earned so far. */
  actual: AmountYuan
  /** The rest of a monthly salary, for the days that are still to come. No other amount here includes it. */
  salary_ahead?: AmountYuan
  /** What comes to his hands of it. */
  net_amount?: AmountYuan
  paid: boolean
  /** An old statement of which only the total was kept. */
  only_total?: boolean
}

/** A month as its worker reads it. */
export interface MySalarySummary extends OwnSalary {
  paid_at: string | null
  /** What of an advance the month couldn't pay back, and the next one will. */
  advance_carried?: AmountYuan
  /** What settled months have paid too much, and what of it is left for the next one. */
  overpaid_items?: Overpayment[]
  overpaid_carried?: AmountYuan
  rate_snapshot?: RateSnapshot
  deduction_breakdown?: { borrow: AmountYuan; attendance_fine: AmountYuan }
  told_later?: LatePay
  fine_items?: Array<{ date: string; late_minutes: number; early_minutes: number; amount: AmountYuan }>
}

export interface OwnMonth extends OwnSalary {
  month: string
  /** A factory that its worker has left. */
  factory_id?: number
  factory_name?: string
}
export interface MySalaryHistory {
  list: OwnMonth[]
}

/** A line of what a month pays beside the work itself. */
export interface OtherIncomeEntry {
  id: number | string
  amount: AmountYuan
  description?: string
  created_at?: string
}

/** One entry of other income with all who got it. */
export interface BookedIncome {
  ids: number[]
  names: string[]
  /** For each person. */
  amount: AmountYuan
  description: string
  created_at: string
  /** Nobody's month has been approved yet: it can be taken back. */
  is_open: boolean
  idempotency_key?: string
}

export interface NewOtherIncome {
  /** For each person. */
  amount: AmountYuan
  year: number
  month: number
  description: string
  user_ids: number[]
}

/** A part of the yearly report, or why it could not be worked out. */
export type ReportSection<T> = T | { error: string }

/** A worker's year, by the statements that were approved. */
export interface WorkerAnnualReport {
  income?: ReportSection<{
    earned: AmountYuan
    /** What was received, and what is still to come, after deductions. */
    settled: AmountYuan
    unpaid: AmountYuan
    /** Of the year before: its last months are paid in this one. */
    unpaid_before?: AmountYuan
    /** Advances, fines and what was paid too much before. */
    deducted?: AmountYuan
    overpaid?: number
    anomaly?: string
    by_month: Array<{ month: string; amount: AmountYuan }>
  }>
  attendance?: ReportSection<{ work_days: number; total_hours: number }>
  by_product?: ReportSection<Array<{ name: string; quantity?: number; amount: AmountYuan }>>
  by_group?: ReportSection<Array<{ name: string; quantity?: number; amount: AmountYuan }>>
  /** Absent without a former year. */
  yoy?: { delta_pct: number }
  meta?: { degraded?: string[] }
}
