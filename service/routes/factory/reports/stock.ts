import type { ApiRequest } from '../../../api'
import { addDays, today } from '../../../clock'
import { between, oneOf, since } from '../../../conditions'
import type { Row } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { roundStock } from '../base/measures'
import { unitLabel } from '../pay/prices'
import { type Books, byId, groupBy, ownRows, timesPrice, yuanOf } from '../base/shared'
import type { StockLine } from '../stock/stock'
import { type Period, percentOf } from './reporting'

const DAYS_SHOWN = 30

const keyOf = ({ warehouse_id, material_id }: { warehouse_id: number; material_id: number }) =>
  `${warehouse_id} ${material_id}`
const valueFen = (quantity: number, price: number) => fenOf(timesPrice(quantity, price))

/** Names and units of all items. Different names of a unit get the same label. */
function itemsOf(books: Books) {
  const named = (type: string) => (row: { id: number; name: string; unit: string }) =>
    [row.id, { name: row.name, unit: unitLabel(row.unit), type }] as const
  return new Map([
    ...ownRows(books, 'product').map(named('product')),
    ...ownRows(books, 'material').map(named('material')),
  ])
}

/**
 * Quantity and value of each item at the end of a day, calculated back from the current stock and later
 * movements. Items that were out of stock are included.
 */
export function stockOn(books: Books, day: string) {
  const items = itemsOf(books)
  const later = groupBy(
    day < today() ? ownRows(books, 'inventory_log', { created_at: since(addDays(day, 1)) }) : [],
    keyOf,
  )
  const held = ownRows(books, 'inventory').map((row) => {
    const moves = later.get(keyOf(row)) ?? []
    const quantity = roundStock(row.quantity - sum(moves, (move) => move.quantity))
    const unit_cost = moves[0]?.cost_before ?? row.unit_cost
    return { ...row, quantity, unit_cost, fen: valueFen(quantity, unit_cost) }
  })
  return [...groupBy(held, ({ material_id }) => material_id)].map(([id, rows]) => {
    const qty = roundStock(sum(rows, ({ quantity }) => quantity))
    const fen = sum(rows, (row) => row.fen)
    const { name = `物料#${id}`, unit = '', type = 'material' } = items.get(id) ?? {}
    const [cost = 0, ...others] = new Set(rows.map(({ unit_cost }) => unit_cost))
    /** The average if warehouses have different prices. */
    const price = others.length && qty ? Math.round(fen / qty) / 100 : cost
    return { id, name, type, unit, qty, price, fen }
  })
}

const valueOf = (stock: ReturnType<typeof stockOn>) => sum(stock, ({ fen }) => fen)

/** Returns a handler for the current stock of products or materials, highest value first. */
export const stockOfType = (type: 'product' | 'material') => (request: ApiRequest) => {
  const stock = stockOn(request, today()).filter((item) => item.type === type && item.qty)
  return {
    list: stock
      .sort((one, other) => other.fen - one.fen)
      .map(({ fen, ...item }) => ({ ...item, value: yuanOf(fen) })),
    totalValue: yuanOf(valueOf(stock)),
  }
}

/** Movements that use up materials, by recipe or by hand. */
const TAKEN = ['production_consume', 'material_out', 'adjustment_out']

/**
 * Stock movements that used up materials, by production or by manual withdrawal, with their cost at that time
 * in `fen`. Excludes withdrawals that belong to a document, such as a cancelled purchase.
 */
export function materialsUsed(books: Books, { start, end }: Period) {
  const materials = byId(ownRows(books, 'material'))
  return ownRows(books, 'inventory_log', {
    change_type: oneOf(TAKEN),
    created_at: between(start, `${end} 99`),
  })
    .filter(({ change_type, ref_id }) => change_type === 'production_consume' || !ref_id)
    .filter(({ material_id }) => materials.has(material_id))
    .map((row) => ({
      ...row,
      name: materials.get(row.material_id)!.name,
      fen: valueFen(-row.quantity, row.unit_cost),
    }))
}

/** How often the stock was used up in the last 30 days. Once in two months counts as healthy. */
export function turnover(request: ApiRequest) {
  const start = addDays(today(), -DAYS_SHOWN)
  const average = (valueOf(stockOn(request, start)) + valueOf(stockOn(request, today()))) / 2
  const used = sum(materialsUsed(request, { start: addDays(start, 1), end: today() }), ({ fen }) => fen)
  const times = percentOf(used, average) / 100
  return {
    turnover: Math.round(times * 100) / 100,
    healthy: times >= 0.5,
    avgInventory: yuanOf(Math.round(average)),
  }
}

const showMove = (row: Row<StockLine>) => ({
  id: row.id,
  item_name: row.item_name,
  change_type: row.change_type,
  quantity_change: row.quantity,
  unit: unitLabel(row.item_unit ?? ''),
  warehouse_name: row.warehouse_name,
  created_at: row.created_at,
})

/** The stock movements of the last 30 days, newest first. */
export const timeline = (request: ApiRequest) => ({
  list: ownRows(request, 'inventory_log', { created_at: since(addDays(today(), 1 - DAYS_SHOWN)) })
    .map(showMove)
    .sort((one, other) => other.created_at.localeCompare(one.created_at)),
})
