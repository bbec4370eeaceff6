import type { Yuan } from './independent'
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
  piece_amount?: Yuan
  base_salary?: Yuan
  base_amount?: Yuan
  production_amount?: Yuan
  production_salary?: Yuan
  bonus_amount?: Yuan
  bonus?: Yuan
  deduct_amount?: Yuan
  other_income?: Yuan
  borrow_deduct?: Yuan
  attendance_fine?: Yuan
  deduction_breakdown?: unknown
  total_amount?: Yuan
  net_amount?: Yuan
  is_confirmed?: Flag
  paid_at?: string | null
  status?: string
  /** The tier and rates of the day it was priced, as a record or its JSON text. */
  rate_snapshot?: Record<string, unknown> | string | null
}

/** What a month will come to, for one worker or the whole factory. */
export interface SalaryPreview {
  total_amount?: Yuan
  estimated_amount?: Yuan
  month_amount?: Yuan
  total_estimate?: Yuan
  piece_income?: Yuan
  daily_income?: Yuan
  other_income?: Yuan
  borrow_deduct?: Yuan
  avg_daily?: Yuan
  work_days?: number
  attendance_days?: number
  reported_count?: number
}

export interface SalaryTier {
  id: number
  factory_id?: number
  tier_name: string
  daily_wage?: Yuan | null
  piece_rate?: Yuan | null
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
  unit_price?: Yuan | null
}

/** What a product, or one process step of it, pays in each tier. */
export interface TierPrice {
  product_id: number
  process_step_id: number | null
  prices: Array<{ tier_id: number; unit_price: Yuan; rate_unit_id: number | null }>
}

/** One price as a price table on screen holds it. */
export interface TierPriceEntry {
  product_id: number
  process_step_id?: number | null
  tier_id: number
  unit_price: Yuan
  rate_unit_id?: number | null
}

/** A worker bound to a tier from a day on. */
export interface TierBinding {
  id?: number
  user_id?: number
  tier_id?: number
  tier_name?: string
  daily_wage?: Yuan | null
  piece_rate?: Yuan | null
  monthly_salary?: Yuan | null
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
  daily_salary?: Yuan | null
  monthly_salary?: Yuan | null
}

export interface FactoryBudget {
  id: number
  category: string
  /** YYYY-MM */
  period: string
  amount: number
  amount_cents?: number
}

export interface FactoryBudgets {
  period: string
  list: FactoryBudget[]
  source?: string
}
