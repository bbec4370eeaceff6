import Decimal from 'decimal.js'
import { warehouseTypeLabel } from '../../../../src/core/format/warehouseType'
import type { ConservationResult } from '../../../../src/core/model/products/recipes'
import type { Api, Ask } from '../../../api'
import type { Fields, Row } from '../../../database'
import { flag, listOf, number, sum, text } from '../../../fields'
import { converted, inItsUnit, inStock, measureOf, needItsUnit, rounded, unitsIn } from '../base/measures'
import type { Product } from '../base/products'
import { groupBy, own, ownRows, positive } from '../base/shared'
import { findItem, itemOf, type Material, movedBy, moveStock } from '../stock/stock'

declare module '../../../database' {
  interface Kinds {
    bom_item: RecipeInput
    bom_output: Byproduct
    bom_loss: Fields
  }
}

/** What one unit of a product takes. */
export interface RecipeInput extends Fields {
  product_id: number
  material_id: number
  quantity: number
  unit: string
  warehouse_id: number | null
  /** What it was before corrections: by this a shared material is split, or each correction would call for another. */
  split_quantity?: number
}

/** What comes off beside it. */
interface Byproduct extends Fields {
  of_product_id: number
  product_id: number
  quantity: number
  unit: string
  warehouse_id: number
  payable: number
}

/** The recipe that a new product comes with. */
export function keepRecipe(ask: Ask, productId: number, body: Fields) {
  const { db, factoryId: factory_id } = ask
  const warehouse = (id: unknown) => own(ask, 'warehouse', id, '仓库不存在').id
  for (const item of listOf(body.bom_items)) {
    const material = itemOf(ask, item.material_id)
    const quantity = positive(item.quantity, '请填写用料数量')
    const unit = text(item.unit, 20) || material.unit
    needItsUnit(material, quantity, unit)
    db.insert('bom_item', {
      factory_id,
      product_id: productId,
      material_id: material.id,
      material_type: item.material_type === 'product' ? 'product' : 'material',
      quantity,
      unit,
      warehouse_id: item.warehouse_id ? warehouse(item.warehouse_id) : null,
    })
  }
  for (const item of listOf(body.output_items)) {
    const product = own(ask, 'product', item.product_id, '副产出产品不存在')
    const quantity = positive(item.quantity, '请填写副产出数量')
    const unit = text(item.unit, 20) || product.unit
    needItsUnit(product, quantity, unit)
    db.insert('bom_output', {
      factory_id,
      of_product_id: productId,
      product_id: product.id,
      quantity,
      unit,
      warehouse_id: warehouse(item.warehouse_id),
      payable: Number(flag(item.payable)),
    })
  }
  for (const item of listOf(body.loss_items))
    db.insert('bom_loss', {
      factory_id,
      of_product_id: productId,
      name: text(item.name, 100),
      quantity: positive(item.quantity, '请填写损耗数量'),
      unit: text(item.unit, 20),
    })
}

export interface Part {
  quantity: unknown
  unit?: unknown
}

/** Whether as much comes out of a recipe as went in, as far as its units can be compared. */
export function recipeBalance(inputs: Part[], outputs: Part[]): ConservationResult {
  if (!inputs.length || !outputs.length) return { comparable: false, reason: 'empty', conserves: false }
  const unit = text(inputs[0]!.unit)
  const units = [...inputs, ...outputs].map((part) => text(part.unit))
  if (!units.every((each) => unitsIn(each, unit))) {
    const reason = units.every((each) => measureOf(each)) ? 'cross_dimension' : 'unknown_unit'
    return { comparable: false, reason, conserves: false }
  }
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
  finished: '成品',
  semi_finished: '半成品',
  waste: '废料',
  material: '原材料',
  raw_material: '原材料',
}
export function homeOf(ask: Ask, { default_warehouse_id: home, product_type }: Product) {
  const wanted = KEPT_IN[product_type]
  const open = ownRows(ask, 'warehouse', { status: 'active' })
  const own = open.find(({ id }) => id === Number(home))
  return (own ?? open.find(({ type }) => warehouseTypeLabel(type) === wanted))?.id
}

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

