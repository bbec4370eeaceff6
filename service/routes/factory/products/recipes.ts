import Decimal from 'decimal.js'
import type { ConservationResult, NewRecipe } from '../../../../src/core/model/products/recipes'
import type { Api, Ask } from '../../../api'
import type { Fields, StoredForm, Row } from '../../../database'
import { flag, listOf, number, sum, text } from '../../../fields'
import { converted, inItsUnit, inStock, measureOf, needItsUnit, rounded, unitsIn } from '../base/measures'
import type { Product } from '../base/products'
import { setTierPrice } from '../pay/tierPrices'
import { groupBy, own, ownRows, positive } from '../base/shared'
import { costOf, findItem, itemOf, type Material, movedBy, moveStock, warehouseFor } from '../stock/stock'

declare module '../../../database' {
  interface Kinds {
    bom_item: StoredForm<Omit<NewRecipe['bom_items'][number], 'unit_id'>, RecipeInput>
    bom_output: StoredForm<NewRecipe['output_items'][number], Byproduct>
    bom_loss: StoredForm<NewRecipe['loss_items'][number], Loss>
  }
}

/** What one unit of a product takes. */
type RecipeInput = {
  product_id: number
  material_id: number
  quantity: number
  unit: string
  warehouse_id: number | null
  /** What it was before corrections: by this a shared material is split, or each correction would call for another. */
  split_quantity?: number
  material_type: string
}

/** What comes off beside it. */
type Byproduct = {
  of_product_id: number
  product_id: number
  quantity: number
  unit: string
  warehouse_id: number
  payable: number
}

/** What is lost on the way. */
type Loss = {
  of_product_id: number
  name: string
  quantity: number
  unit: string
}

/** How much of an item a line names, in a unit that its stock can be counted in. */
function amountAsked(item: { name: string; unit: string }, line: Fields, demand: string) {
  const quantity = positive(line.quantity, demand)
  const unit = text(line.unit, 'word') || item.unit
  needItsUnit(item, quantity, unit)
  return { quantity, unit }
}

const warehouseAsked = (ask: Ask, id: unknown) => own(ask, 'warehouse', id, '仓库不存在').id

/** How each line of a new recipe is kept. All else of it is the same for every product. */
const KEPT: Record<
  Exclude<
    keyof NewRecipe,
    'output_product_id' | 'output_quantity' | 'output_unit' | 'input_type' | 'processes'
  >,
  (ask: Ask, productId: number, line: Fields) => unknown
> = {
  bom_items(ask, product_id, line) {
    const material = itemOf(ask, line.material_id)
    ask.db.insert('bom_item', {
      factory_id: ask.factoryId,
      product_id,
      material_id: material.id,
      material_type: line.material_type === 'product' ? 'product' : 'material',
      ...amountAsked(material, line, '请填写用料数量'),
      warehouse_id: line.warehouse_id ? warehouseAsked(ask, line.warehouse_id) : null,
    })
  },
  output_items(ask, of_product_id, line) {
    const product = own(ask, 'product', line.product_id, '副产出产品不存在')
    ask.db.insert('bom_output', {
      factory_id: ask.factoryId,
      of_product_id,
      product_id: product.id,
      ...amountAsked(product, line, '请填写副产出数量'),
      warehouse_id: warehouseAsked(ask, line.warehouse_id),
      payable: Number(flag(line.payable)),
    })
  },
  loss_items(ask, of_product_id, line) {
    ask.db.insert('bom_loss', {
      factory_id: ask.factoryId,
      of_product_id,
      name: text(line.name, 'title'),
      quantity: positive(line.quantity, '请填写损耗数量'),
      unit: text(line.unit, 'word'),
    })
  },
  pricing: setTierPrice,
}

/** The recipe and the prices that a new product comes with. */
export function keepRecipe(ask: Ask, productId: number, body: Fields) {
  for (const [part, keep] of Object.entries(KEPT))
    for (const line of listOf(body[part])) keep(ask, productId, line)
}

export interface Part {
  quantity: unknown
  unit?: unknown
}

const MEASURED = ['weight', 'volume', 'length']

