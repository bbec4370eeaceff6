import { formatQuantity } from '@/core/format/quantity'
import type { RecipeReferences, UsageInput, UsageNode } from '@/core/model/products/recipes'

interface UsageRow {
  input: UsageInput
  name: string
  /** Position in its recipe, starting at 1. */
  order: number
  depth: number
  use: string
  stock: string
  /** Not enough in stock for a single piece. */
  isShort: boolean
  /** Whether it is a product with a recipe that can be opened. */
  isOpenable: boolean
}

const rowOf = ({ depth = 0 }: UsageNode, input: UsageInput): UsageRow => ({
  input,
  name: input.name || `料#${input.material_id}`,
  order: (input.sort_order || 0) + 1,
  depth,
  use: input.per_output_text || `${formatQuantity(input.per_output_quantity)} ${input.unit}`,
  stock: input.stock_quantity == null ? '无库存' : formatQuantity(input.stock_quantity),
  isShort: input.stock_quantity == null || Number(input.stock_quantity) < Number(input.per_output_quantity),
  isOpenable: input.kind === 'product' && !input.cycle,
})

/**
 * A row for each material and part in the tree, without the product itself. The materials of a part come
 * before the part.
 */
export const usageRows = (node: UsageNode): UsageRow[] =>
  (node.inputs ?? []).flatMap((input) => [...(input.child ? usageRows(input.child) : []), rowOf(node, input)])

/** Says for how many wage tiers the product has a price. */
export const pricedText = (node?: UsageNode | null) =>
  node?.prices?.length ? `${node.prices.length}档已定价` : '未定价'

const MAX_NAMES = 5

/** Warns before a change: how many other products use this one, and up to five names; or that none does. */
export function referencesText({ count = 0, products = [] }: Partial<RecipeReferences>): string {
  if (!(count > 0)) return '暂无其他产品引用此配方'
  const names = products
    .slice(0, MAX_NAMES)
    .map(({ id, name }) => name || `产品#${id}`)
    .join('、')
  const nameList = names && `：${names}${count > MAX_NAMES ? '…' : ''}`
  return `有 ${count} 个产品在用它${nameList}，改/删前请确认影响`
}
