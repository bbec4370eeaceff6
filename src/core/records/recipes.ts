import type { AmountYuan } from './independent'

/** Whether what a recipe takes comes out of it again. */
export interface ConservationResult {
  /** False while the units can't be compared; `reason` tells why. */
  comparable: boolean
  reason?: 'empty' | 'cross_dimension' | 'unknown_unit'
  conserves: boolean
  inputTotal?: number
  outputTotal?: number
  /** What went in less what came out. */
  difference?: number
  unit?: string
}

/** A product with what goes into one of it. */
export interface UsageNode {
  product_id: number
  name: string
  /** 0 for the topmost product. */
  depth: number
  prices: Array<{ tier_id: number; unit_price?: AmountYuan }>
  inputs: UsageInput[]
}

export interface UsageInput {
  material_id: number
  kind: 'product' | 'material'
  name: string
  sort_order: number
  per_output_quantity: number
  unit: string
  per_output_text: string
  /** In the unit above; null when there is none. */
  stock_quantity: number | null
  /** This product is made of itself: the tree ends here. */
  cycle: boolean
  child: UsageNode | null
}

/** The products whose recipes take an item. */
export interface RecipeReferences {
  count: number
  products: Array<{ id: number; name: string }>
}

/** What a product is made of, down to the raw materials. */
export interface ProductDependency {
  product: { id: number; name: string; product_type?: string; unit?: string }
  tree: UsageNode
  totals: Array<{
    material_id: number
    name: string | null
    per_output_text: string
    stock_quantity: number | null
    insufficient: boolean
  }>
  /** The tree goes on deeper than it is shown. */
  truncated: boolean
  issues: Array<{ message: string; severity: 'error' | 'warning' }>
  summary: { total_nodes: number; input_kinds: number; reference_count: number; issue_count: number }
  referenced_by: RecipeReferences
}