/** So much of an item comes into the stock with a report, or leaves it below 0. */
interface Flow {
  item: Row<Material>
  quantity: number
  /** Where it comes to, or is taken from first. */
  place?: number
  /** The only place that it is taken from. */
  only?: number | null
}

/**
 * Has a report have done to the stock what it should have. A correction moves only the difference, or goods that were
 * sold or carried elsewhere since would come in twice. Nobody's wage waits for the stock: where less lies than has to
 * leave, what is there goes, and the next count tells the rest.
 */
function settleMade(ask: Ask, refId: number, flows: Flow[], isMeant = (_itemId: number) => true) {
  const shift = ({ item, quantity, place, only }: Flow, [comes, leaves]: [string, string], remark = '') => {
    const note = { ref_id: refId, remark }
    if (quantity < 0)
      takeFromStock(ask, item, -quantity, { ...note, change_type: leaves }, { only, first: place })
    else if (quantity && place)
      moveStock(ask, { warehouse_id: place, material_id: item.id, quantity, change_type: comes, ...note })
  }
  const moved = groupBy(
    movedBy(ask, refId).filter(({ material_id }) => isMeant(material_id)),
    ({ material_id }) => material_id,
  )
  const done = new Map(
    [...moved].map(([id, places]) => [id, inStock(sum(places, ({ quantity }) => quantity))]),
  )
  for (const flow of flows.filter(({ item }) => isMeant(item.id))) {
    const before = done.get(flow.item.id) ?? 0
    const isSameWay = before * flow.quantity > 0
    const kept = isSameWay ? Math.sign(before) * Math.min(Math.abs(before), Math.abs(flow.quantity)) : 0
    done.set(flow.item.id, inStock(before - kept))
    shift({ ...flow, quantity: inStock(flow.quantity - kept) }, ['product_in', 'production_consume'])
  }
  for (const [id, quantity] of done) {
    if (!quantity) continue
    /** Where most of it went, or was taken from. */
    const [most] = moved.get(id)!.sort((a, b) => (b.quantity - a.quantity) * Math.sign(quantity))
    const flow = { item: itemOf(ask, id), quantity: -quantity, place: most!.warehouse_id }
    // What comes back was never used, and costs nothing.
    shift(flow, ['production_consume', 'adjustment_out'], '报工更正')
  }
}

interface Goods {
  product: Row<Product>
  units: Decimal
  isGood: boolean
}

/**
 * What a report made, or nothing any more: the materials of its recipes leave the stock, good output and by-products come
 * in. Where it was only judged, the goods alone move: what was used was used, whatever the recipe says by now.
 */
export function moveMade(ask: Ask, goods: Goods[], refId: number, isJudged = false) {
  const flows = goods.flatMap(({ product, units, isGood }): Flow[] => {
    /** What can't be told in the unit of the stock leaves it alone: the product's page names such lines. */
    const made = (item: Row<Material>, { quantity, unit }: { quantity: number; unit: string }) =>
      inItsUnit(item, units.times(quantity), unit) ?? 0
    const home = homeOf(ask, product)
    return [
      ...ownRows(ask, 'bom_item', { product_id: product.id }).flatMap((line) => {
        const item = findItem(ask, line.material_id)
        return item ? { item, quantity: -made(item, line), place: home, only: line.warehouse_id } : []
      }),
      ...byproductsOf(ask, product.id).map((line) => {
        const item = itemOf(ask, line.product_id)
        return { item, quantity: made(item, line), place: line.warehouse_id }
      }),
      ...(isGood ? [{ item: product, quantity: inStock(units), place: home }] : []),
    ]
  })
  const made = new Set(goods.map(({ product }) => product.id))
  settleMade(ask, refId, flows, (itemId) => !isJudged || made.has(itemId))
}

export function answerRecipes(api: Api) {
  api.post('/factory/product-wizard/recipe-check', (ask) => {
    ask.demand('product.manage')
    return recipeBalance(
      listOf(ask.body.inputs) as unknown as Part[],
      listOf(ask.body.outputs) as unknown as Part[],
    )
  })
}