/** Whether as much comes out of a recipe as went in, as far as its units can be compared. */
export function recipeBalance(inputs: Part[], outputs: Part[]): ConservationResult {
  if (!inputs.length || !outputs.length) return { comparable: false, reason: 'empty', conserves: false }
  const unit = text(inputs[0]!.unit)
  const units = [...inputs, ...outputs].map((part) => text(part.unit))
  if (!units.every((each) => unitsIn(each, unit))) {
    const reason = units.every((each) => measureOf(each)) ? 'cross_dimension' : 'unknown_unit'
    return { comparable: false, reason, conserves: false }
  }
  // A board and eight screws are no nine of anything, though each is a piece.
  const isMeasured = MEASURED.includes(measureOf(unit)?.kind ?? '')
  if (!isMeasured && (inputs.length > 1 || new Set(units).size > 1))
    return { comparable: false, reason: 'pieces', conserves: false }
  const total = (parts: Part[]) =>
    parts.reduce(
      (sum, part) => sum.plus(converted(number(part.quantity) || 0, text(part.unit), unit)),
      new Decimal(0),
    )
  const [input, output] = [total(inputs), total(outputs)]
  const difference = rounded(input.minus(output))
  return {
    comparable: true,
    conserves: difference === 0,
    inputTotal: rounded(input),
    outputTotal: rounded(output),
    difference,
    unit,
  }
}

/** Where output goes when its product names no warehouse, or one that is closed: to the one kept for such things. */
const KEPT_IN: Record<string, string> = {
  semi_finished: '半成品',
  waste: '废料',
  material: '原材料',
  raw_material: '原材料',
}
const kindOf = ({ product_type }: Product) => KEPT_IN[product_type] ?? '成品'
const ownHome = (ask: Ask, { default_warehouse_id: home }: Product) =>
  ownRows(ask, 'warehouse', { id: Number(home) || 0, status: 'active' })[0]
export const homeOf = (ask: Ask, product: Product) =>
  (ownHome(ask, product) ?? warehouseFor(ask, kindOf(product))).id

export const byproductsOf = (ask: Ask, productId: number) =>
  ownRows(ask, 'bom_output', { of_product_id: productId })

/**
 * Takes so much of an item out of the stock, from the one place named, or else from wherever it lies, the preferred
 * place first. Answers how much was missing.
 */
export function takeFromStock(
  ask: Ask,
  item: Row<Material>,
  needed: number,
  note: { ref_id: number; remark?: string; change_type?: string },
  { only, first }: { only?: number | null; first?: number } = {},
) {
  let left = needed
  const places = ownRows(ask, 'inventory', { material_id: item.id })
    .filter(({ warehouse_id }) => !only || warehouse_id === only)
    .sort(
      (a, b) =>
        Number(b.warehouse_id === first) - Number(a.warehouse_id === first) || b.quantity - a.quantity,
    )
  for (const { warehouse_id, quantity } of places) {
    const taken = Math.min(left, quantity)
    const move = { warehouse_id, material_id: item.id, quantity: -taken, change_type: 'production_consume' }
    if (taken) moveStock(ask, { ...move, ...note })
    left = inStock(new Decimal(left).minus(taken))
  }
  return left
}

/** So much of an item leaves the stock with a report, or comes in. */
interface Flow {
  item: Row<Material>
  quantity: number
  /** Where it comes to, or is taken from first. */
  place?: number
  /** The only place that it is taken from. */
  only?: number | null
  unit_cost?: number
}
type Way = 'used' | 'made'
const wayOf = ({ change_type }: { change_type: string }): Way =>
  change_type === 'production_consume' ? 'used' : 'made'

function shift(ask: Ask, way: Way, ref_id: number, { item, quantity, place, only, unit_cost }: Flow) {
  if (way === 'used') takeFromStock(ask, item, quantity, { ref_id }, { only, first: place })
  else if (quantity)
    moveStock(ask, {
      warehouse_id: place ?? homeOf(ask, item as Row<Product>),
      material_id: item.id,
      quantity,
      unit_cost,
      change_type: 'product_in',
      ref_id,
    })
}

/** To the place that most was taken from, and out of the one that most came to. */
function shiftBack(ask: Ask, way: Way, ref_id: number, { item, quantity, place: warehouse_id }: Flow) {
  const note = { ref_id, remark: '报工更正' }
  const move = {
    warehouse_id: warehouse_id!,
    material_id: item.id,
    quantity,
    change_type: 'production_consume',
  }
  // What comes back was never used, and costs nothing.
  if (way === 'used') moveStock(ask, { ...move, ...note })
  else takeFromStock(ask, item, quantity, { ...note, change_type: 'adjustment_out' }, { first: warehouse_id })
}

