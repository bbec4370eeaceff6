/*
 * Expands a product's recipe recursively into a tree of inputs, and finds the active products that
 * use a given item. The tables are read once and indexed, so the recursion works on maps and
 * doesn't query per node. While nodeOf builds the tree, it also fills the issues, totals and
 * counters that usageTree declares around it, so these are complete only after the call for the
 * root has returned.
 */
import Decimal from 'decimal.js'
import type {
  ProductDependency,
  RecipeReferences,
  UsageInput,
  UsageNode,
} from '../../../../src/core/model/products/recipes'
import type { Api, ApiRequest } from '../../../api'
import { sum } from '../../../fields'
import { refuse } from '../../../refusal'
import { converted, rounded, unitsIn } from '../base/measures'
import { byId, groupBy, ownRows } from '../base/shared'
import { itemOf } from '../stock/stock'

/**
 * Counts the products on a path including the root, so the eighth nested product still shows its
 * inputs, but their recipes aren't opened.
 */
const MAX_DEPTH = 8

/** The active products whose recipes contain this item. */
function usersOf(request: ApiRequest, itemId: number): RecipeReferences {
  // A set, so that a product with the item on several recipe lines is counted once.
  const users = new Set(
    ownRows(request, 'bom_item', { material_id: itemId }).map(({ product_id }) => product_id),
  )
  const products = ownRows(request, 'product', { status: 'active' })
    .filter(({ id }) => users.has(id))
    .map(({ id, name }) => ({ id, name }))
  return { count: products.length, products }
}

/** Loads recipes, stock and prices once for the whole tree. */
function lookUp(request: ApiRequest) {
  const products = byId(ownRows(request, 'product'))
  const materials = byId(ownRows(request, 'material'))
  const recipes = groupBy(ownRows(request, 'bom_item'), ({ product_id }) => product_id)
  const stock = groupBy(ownRows(request, 'inventory'), ({ material_id }) => material_id)
  const prices = groupBy(
    ownRows(request, 'tier_price', { process_step_id: null }).filter(({ unit_price }) => unit_price > 0),
    ({ product_id }) => product_id,
  )
  return {
    products,
    recipes,
    prices,
    // A recipe line's material_id can refer to a material or to another product, so both are
    // searched, materials first.
    itemAt: (id: number) => materials.get(id) ?? products.get(id),
    // Null means that the item has no stock rows at all, which differs from a recorded stock of
    // zero.
    stockOf(id: number) {
      const rows = stock.get(id)
      return rows ? sum(rows, ({ quantity }) => quantity) : null
    },
  }
}

/** The tree of a product's inputs down to the raw materials, with problems that would prevent production. */
function usageTree(request: ApiRequest): ProductDependency {
  const { products, recipes, prices, itemAt, stockOf } = lookUp(request)
  const product = products.get(request.id) ?? refuse('产品不存在', 404)

  // Keyed by message, so a problem that occurs in several branches is reported and counted once.
  const issues = new Map<string, 'error' | 'warning'>()
  const totals = new Map<number, Decimal>()
  const kinds = new Set<number>()
  let nodes = 0
  let truncated = false

  /** `needed`: how many of this product are needed for one unit of the root product. */
  function nodeOf(
    { id, name }: { id: number; name: string },
    needed: Decimal,
    ancestors: number[],
  ): UsageNode {
    // Contains the product itself, so a recipe that lists its own product is recognised as a cycle
    // too.
    const path = [...ancestors, id]
    const inputs = (recipes.get(id) ?? []).map((line, sort_order): UsageInput => {
      const { material_id, quantity, unit } = line
      const item = itemAt(material_id)
      nodes++
      kinds.add(material_id)
      const itemName = item?.name ?? `料#${material_id}`
      if (!item || item.status === 'inactive')
        issues.set(`「${itemName}」已停用，「${name}」的配方仍在用它`, 'error')
      else if (!unitsIn(unit, item.unit))
        issues.set(`「${itemName}」按「${item.unit}」管库存，配方却用「${unit}」，不能换算`, 'warning')

      const made = products.get(material_id)
      // If A uses B and B uses A, the path at B is [A, B], so the line for A is a cycle. It gets
      // no child, otherwise the recursion would not end before the depth limit.
      const cycle = path.includes(material_id)
      if (cycle) issues.set(`「${itemName}」的配方绕回了自己`, 'error')
      // Multiplies along the path, in the item's stock unit. If the root needs 2 of a part and the
      // part needs 3 of a material, the total is 6. An unknown item keeps the unit of the line.
      const total = needed.times(converted(quantity, unit, item?.unit ?? unit))
      // Requires a recipe, so the tree is marked as truncated only if inputs were really left out.
      const isExpandable = Boolean(made && !cycle && recipes.has(material_id))
      const tooDeep = isExpandable && path.length >= MAX_DEPTH
      truncated ||= tooDeep
      // A product without a recipe still gets a child, with an empty list of inputs.
      const child = made && !cycle && !tooDeep ? nodeOf(made, total, path) : null
      // Only the ends of the tree are added up: raw materials, products without a recipe, cycles
      // and branches that are too deep. A product with inputs is represented by them and would
      // otherwise count twice. The same item in several branches adds up.
      if (!child?.inputs.length) totals.set(material_id, total.plus(totals.get(material_id) ?? 0))
      const held = stockOf(material_id)
      return {
        material_id,
        kind: made ? 'product' : 'material',
        name: itemName,
        sort_order,
        per_output_quantity: quantity,
        unit,
        per_output_text: `${quantity} ${unit}`,
        stock_quantity: held === null ? null : rounded(converted(held, item?.unit ?? unit, unit)),
        cycle,
        child,
      }
    })
    return {
      product_id: id,
      name,
      depth: ancestors.length,
      prices: (prices.get(id) ?? []).map(({ tier_id }) => ({ tier_id })),
      inputs,
    }
  }

  // Starts with one unit of the root, so all totals are per unit of this product. Must run before
  // the shared collections are read below.
  const tree = nodeOf(product, new Decimal(1), [])
  if (!tree.prices.length && !product.unit_price) issues.set(`「${product.name}」还没有定价`, 'warning')
  const referenced_by = usersOf(request, product.id)
  const { id, name, product_type, unit } = product
  return {
    product: { id, name, product_type, unit },
    tree,
    totals: [...totals].map(([material_id, total]) => {
      const item = itemAt(material_id)
      const held = stockOf(material_id)
      // Stock is insufficient if it doesn't cover a single unit of the root product, or if there
      // are no stock rows. Exactly enough is sufficient.
      return {
        material_id,
        name: item?.name ?? null,
        per_output_text: `${rounded(total, 6)} ${item?.unit ?? ''}`.trim(),
        stock_quantity: held,
        insufficient: held === null || total.gt(held),
      }
    }),
    truncated,
    issues: [...issues].map(([message, severity]) => ({ message, severity })),
    summary: {
      total_nodes: nodes,
      input_kinds: kinds.size,
      reference_count: referenced_by.count,
      issue_count: issues.size,
    },
    referenced_by,
  }
}

/** Endpoints for the materials of a product, and the products that use an item. */
export function addDependencyRoutes(api: Api) {
  api.get('/factory/products/:id/dependency', usageTree)
  api.get('/factory/bom-material-references', (request) => {
    return usersOf(request, itemOf(request, request.query.material_id).id)
  })
}
