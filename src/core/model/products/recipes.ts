import type { AmountYuan } from '../independent'
import type { TierPriceEntry } from '../pay/wages'
import type { NewProduct } from './products'

/** Whether what a recipe takes comes out of it again. */
export interface ConservationResult {
  /** False while the units can't be compared; `reason` tells why. */
  comparable: boolean
  reason?: 'empty' | 'cross_dimension' | 'pieces' | 'unknown_unit'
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
  /** Unknown where what goes in and what comes out can't be compared. */
  balanced: boolean | null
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

/** What goes into one of a product. */
export interface RecipeLine {
  id: number
  material_name: string
  quantity: number
  unit: string
  unit_price?: number
}

/** So much of something, as it was typed or read. */
export interface RecipePart {
  quantity: number | string
  unit?: string
}

/** What one of a new product takes, yields and earns. */
export interface NewRecipe {
  output_product_id: null
  output_quantity: 1
  output_unit: string
  input_type: 'raw'
  bom_items: {
    material_id: number | null
    material_type: 'material' | 'product'
    quantity: number
    unit: string
    unit_id: null
    warehouse_id: number | null
  }[]
  /** What comes out beside it. */
  output_items: {
    product_id: number | null
    quantity: number
    unit: string | null
    warehouse_id: number | null
    payable: boolean
  }[]
  loss_items: { name: string; quantity: number; unit: string }[]
  processes: never[]
  pricing: (Omit<TierPriceEntry, 'product_id' | 'process_step_id'> & { _stepIndex: -1 })[]
}
/** All of it is stored, or nothing. */
export type NewProductWithRecipe = Omit<NewProduct, 'expected_snapshot'> & NewRecipe

/** A recipe by its number, or as it was typed: in quantities, or in percent of what a base output takes. */
interface RecipeAsked {
  template_id?: number | null
  mode?: 'quantity' | 'percentage'
  inputs?: { name: string; quantity?: string; unit?: string; percent?: string }[]
  outputs?: (RecipePart & { name: string; kind: 'main' })[]
  byproducts?: (RecipePart & { name: string })[]
  base_output_quantity?: string
  base_output_unit?: string
}
export interface RecipeEstimateQuestion extends RecipeAsked {
  input_quantity: string
  input_unit?: string
}
export interface RecipeReverseQuestion extends RecipeEstimateQuestion {
  want_quantity: string
  want_unit?: string
}

export interface ConsumptionQuestion {
  product_id: number
  /** Over the last three months, or the last alone. */
  metric: 'mean3' | 'current'
  periods: number
}

/** What the recipe is to say from now on. */
export interface RecipeCorrection {
  product_id: number
  items: { item_id: number; material_id: number; quantity: number }[]
  idempotency_key?: string
}

interface BomTemplateLine {
  product_id?: number | null
  product_name?: string | null
  output_quantity?: number
  split_ratio?: number
  unit?: string | null
}
export interface BomTemplateItem extends BomTemplateLine {
  /** What some answers call the fields above. */
  material_id?: number | null
  material_name?: string | null
  quantity?: number
  product_unit?: string | null
  material_unit?: string | null
}

/** What goes into a batch and what comes out of it. */
export interface BomTemplate {
  id: number
  name: string
  type: 'standard' | 'custom' | 'rework'
  /** "split" takes one material apart. */
  bom_mode: 'assembly' | 'split'
  status: 'active' | 'inactive'
  description?: string | null
  material_id?: number | null
  material_name?: string | null
  material_quantity?: number
  unit?: string
  product_name?: string
  items?: BomTemplateItem[]
}

export type BomTemplateFields = Omit<
  Required<BomTemplate>,
  'id' | 'status' | 'material_name' | 'product_name' | 'items'
> & { items: BomTemplateLine[] }

/** So many times what a template says, made on a day. */
export interface NewProductionBatch {
  bom_id: number
  quantity: number
  production_date?: string
}
export interface ProductionBatch {
  batch_no: string
  /** How many products it yielded. */
  total_items: number
}
