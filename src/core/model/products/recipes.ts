import type { AmountYuan } from '../independent'
import type { TierPriceEntry } from '../pay/wages'
import type { NewProduct } from './products'

/** Whether a recipe's outputs add up to its inputs. */
export interface ConservationResult {
  /** False if the units can't be compared; `reason` says why. */
  comparable: boolean
  reason?: 'empty' | 'cross_dimension' | 'pieces' | 'unknown_unit'
  conserves: boolean
  inputTotal?: number
  outputTotal?: number
  /** Inputs minus outputs. */
  difference?: number
  unit?: string
}

/** A product with the inputs for one unit of it. */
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
  /** In `unit`; null if it isn't known. */
  stock_quantity: number | null
  /** The product contains itself, so the tree ends here. */
  cycle: boolean
  child: UsageNode | null
}

/** The products whose recipes use an item. */
export interface RecipeReferences {
  count: number
  products: Array<{ id: number; name: string }>
}

/** The inputs of a product, down to the raw materials. */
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
  /** The tree has further levels that aren't included. */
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

/** The output that a recipe yields from a given input. */
export interface RecipeEstimateResult {
  /** Whether outputs add up to inputs; null if they can't be compared. */
  balanced: boolean | null
  lines: Array<
    Amount & { kind: 'main' | 'by'; estimated_quantity: number; estimated_unit: string; ratio: number }
  >
  /** Null if the outputs can't be converted to the input's unit. */
  total_estimated: number | null
  input: { quantity: number; canonical_unit: string }
  reverse_hint: { formula: string; main_ratio: number | null }
}

/** The input that a recipe needs for a given output. */
export interface RecipeReverseResult {
  need_total_input: number
  need_unit: string
  breakdown: Array<Amount & { need_quantity: number; unit: string }>
}

/** A material's stock movements in one month, and the product's output (`actualOutput`). */
export interface ConsumptionMonth {
  month: string
  startQty: number
  inboundQty: number
  endQty: number
  consumed: number
  actualOutput: number
}

/** A material's quantity by the recipe, compared with its actual consumption. */
export interface ConsumptionPlanLine {
  itemId: number
  materialId: number
  materialName: string
  unit: string
  recipeQuantity: number
  /** Null if nothing was produced. */
  actualPerUnit: number | null
  suggestedQuantity: number | null
  /** 1 when both are the same. */
  ratio: number | null
  needsCorrection: boolean
  direction: 'up' | 'down'
  /** Several products use it; its consumption was divided among them by their output. */
  shared: boolean
  monthly: ConsumptionMonth[]
}

export interface RecipeConsumptionPlan {
  periods: string[]
  materials: ConsumptionPlanLine[]
}

/** An input for one unit of a product. */
export interface RecipeLine {
  id: number
  material_name: string
  quantity: number
  unit: string
  unit_price?: number
}

/** A quantity with its unit, as typed or loaded. */
export interface RecipePart {
  quantity: number | string
  unit?: string
}

/** The recipe and the prices of a new product, for one unit of it. */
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
  /** By-products. */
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
/** A new product with its recipe and prices. Either all of it is stored or nothing. */
export type NewProductWithRecipe = Omit<NewProduct, 'expected_snapshot'> & NewRecipe

/**
 * A stored recipe (`template_id`) or a typed one, with quantities or with percentages of the base output.
 */
interface RequestedRecipe {
  template_id?: number | null
  mode?: 'quantity' | 'percentage'
  inputs?: { name: string; quantity?: string; unit?: string; percent?: string }[]
  outputs?: (RecipePart & { name: string; kind: 'main' })[]
  byproducts?: (RecipePart & { name: string })[]
  base_output_quantity?: string
  base_output_unit?: string
}
export interface RecipeEstimateRequest extends RequestedRecipe {
  input_quantity: string
  input_unit?: string
}
export interface RecipeReverseRequest extends RecipeEstimateRequest {
  want_quantity: string
  want_unit?: string
}

export interface ConsumptionQuery {
  product_id: number
  /** The mean of the last three months, or the latest month. */
  metric: 'mean3' | 'current'
  periods: number
}

/** New quantities for a recipe. */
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
  /** The names of the fields above in some responses. */
  material_id?: number | null
  material_name?: string | null
  quantity?: number
  product_unit?: string | null
  material_unit?: string | null
}

/** A recipe for a batch: its inputs and outputs. */
export interface BomTemplate {
  id: number
  name: string
  type: 'standard' | 'custom' | 'rework'
  /** "split" divides one material into several products. */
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

/** Production of a template's quantities, multiplied by `quantity`. */
export interface NewProductionBatch {
  bom_id: number
  quantity: number
  production_date?: string
}
export interface ProductionBatch {
  batch_no: string
  /** Number of products in its output. */
  total_items: number
}
