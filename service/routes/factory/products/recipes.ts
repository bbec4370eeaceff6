import Decimal from 'decimal.js'
import type { ConservationResult, NewRecipe } from '../../../../src/core/model/products/recipes'
import type { Api, ApiRequest } from '../../../api'
import type { Fields, StoredForm, Row } from '../../../database'
import { flag, listOf, number, sum, text } from '../../../fields'
import {
  converted,
  toStockUnit,
  roundStock,
  measureOf,
  needStockUnit,
  rounded,
  unitsIn,
} from '../base/measures'
import type { Product } from '../base/products'
import { setTierPrice } from '../pay/tierPrices'
import { groupBy, ownRow, ownRows, positive } from '../base/shared'
import { costOf, findItem, itemOf, type Material, movedBy, moveStock, warehouseFor } from '../stock/stock'

declare module '../../../database' {
  interface Kinds {
    bom_item: StoredForm<Omit<NewRecipe['bom_items'][number], 'unit_id'>, RecipeInput>
    bom_output: StoredForm<NewRecipe['output_items'][number], Byproduct>
    bom_loss: StoredForm<NewRecipe['loss_items'][number], Loss>
  }
}

/** An input for one unit of a product. */
type RecipeInput = {
  product_id: number
  material_id: number
  quantity: number
  unit: string
  warehouse_id: number | null
  /**
   * The quantity before the first correction. The consumption of a material is divided by it among the
   * products that use the material, so that one correction doesn't cause another.
   */
  split_quantity?: number
  material_type: string
}

/** A by-product for one unit of a product. */
type Byproduct = {
  of_product_id: number
  product_id: number
  quantity: number
  unit: string
  warehouse_id: number
  payable: number
}

/** A loss for one unit of a product. */
type Loss = {
  of_product_id: number
  name: string
  quantity: number
  unit: string
}

/** Parses the quantity of an item. Its unit must be convertible to the item's stock unit. */
function requestedAmount(item: { name: string; unit: string }, line: Fields, demand: string) {
  const quantity = positive(line.quantity, demand)
  const unit = text(line.unit, 'word') || item.unit
  needStockUnit(item, quantity, unit)
  return { quantity, unit }
}

const requestedWarehouse = (request: ApiRequest, id: unknown) =>
  ownRow(request, 'warehouse', id, '仓库不存在').id

/** How to store each part of a new recipe. The omitted fields are the same for every product. */
const STORE_PART: Record<
  Exclude<
    keyof NewRecipe,
    'output_product_id' | 'output_quantity' | 'output_unit' | 'input_type' | 'processes'
  >,
  (request: ApiRequest, productId: number, line: Fields) => unknown
> = {
  bom_items(request, product_id, line) {
    const material = itemOf(request, line.material_id)
    request.db.insert('bom_item', {
      factory_id: request.factoryId,
      product_id,
      material_id: material.id,
      material_type: line.material_type === 'product' ? 'product' : 'material',
      ...requestedAmount(material, line, '请填写用料数量'),
      warehouse_id: line.warehouse_id ? requestedWarehouse(request, line.warehouse_id) : null,
    })
  },
  output_items(request, of_product_id, line) {
    const product = ownRow(request, 'product', line.product_id, '副产出产品不存在')
    request.db.insert('bom_output', {
      factory_id: request.factoryId,
      of_product_id,
      product_id: product.id,
      ...requestedAmount(product, line, '请填写副产出数量'),
      warehouse_id: requestedWarehouse(request, line.warehouse_id),
      payable: Number(flag(line.payable)),
    })
  },
  loss_items(request, of_product_id, line) {
    request.db.insert('bom_loss', {
      factory_id: request.factoryId,
      of_product_id,
      name: text(line.name, 'title'),
      quantity: positive(line.quantity, '请填写损耗数量'),
      unit: text(line.unit, 'word'),
    })
  },
  pricing: setTierPrice,
}

/** Stores the recipe and the prices sent with a new product. */
export function keepRecipe(request: ApiRequest, productId: number, body: Fields) {
  for (const [part, keep] of Object.entries(STORE_PART))
    for (const line of listOf(body[part])) keep(request, productId, line)
}

/** An input or output of a recipe, as sent. */
export interface Part {
  quantity: unknown
  unit?: unknown
}

const MEASURED = ['weight', 'volume', 'length']

