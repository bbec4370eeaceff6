import type { AmountCents, AmountYuan } from './independent'
import type { Flag, SalaryType } from './user'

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
  bonus_amount?: AmountYuan
  bonus?: AmountYuan
  deduct_amount?: AmountYuan
  other_income?: AmountYuan
  borrow_deduct?: AmountYuan
  attendance_fine?: AmountYuan
  deduction_breakdown?: unknown
  total_amount?: AmountYuan
  net_amount?: AmountYuan
  is_confirmed?: Flag
  paid_at?: string | null
  status?: string
  /** The tier and rates of the day it was priced, as a record or its JSON text. */
  rate_snapshot?: Record<string, unknown> | string | null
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
}

export interface SalaryTier {
  id: number
  factory_id?: number
  tier_name: string
  daily_wage?: AmountYuan | null
  piece_rate?: AmountYuan | null
  effective_date?: string | null
  status?: string
  employee_count?: number
  /** Percent of the products that have a price in this tier. */
  pricing_coverage?: number
}

export type NewSalaryTier = Partial<Omit<SalaryTier, 'id'>> & Pick<SalaryTier, 'tier_name'>

/** A product's price in one tier of the factory. */
export interface PriceInTier {
  id: number
  product_name?: string
  price_type?: string
  unit_price?: AmountYuan | null
}

/** What a product, or one process step of it, pays in each tier. */
export interface TierPrice {
  product_id: number
  process_step_id: number | null
  prices: Array<{ tier_id: number; unit_price: AmountYuan; rate_unit_id: number | null }>
}

/** One price as a price table on screen holds it. */
export interface TierPriceEntry {
  product_id: number
  process_step_id?: number | null
  tier_id: number
  unit_price: AmountYuan
  rate_unit_id?: number | null
}

/** A worker bound to a tier from a day on. */
export interface TierBinding {
  id?: number
  user_id?: number
  tier_id?: number
  tier_name?: string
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

/** Somebody paid by the day or month, or bound to a tier. */
export interface TierEmployee {
  id: number
  user_id?: number
  name?: string
  real_name?: string
  phone?: string | null
  daily_salary?: AmountYuan | null
  monthly_salary?: AmountYuan | null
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
