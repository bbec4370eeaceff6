import type { AmountCents, AmountYuan } from '../independent'
import type { Flag, SalaryType } from '../user'

/** A worker's salary statement for one month. */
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
  /** Days of unpaid leave that were deducted from the monthly salary. */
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
  /** Before deductions. */
  total_amount?: AmountYuan
  /** After deductions. */
  net_amount?: AmountYuan
  is_confirmed?: Flag
  paid_at?: string | null
  status?: string
  /** Locked by hand: counts as settled even before its approval. */
  locked?: Flag
  /** The wage tier and rates that were used, as an object or as JSON. */
  rate_snapshot?: Record<string, unknown> | string | null
}

/**
 * Pay for work that was reported after its own month was approved. `month` is the later month that pays it.
 */
export interface LatePay {
  month: string
  amount: AmountYuan
}

/** The expected wages of a month, for one worker or the whole factory. */
export interface SalaryPreview {
  /** Before deductions, like all totals here. */
  total_amount?: AmountYuan
  estimated_amount?: AmountYuan
  /** The part earned until today. */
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
  /** Missing in the preview for the whole factory. */
  told_later?: LatePay
  /** How the worker is paid today. */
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
  /** Percentage of the products that have a price in this tier. */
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
  /** The product's own price, used if the tier has none. */
  base_price?: AmountYuan | null
  product_type?: string
}

/** A cell of the price table: a product's price in one tier. */
export interface TierPriceEntry {
  product_id: number
  process_step_id?: number | null
  tier_id: number
  unit_price: AmountYuan
  rate_unit_id?: number | null
}

/** A new price in the list of one tier, by the id of its row. */
export type ChangedPrice = Required<Pick<PriceInTier, 'id' | 'unit_price'>>

/** Multiplies all prices of a tier by a factor. */
export interface PriceAdjustment {
  factor: number
}
/** Replaces a tier's prices by those of another tier, multiplied by a ratio. */
export interface PriceCopy {
  source_tier_id: number
  ratio: number
}

/** The wage tier of a worker from `effective_date` on. */
export interface TierBinding {
  id?: number
  user_id?: number
  tier_id?: number
  tier_name?: string | null
  daily_wage?: AmountYuan | null
  piece_rate?: AmountYuan | null
  monthly_salary?: AmountYuan | null
  effective_date?: string
  /** In force while this is empty or in the future. */
  expired_at?: string | null
}

export interface NewTierBinding {
  factory_id?: number
  user_id: number
  tier_id: number
  effective_date?: string
}

/** All members of a tier. */
export interface TierPeople {
  tier_id: number
  user_ids: number[]
  /** The products that they make. */
  product_ids?: number[]
}

/** A person with a time wage or a wage tier. */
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

/** The rules that decide pay. Each one applies from its first day on. */
export type PayRuleKind = 'prices' | 'wages' | 'allowances' | 'attendance' | 'fines'

/** Work in months that aren't approved yet, paid by a rule that has been changed since. */
export interface FormerPay {
  /** Identifies it in the list. */
  key: string
  from: string
  until: string
  /** What the rule was applied to: "1,000个", "「夜班补贴」", "3 次迟到". May be empty. */
  what: string
  /** "¥3.58/个", "月薪 ¥85,000.00" */
  was: string
  now: string
  /** The change in wages if the current rule is applied. */
  difference: AmountYuan
  user_id?: number
  user_name?: string
  product_id?: number
  product_name?: string
  /** The wage tier of the workers; null for those without one. */
  tier_id?: number | null
  tier_name?: string | null
}

/** Limits the list to one person, product or tier. */
export interface FormerPayQuery {
  user_id?: number
  product_id?: number
  tier_id?: number | null
}

/**
 * Applies the current rule to earlier work. `now` is the rule that the user saw: if it has changed since, the
 * service rejects the request.
 */
export interface FormerPayReplacement extends FormerPayQuery {
  of: PayRuleKind
  key: string
  now: string
}

export interface FactoryBudget {
  id: number
  category: string
  /** YYYY-MM */
  period: string
  /** In yuan. */
  amount: number
  amount_cents?: AmountCents
}

export interface FactoryBudgets {
  period: string
  list: FactoryBudget[]
  source?: string
}

/** The wage tier and the rates by which a month was paid. */
export interface RateSnapshot {
  tier_name?: string | null
  salary_type?: SalaryType
  piece_rate?: AmountYuan | null
  daily_wage?: AmountYuan | null
  monthly_salary?: AmountYuan | null
  hourly_rate?: AmountYuan | null
}

/** The number of a month's salary statements in each state. */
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

