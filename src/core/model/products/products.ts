import type { AmountYuan } from '../independent'

/** With `per_weight`, output is weighed in kilograms, whatever the product's unit is. */
export type PriceMode = 'per_piece' | 'per_weight'

export interface FactoryProduct {
  id: number
  name: string
  product_name?: string
  category?: string | null
  specification?: string | null
  unit?: string
  unit_id?: number | null
  unit_price?: AmountYuan | null
  product_type?: string
  price_mode?: PriceMode
  wage_mode?: 'individual' | 'pipeline'
  default_warehouse_id?: number | null
  default_weight_per_unit?: number | null
  /** Percentage of the price that a defective or scrapped piece still earns. */
  defective_settle_pct?: number
  scrap_settle_pct?: number
  status?: string
  total_tiers?: number
  priced_tiers?: number
  tier_price_min?: AmountYuan | null
  tier_price_max?: AmountYuan | null
  tier_rate_unit_name?: string | null
  bom_item_count?: number
}

export interface ProductCategory {
  id: number
  name: string
}

/** The fields of a product's form. Missing fields keep their value, or get the default in a new product. */
export type ProductFields = Partial<
  Omit<
    FactoryProduct,
    | 'id'
    | 'product_name'
    | 'total_tiers'
    | 'priced_tiers'
    | 'tier_price_min'
    | 'tier_price_max'
    | 'tier_rate_unit_name'
    | 'bom_item_count'
  >
> & { expected_snapshot?: object }

export type NewProduct = ProductFields & { name: string }