/**
 * Has the stock follow a report by the difference between what it said and what it says now: the goods may have been
 * counted, sold or carried elsewhere since, and a purchase entered late. Nobody's wage waits for the stock: where less
 * lies than has to leave, what is there goes, and the next count tells the rest. So no more comes back than had left, and
 * no more comes in than was made.
 */
function follow(ask: Ask, way: Way, refId: number, before: Flow[], after: Flow[]) {
  const moved = groupBy(
    movedBy(ask, refId, (line) => wayOf(line) === way),
    ({ material_id }) => material_id,
  )
  const ofItem = (flows: Flow[], id: number) => flows.filter(({ item }) => item.id === id)
  const total = (rows: { quantity: number }[]) => sum(rows, ({ quantity }) => quantity)
  const items = [...[...before, ...after].map(({ item }) => item.id), ...moved.keys()]
  for (const id of new Set(items)) {
    const item = itemOf(ask, id)
    const flows = ofItem(after, id)
    const [then, now] = [total(ofItem(before, id)), total(flows)]
    const places = (moved.get(id) ?? []).sort((a, b) => Math.abs(b.quantity) - Math.abs(a.quantity))
    const done = Math.abs(total(places))
    const more = Math.min(now - then, now - done)
    for (const flow of more > 0 ? flows : []) {
      const quantity = inStock(new Decimal(flow.quantity).times(more).div(now))
      shift(ask, way, refId, { ...flow, quantity })
    }
    // Of a report that says nothing any more all goes back, whatever the recipe says by now.
    const back = inStock(after.length ? Math.min(then - now, done) : done)
    if (back > 0) shiftBack(ask, way, refId, { item, quantity: back, place: places[0]!.warehouse_id })
  }
}

/** So many of a product, as a report tells them. */
interface Goods {
  product: Row<Product>
  units: Decimal
  isGood: boolean
  /** What its workers are paid for one. */
  wage: number
}

/** The material cost of one unit of a product. The by-products that come with it carry a part of it. */
function materialIn(ask: Ask, { id }: Row<Product>) {
  const worth = (itemId: number, { quantity, unit }: { quantity: number; unit: string }) => {
    const item = findItem(ask, itemId)
    return item ? (inItsUnit(item, quantity, unit) ?? 0) * costOf(ask, item) : 0
  }
  const used = sum(ownRows(ask, 'bom_item', { product_id: id }), (line) => worth(line.material_id, line))
  return Math.max(0, used - sum(byproductsOf(ask, id), (line) => worth(line.product_id, line)))
}

/**
 * The stock follows what a report made: the materials of its recipes leave, good output and by-products come in. What is
 * only judged anew uses nothing more, whatever the recipe says by now.
 */
export function moveMade(ask: Ask, refId: number, before: Goods[], after: Goods[]) {
  /** What can't be told in the unit of the stock leaves it alone: the product's page names such lines. */
  const inUnits = (item: Row<Material>, { units }: Goods, line: { quantity: number; unit: string }) =>
    inItsUnit(item, units.times(line.quantity), line.unit) ?? 0
  const used = (goods: Goods) =>
    ownRows(ask, 'bom_item', { product_id: goods.product.id }).flatMap((line): Flow[] => {
      const item = findItem(ask, line.material_id)
      const place = ownHome(ask, goods.product)?.id
      return item ? [{ item, quantity: inUnits(item, goods, line), place, only: line.warehouse_id }] : []
    })
  const made = (goods: Goods): Flow[] => {
    const { product, units, isGood, wage } = goods
    const beside = byproductsOf(ask, product.id).map((line) => {
      const item = itemOf(ask, line.product_id)
      return { item, quantity: inUnits(item, goods, line), place: line.warehouse_id }
    })
    const good = { item: product, quantity: inStock(units), unit_cost: materialIn(ask, product) + wage }
    return isGood ? [...beside, good] : beside
  }
  const [goodsBefore, goodsAfter] = [before.flatMap(made), after.flatMap(made)]
  follow(ask, 'used', refId, before.flatMap(used), after.flatMap(used))
  follow(ask, 'made', refId, goodsBefore, goodsAfter)
}

export function answerRecipes(api: Api) {
  api.post('/factory/product-wizard/recipe-check', (ask) => {
    return recipeBalance(
      listOf(ask.body.inputs) as unknown as Part[],
      listOf(ask.body.outputs) as unknown as Part[],
    )
  })
}