/** Output is added up by unit. */
export interface QuantityInUnit {
  quantity: number
  unit: string
}

/** The data that are required for calculating wages, and whether they are complete. */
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

/** A product without any price, so that its output earns nothing. */
export interface UnpricedProduct {
  id: number
  name: string
  unit?: string
}

/** A worker's row in the month's payroll. */
export interface SalaryReportRow {
  user_id: number
  name: string
  phone?: string | null
  group_name?: string | null
  work_days: number
  /** "fixed" for workers with a time wage. */
  salary_type: string
  total_quantity: number
  quantities?: QuantityInUnit[]
  /** Includes a time wage. */
  piece_amount: AmountYuan
  bonus: AmountYuan
  deduction: AmountYuan
  /** After deductions. */
  actual: AmountYuan
  /** The part earned until today: a monthly salary grows by the day. */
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
  /** The earliest month before this one with unpaid wages, even if nobody has generated its statements. */
  unpaid_month?: string | null
}

/** The result of paying a month's wages. */
export interface PaidMonth {
  paid: boolean
  paid_at?: string | null
  paid_amount?: AmountYuan
}
/** The result of approving salary statements. */
export interface ApprovedWages {
  approved?: boolean
  /** All of them had been approved before. */
  already?: boolean
  count?: number
}

/** An amount that a settled month had paid too much, as found out later. */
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
    /** Pay in addition to piece work: "月薪", "夜班补贴". */
    beside?: string[]
    salary: AmountYuan
  }>
}

interface OwnSalary {
  work_days: number
  total_quantity: number
  quantities?: QuantityInUnit[]
  piece_amount: AmountYuan
  /** The part of `piece_amount` that is a time wage. */
  base_amount?: AmountYuan
  bonus: AmountYuan
  deduction: AmountYuan
  /** Before deductions; in the current month, the wages earned so far. */
  actual: AmountYuan
  /** The part of a monthly salary for the remaining days of the month. No other amount here includes it. */
  salary_ahead?: AmountYuan
  /** After deductions. */
  net_amount?: AmountYuan
  paid: boolean
  /** Only the total is known, because the statement is old. */
  only_total?: boolean
}

/** A worker's own wages of one month. */
export interface MySalarySummary extends OwnSalary {
  paid_at: string | null
  /** The part of an advance that this month's wages couldn't repay, and that the next month will. */
  advance_carried?: AmountYuan
  /** What settled months paid too much, and the part of it that the next month will deduct. */
  overpaid_items?: Overpayment[]
  overpaid_carried?: AmountYuan
  rate_snapshot?: RateSnapshot
  deduction_breakdown?: { borrow: AmountYuan; attendance_fine: AmountYuan }
  told_later?: LatePay
  fine_items?: Array<{ date: string; late_minutes: number; early_minutes: number; amount: AmountYuan }>
}

export interface OwnMonth extends OwnSalary {
  month: string
  /** Only for a factory that the worker has left. */
  factory_id?: number
  factory_name?: string
}
export interface MySalaryHistory {
  list: OwnMonth[]
}

/** Pay in a month's wages that isn't for work or time. */
export interface OtherIncomeEntry {
  id: number | string
  amount: AmountYuan
  description?: string
  created_at?: string
}

/** Other income that was entered once for several people. */
export interface BookedIncome {
  ids: number[]
  names: string[]
  /** For each person. */
  amount: AmountYuan
  description: string
  created_at: string
  /** It can still be withdrawn, because none of these people's wages are approved yet. */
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

/** A section of an annual report, or why it couldn't be calculated. */
export type ReportSection<T> = T | { error: string }

/** A worker's annual report: the wages from the factory, including months that aren't approved yet. */
export interface WorkerAnnualReport {
  income?: ReportSection<{
    earned: AmountYuan
    /** Wages received and still unpaid, after deductions. */
    settled: AmountYuan
    unpaid: AmountYuan
    /** Unpaid wages of the previous year, whose last months are paid in this one. */
    unpaid_before?: AmountYuan
    /** Advances, fines and earlier overpayments. */
    deducted?: AmountYuan
    overpaid?: number
    anomaly?: string
    by_month: Array<{ month: string; amount: AmountYuan }>
  }>
  attendance?: ReportSection<{ work_days: number; total_hours: number }>
  by_product?: ReportSection<Array<{ name: string; quantity?: number; amount: AmountYuan }>>
  by_group?: ReportSection<Array<{ name: string; quantity?: number; amount: AmountYuan }>>
  /** Missing without figures for the previous year. */
  yoy?: { delta_pct: number }
  meta?: { degraded?: string[] }
}
