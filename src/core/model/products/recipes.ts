import type { AmountYuan } from '../independent'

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

interface Amount {
  name: string
  product_id?: number | null
  material_id?: number | null
}

/** What so much input yields. */
export interface RecipeEstimateResult {
  balanced: boolean
  lines: Array<
    Amount & { kind: 'main' | 'by'; estimated_quantity: number; estimated_unit: string; ratio: number }
  >
  /** Null when the outputs can't be counted in the input's unit. */
  total_estimated: number | null
  input: { quantity: number; canonical_unit: string }
  reverse_hint: { formula: string; main_ratio: number | null }
}

/** What a wanted output takes. */
export interface RecipeReverseResult {
  need_total_input: number
  need_unit: string
  breakdown: Array<Amount & { need_quantity: number; unit: string }>
}

/** The stock account of a material in one month. */
export interface ConsumptionMonth {
  month: string
  startQty: number
  inboundQty: number
  endQty: number
  consumed: number
  actualOutput: number
}

/** What the recipe says of a material, and what was really used. */
export interface ConsumptionPlanLine {
  itemId: number
  materialId: number
  materialName: string
  unit: string
  recipeQuantity: number
  /** Null when nothing was made. */
  actualPerUnit: number | null
  suggestedQuantity: number | null
  /** 1 when both are the same. */
  ratio: number | null
  needsCorrection: boolean
  direction: 'up' | 'down'
  /** Several products take it; its use was shared out by their output. */
  shared: boolean
  monthly: ConsumptionMonth[]
}

export interface RecipeConsumptionPlan {
  periods: string[]
  materials: ConsumptionPlanLine[]
}