/** Compares the total inputs and outputs of a recipe, if their units are comparable. */
export function recipeBalance(inputs: Part[], outputs: Part[]): ConservationResult {
  if (!inputs.length || !outputs.length) return { comparable: false, reason: 'empty', conserves: false }
  const unit = text(inputs[0]!.unit)
  const units = [...inputs, ...outputs].map((part) => text(part.unit))
  if (!units.every((each) => unitsIn(each, unit))) {
    const reason = units.every((each) => measureOf(each)) ? 'cross_dimension' : 'unknown_unit'
    return { comparable: false, reason, conserves: false }
  }
  // A board and eight screws don't add up to nine pieces.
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

/** Kind of warehouse for each type of product, used if the product has no open default warehouse. */
const WAREHOUSE_KINDS: Record<string, string> = {
  semi_finished: '半成品',
  waste: '废料',
  material: '原材料',
  raw_material: '原材料',
}
const kindOf = ({ product_type }: Product) => WAREHOUSE_KINDS[product_type] ?? '成品'
const defaultWarehouseOf = (request: ApiRequest, { default_warehouse_id: home }: Product) =>
  ownRows(request, 'warehouse', { id: Number(home) || 0, status: 'active' })[0]
/** The id of the warehouse to which output of the product goes. A missing warehouse is created. */
export const outputWarehouseOf = (request: ApiRequest, product: Product) =>
  (defaultWarehouseOf(request, product) ?? warehouseFor(request, kindOf(product))).id

export const byproductsOf = (request: ApiRequest, productId: number) =>
  ownRows(request, 'bom_output', { of_product_id: productId })

/**
 * Takes a quantity of an item from stock, from the `only` warehouse or from several, the `first` one first.
 * Returns the missing quantity.
 */
export function takeFromStock(
  request: ApiRequest,
  item: Row<Material>,
  needed: number,
  note: { ref_id: number; remark?: string; change_type?: string },
  { only, first }: { only?: number | null; first?: number } = {},
) {
  let left = needed
  const places = ownRows(request, 'inventory', { material_id: item.id })
    .filter(({ warehouse_id }) => !only || warehouse_id === only)
    .sort(
      (a, b) =>
        Number(b.warehouse_id === first) - Number(a.warehouse_id === first) || b.quantity - a.quantity,
    )
  for (const { warehouse_id, quantity } of places) {
    const taken = Math.min(left, quantity)
    const move = { warehouse_id, material_id: item.id, quantity: -taken, change_type: 'production_consume' }
    if (taken) moveStock(request, { ...move, ...note })
    left = roundStock(new Decimal(left).minus(taken))
  }
  return left
}

/** A quantity of an item that production uses or makes. */
interface Flow {
  item: Row<Material>
  quantity: number
  /** The warehouse to add to, or to take from first. */
  place?: number
  /** The only warehouse to take from. */
  only?: number | null
  unit_cost?: number
}
type Direction = 'used' | 'made'
const directionOf = ({ change_type }: { change_type: string }): Direction =>
  change_type === 'production_consume' ? 'used' : 'made'

function moveFlow(
  request: ApiRequest,
  direction: Direction,
  ref_id: number,
  { item, quantity, place, only, unit_cost }: Flow,
) {
  if (direction === 'used') takeFromStock(request, item, quantity, { ref_id }, { only, first: place })
  else if (quantity)
    moveStock(request, {
      warehouse_id: place ?? outputWarehouseOf(request, item as Row<Product>),
      material_id: item.id,
      quantity,
      unit_cost,
      change_type: 'product_in',
      ref_id,
    })
}

/** Puts used material back into the warehouse `place`, or takes made goods out again, from there first. */
function reverseFlow(
  request: ApiRequest,
  direction: Direction,
  ref_id: number,
  { item, quantity, place: warehouse_id }: Flow,
) {
  const note = { ref_id, remark: '报工更正' }
  const move = {
    warehouse_id: warehouse_id!,
    material_id: item.id,
    quantity,
    change_type: 'production_consume',
  }
  // Counts as negative consumption, because the material was never used.
  if (direction === 'used') moveStock(request, { ...move, ...note })
  else
    takeFromStock(
      request,
      item,
      quantity,
      { ...note, change_type: 'adjustment_out' },
      { first: warehouse_id },
    )
}

/**
 * Adjusts the stock by the difference between a changed report and its former version. If too little is in
 * stock, takes what there is, because a shortage must not delay wages; the next stocktaking corrects the
 * rest.
 */
function applyDifference(
  request: ApiRequest,
  direction: Direction,
  refId: number,
  before: Flow[],
  after: Flow[],
) {
  const moved = groupBy(
    movedBy(request, refId, (line) => directionOf(line) === direction),
    ({ material_id }) => material_id,
  )
  const ofItem = (flows: Flow[], id: number) => flows.filter(({ item }) => item.id === id)
  const total = (rows: { quantity: number }[]) => sum(rows, ({ quantity }) => quantity)
  const items = [...[...before, ...after].map(({ item }) => item.id), ...moved.keys()]
  for (const id of new Set(items)) {
    const item = itemOf(request, id)
    const flows = ofItem(after, id)
    const [then, now] = [total(ofItem(before, id)), total(flows)]
    const places = (moved.get(id) ?? []).sort((a, b) => Math.abs(b.quantity) - Math.abs(a.quantity))
    const done = Math.abs(total(places))
    const more = Math.min(now - then, now - done)
    for (const flow of more > 0 ? flows : []) {
      const quantity = roundStock(new Decimal(flow.quantity).times(more).div(now))
      moveFlow(request, direction, refId, { ...flow, quantity })
    }
    // If the report was deleted, everything is reversed, even if the recipe has changed.
    const back = roundStock(after.length ? Math.min(then - now, done) : done)
    if (back > 0)
      reverseFlow(request, direction, refId, { item, quantity: back, place: places[0]!.warehouse_id })
  }
}

/** Output of a product as reported. */
interface Goods {
  product: Row<Product>
  units: Decimal
  isGood: boolean
  /** Wages per unit. */
  wage: number
}

/** Material cost of one unit, minus the value of its by-products. */
function materialIn(request: ApiRequest, { id }: Row<Product>) {
  const worth = (itemId: number, { quantity, unit }: { quantity: number; unit: string }) => {
    const item = findItem(request, itemId)
    return item ? (toStockUnit(item, quantity, unit) ?? 0) * costOf(request, item) : 0
  }
  const used = sum(ownRows(request, 'bom_item', { product_id: id }), (line) => worth(line.material_id, line))
  return Math.max(0, used - sum(byproductsOf(request, id), (line) => worth(line.product_id, line)))
}

/**
 * Updates the stock after a report: takes the recipe's materials, and adds good output and by-products. A
 * changed quality alone uses no further material.
 */
export function updateStockAfterReport(request: ApiRequest, refId: number, before: Goods[], after: Goods[]) {
  /** 0 if the unit can't be converted to the stock unit; the product's page shows such lines. */
  const inUnits = (item: Row<Material>, { units }: Goods, line: { quantity: number; unit: string }) =>
    toStockUnit(item, units.times(line.quantity), line.unit) ?? 0
  const used = (goods: Goods) =>
    ownRows(request, 'bom_item', { product_id: goods.product.id }).flatMap((line): Flow[] => {
      const item = findItem(request, line.material_id)
      const place = defaultWarehouseOf(request, goods.product)?.id
      return item ? [{ item, quantity: inUnits(item, goods, line), place, only: line.warehouse_id }] : []
    })
  const made = (goods: Goods): Flow[] => {
    const { product, units, isGood, wage } = goods
    const byproducts = byproductsOf(request, product.id).map((line) => {
      const item = itemOf(request, line.product_id)
      return { item, quantity: inUnits(item, goods, line), place: line.warehouse_id }
    })
    const good = {
      item: product,
      quantity: roundStock(units),
      unit_cost: materialIn(request, product) + wage,
    }
    return isGood ? [...byproducts, good] : byproducts
  }
  const [goodsBefore, goodsAfter] = [before.flatMap(made), after.flatMap(made)]
  applyDifference(request, 'used', refId, before.flatMap(used), after.flatMap(used))
  applyDifference(request, 'made', refId, goodsBefore, goodsAfter)
}

/** Endpoint that compares the inputs and outputs of a recipe. */
export function addRecipeRoutes(api: Api) {
  api.post('/factory/product-wizard/recipe-check', (request) => {
    return recipeBalance(
      listOf(request.body.inputs) as unknown as Part[],
      listOf(request.body.outputs) as unknown as Part[],
    )
  })
}
