/*
 * Serves stock levels, stock movements and adjustments made by hand. The stock list, the low-stock
 * list and the keyword search start from the same rows, which are joined with item and warehouse
 * names and reduced to the warehouses the user may see. Movements are read page by page from the
 * log instead, with their own warehouse restriction. An adjustment is parsed first, then checked
 * against the warehouse, the quantity the user last saw and whole pieces, and only then passed to
 * the function that moves stock.
 */
import type { InventoryRow, LowStockRow, StockHit } from '../../../../src/core/model/stock/stock'
import type { Api, ApiRequest } from '../../../api'
import { definedOnly, oneOf } from '../../../conditions'
import type { Fields, Row, AllFields } from '../../../database'
import { mentions, number, sum, text } from '../../../fields'
import { conflict, refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { notAvailable } from '../../notAvailable'
import { roundStock, needWholePieces } from '../base/measures'
import { byId, groupBy, ownRow, ownPage, ownRows, positive } from '../base/shared'
import {
  type Adjustment,
  heldAt,
  isOpen,
  itemOf,
  moveStock,
  recentEntries,
  type Stock,
  warehousesWithin,
  withoutCosts,
  permittedWarehouse,
} from './stock'

/**
 * Returns a function that adds names and units to a stock row, or returns undefined if the user may not see
 * its warehouse.
 */
export function stockView(request: ApiRequest) {
  // A missing set means that the user isn't restricted. These lookups are built once per call, so
  // reuse the returned function for many rows instead of calling `stockView` for each.
  const allowedWarehouses = warehousesWithin(request)
  const materials = byId(ownRows(request, 'material'))
  const products = byId(ownRows(request, 'product'))
  const warehouses = byId(ownRows(request, 'warehouse'))
  // `entries` is taken out of the row, so callers get the keys of recent entries but not the
  // entries themselves.
  return ({ entries, ...row }: Row<Stock>) => {
    if (allowedWarehouses && !allowedWarehouses.has(row.warehouse_id)) return undefined
    const keys = recentEntries(entries).map(({ key }) => key)
    const material = materials.get(row.material_id)
    // `material_id` may refer to a material or a product; materials are tried first. An id found
    // in neither is reported as a material named 物料#id, so the row stays visible.
    const item = material ?? products.get(row.material_id)
    return {
      ...row,
      idempotency_keys: keys.length ? keys : undefined,
      item_id: row.material_id,
      item_type: material || !item ? 'material' : 'product',
      item_name: item?.name ?? `物料#${row.material_id}`,
      material_name: item?.name ?? `物料#${row.material_id}`,
      item_spec: item?.spec ?? item?.specification ?? null,
      item_unit: item?.unit ?? null,
      warehouse_name: warehouses.get(row.warehouse_id)?.name ?? '',
      safety_stock: material?.safety_stock ?? 0,
    } satisfies AllFields<InventoryRow & { safety_stock: number }>
  }
}
/** The visible stock rows, without empty ones of closed warehouses. */
export function stockRows(request: ApiRequest) {
  const show = stockView(request)
  // Empty rows of active warehouses stay in, so that a material that ran out can still be reported
  // as low stock.
  const open = byId(ownRows(request, 'warehouse', { status: 'active' }))
  return ownRows(request, 'inventory')
    .filter(({ warehouse_id, quantity }) => quantity || open.has(warehouse_id))
    .flatMap((row) => show(row) ?? [])
}

/** Whether the last movement took the item to another warehouse, so that no safety stock is needed here. */
function isMovedAway({ db, factoryId: factory_id }: ApiRequest, { material_id, warehouse_id }: InventoryRow) {
  // Only the newest log entry counts. Without any movement `last` is undefined, so the row isn't
  // treated as moved away and remains in the low-stock list.
  const moves = { factory_id, material_id, warehouse_id }
  const [last] = db.page('inventory_log', moves, { newest: 'created_at', size: 1 }).list
  return last?.change_type === 'transfer_out'
}

/**
 * Active materials of which a single warehouse has less than their safety stock. Leaves out those whose whole
 * stock was transferred to another warehouse.
 */
export function lowStock(request: ApiRequest) {
  // Only material ids are in this map, so products drop out here. Each warehouse is compared on
  // its own: with a safety stock of 100 and 60 pieces in each of two warehouses, both are listed,
  // each with a shortage of 40. The log is queried only for rows with a quantity of 0.
  const used = byId(ownRows(request, 'material', { status: 'active' }))
  return stockRows(request)
    .filter(({ material_id }) => used.has(material_id))
    .filter(({ quantity, safety_stock }) => safety_stock > 0 && quantity < safety_stock)
    .filter((row) => row.quantity || !isMovedAway(request, row))
    .map((row): AllFields<LowStockRow & { id: number }> => ({
      id: row.id,
      material_id: row.material_id,
      material_name: row.item_name,
      unit: row.item_unit ?? undefined,
      warehouse_id: row.warehouse_id,
      warehouse_name: row.warehouse_name,
      quantity: row.quantity,
      threshold: row.safety_stock,
      shortage: roundStock(row.safety_stock - row.quantity),
    }))
}

/**
 * A missing warehouse and 'all' both match everything. The query value is text, so it is converted
 * before it is compared with the id.
 */
const inWarehouse = ({ query }: ApiRequest, id: number) =>
  !query.warehouse_id || query.warehouse_id === 'all' || Number(query.warehouse_id) === id

function listMoves(request: ApiRequest) {
  const allowedWarehouses = warehousesWithin(request)
  const { type = 'all', item_id, warehouse_id } = request.query
  // 'all' becomes NaN here and then undefined, which means no particular warehouse.
  const warehouse = Number(warehouse_id) || undefined
  // Asking for a warehouse outside the user's range gives an empty list, not an error.
  if (allowedWarehouses && warehouse && !allowedWarehouses.has(warehouse)) return { list: [], total: 0 }
  // A restricted user who names no warehouse is still limited to the allowed ones. The types
  // 'all', 'material' and 'product' aren't kinds of movement, so they don't filter the log.
  const where = {
    warehouse_id: warehouse ?? (allowedWarehouses && oneOf(allowedWarehouses)),
    material_id: Number(item_id) || undefined,
    change_type: ['all', 'material', 'product'].includes(type) ? undefined : type,
  }
  const { list, total } = ownPage(request, 'inventory_log', definedOnly(where), {
    newest: 'created_at',
    defaultSize: 20,
  })
  return { list: list.map(withoutCosts), total }
}

/** Finds items by keyword, with their total stock and its warehouses. Items out of stock come last. */
function findStock(request: ApiRequest) {
  // An item qualifies if it has a visible stock row, even when it is inactive. Without one it must
  // be active and not a group, since a group only gathers other materials.
  const held = groupBy(stockRows(request), (row) => row.material_id)
  const itemsOf = (kind: 'material' | 'product') =>
    ownRows(request, kind)
      .filter(
        (item) => held.has(item.id) || (item.status === 'active' && !('is_group' in item && item.is_group)),
      )
      .map(({ id, name, unit, spec, specification }) => ({
        material_id: id,
        name,
        kind,
        unit,
        spec: spec ?? specification ?? null,
      }))
  const list = [...itemsOf('material'), ...itemsOf('product')]
    .filter(({ name, spec }) => mentions(request.query.keyword, name, spec))
    .map((item): AllFields<StockHit> => {
      // Rows without a positive quantity add nothing to the total and aren't named as places to
      // find the item.
      const rows = (held.get(item.material_id) ?? []).filter(({ quantity }) => quantity > 0)
      return {
        ...item,
        total: roundStock(sum(rows, ({ quantity }) => quantity)),
        stocks: rows.map(({ warehouse_id, warehouse_name, quantity }) => ({
          warehouse_id,
          warehouse_name,
          quantity,
        })),
      }
    })
    .sort((one, other) => Number(other.total > 0) - Number(one.total > 0))
  return { list, total: list.length }
}

function listStock(request: ApiRequest) {
  const { type = 'all', keyword } = request.query
  // The filters use names and types that `stockView` adds, so they run in memory, and paging has
  // to come after them.
  const rows = stockRows(request)
    .filter(({ warehouse_id }) => inWarehouse(request, warehouse_id))
    .filter(({ item_type }) => type === 'all' || item_type === type)
    .filter(({ item_name, item_spec }) => mentions(keyword, item_name, item_spec))
  return paged(rows, request.query)
}

function requestedAdjustment(request: ApiRequest): AllFields<Adjustment> {
  const { body } = request
  const warehouse_id = permittedWarehouse(request)
  // Rounding comes before the check for zero, so a quantity that rounds to 0 is refused too. The
  // sign is kept: 10 adds stock and -4 removes it, recorded as `adjustment_in` and
  // `adjustment_out` unless the request names another type.
  const quantity = roundStock(number(body.quantity))
  positive(Math.abs(quantity), '请填写数量')
  return {
    warehouse_id,
    material_id: Number(body.material_id),
    quantity,
    change_type: text(body.change_type) || (quantity > 0 ? 'adjustment_in' : 'adjustment_out'),
    remark: text(body.remark),
  }
}

function adjustStock(request: ApiRequest) {
  const { body } = request
  const adjustment = requestedAdjustment(request)
  const { warehouse_id, material_id, quantity } = adjustment
  const warehouse = ownRow(request, 'warehouse', warehouse_id, '仓库不存在')
  // Only additions are refused in a closed warehouse. Stock can still be taken out of it.
  if (quantity > 0 && !isOpen(warehouse)) refuse(`${warehouse.name}已停用，不能入库`)
  const held = heldAt(request, warehouse_id, material_id)
  // The snapshot is optional. If the user saw 12 but 10 are in stock, the request ends in a
  // conflict that reports 10, and nothing is moved.
  const expected = (body.expected_snapshot as Fields | undefined)?.quantity
  // A delayed adjustment has already happened in the warehouse, so it applies to any stock.
  if (expected !== undefined && number(expected) !== held && !request.wasQueued)
    conflict({ quantity: held }, { quantity: expected }, '库存已变化')
  needWholePieces(itemOf(request, material_id), quantity, held)
  return moveStock(request, { ...adjustment, byHand: true })
}

/** Endpoints for stock and its movements. */
export function addInventoryRoutes(api: Api) {
  api.get('/factory/inventory/logs', listMoves)
  api.get('/factory/inventory/low-stock', (request) => {
    // The shortage is worked out per warehouse, so filtering afterwards doesn't change the figures
    // of the remaining rows.
    const list = lowStock(request).filter(({ warehouse_id }) => inWarehouse(request, warehouse_id))
    return { list, total: list.length }
  })
  api.get('/factory/inventory/search', findStock)
  api.get('/factory/inventory', listStock)
  api.post('/factory/inventory/adjust', adjustStock)
  api.post('/factory/batch-inventory/consume', notAvailable('批次库存'))
}
