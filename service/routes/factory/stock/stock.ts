import type {
  InventoryAdjustRequest,
  InventoryLog,
  Material as StockMaterial,
  MaterialFields,
  NewWarehouse,
  WarehouseFields,
} from '../../../../src/core/model/stock/stock'
import Decimal from 'decimal.js'
import { WAREHOUSE_TYPES, warehouseTypeLabel } from '../../../../src/core/format/warehouseType'
import type { ApiRequest } from '../../../api'
import { definedOnly } from '../../../conditions'
import type { StoredForm, Row } from '../../../database'
import { plainText, sum, without } from '../../../fields'
import type { Right } from '../../../permissions'
import { refuse } from '../../../refusal'
import { sendMessage } from '../../messages'
import { converted, roundStock, rounded } from '../base/measures'
import { audit, type Books, groupBy, isBoss, ownRow, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    material: Material & StoredForm<MaterialFields & Omit<StockMaterial, 'id'>>
    inventory: Stock
    warehouse: StoredForm<WarehouseFields & NewWarehouse, Warehouse>
    inventory_log: StoredForm<
      Adjustment & Omit<InventoryLog, 'id' | 'created_at' | 'created_at_text'>,
      StockLine
    >
  }
}

/** The fields of a material. Functions for stock use this type for products too. */
export type Material = {
  name: string
  spec?: string
  specification?: string
  unit: string
  category?: string
  status: string
  is_group?: number
  safety_stock?: number
  code?: string | null
  model?: string | null
  material_grade?: string | null
  weight_per_unit?: number | null
  min_stock?: number
  reference_price?: number | null
  reference_price_cents?: number | null
  /** The material group to which this size belongs. */
  parent_id?: number | null
}
export type Stock = {
  warehouse_id: number
  material_id: number
  quantity: number
  /** Average cost per unit in yuan; 0 if unknown. */
  unit_cost: number
  /** The latest manual entries, by their idempotency keys. */
  entries?: Entry[]
}
interface Entry {
  key: string
  at: number
}
/** A manual change of stock. Negative quantities leave the warehouse. */
export type Adjustment = Omit<InventoryAdjustRequest, 'expected_snapshot'>
/** Goods that were produced or delivered together. */
type Batch = {
  batch_no?: string
  production_date?: string | null
  expiry_date?: string | null
}
/** One stock movement and its reason. */
export type StockLine = Batch &
  StoredForm<Adjustment> & {
    quantity_after: number
    quantity_change: number
    /**
     * Cost per unit of the moved goods, and of the stock before. The value of stock on past days is
     * calculated from them.
     */
    unit_cost: number
    cost_before: number
    ref_id: number | null
    item_id: number
    item_name: string
    item_unit: string
    warehouse_name: string
    operator_name: string
  }
/** A movement without costs, because the cost of finished goods reveals wages. */
export const withoutCosts = (line: Row<StockLine>) => without(line, 'unit_cost', 'cost_before')

export type Warehouse = {
  name: string
  type: string
  status: string
  address: string
}

/**
 * The material or product with this id; undefined if there is none. Both share one sequence of ids, so a
 * stock row needs to name only one.
 */
export const findItem = (request: Books, id: unknown) =>
  ownRows(request, 'material', { id: Number(id) })[0] ?? ownRows(request, 'product', { id: Number(id) })[0]
/** Like `findItem`, but refuses the request if there is no such item. */
export const itemOf = (request: ApiRequest, id: unknown) =>
  findItem(request, id) ?? refuse('物料不存在或已停用', 404)

/** Whether the warehouse is in use. */
export const isOpen = ({ status }: Warehouse) => status === 'active'

interface StockMove extends Adjustment, Batch {
  ref_id?: number
  unit_cost?: number
  /** Set for manual entries, whose sender may still be waiting for a response. */
  byHand?: boolean
}

/**
 * Number and age of the manual entries that stock rows contain. They tell a client whose response was lost
 * that the entry was stored.
 */
const ENTRIES = { most: 5, ms: 3 * 86_400_000 }
/** The manual entries that are recent enough to be sent to clients. */
export const recentEntries = (entries: Entry[] = []) =>
  entries.filter(({ at }) => at > Date.now() - ENTRIES.ms)

const GENERAL = '综合'
const KINDS = new Set(WAREHOUSE_TYPES.map(({ label }) => label))
/** The kind of goods for which a warehouse is intended. Custom types count as general. */
function kindOf({ type }: Warehouse) {
  const label = warehouseTypeLabel(type)
  return KINDS.has(label) ? label : GENERAL
}

/** An open warehouse for this kind of goods ("成品"), or else a general one. */
function warehouseOf(request: ApiRequest, kind: string) {
  const open = ownRows(request, 'warehouse', { status: 'active' })
  return [kind, GENERAL].flatMap((each) => open.find((warehouse) => kindOf(warehouse) === each) ?? [])[0]
}

/**
 * Returns an open warehouse for this kind of goods ("成品"), or else a general one. If there is none, creates
 * it and notifies the bosses, so that goods can always be stored.
 */
export function warehouseFor(request: ApiRequest, kind: string): Row<Warehouse> {
  const existing = warehouseOf(request, kind)
  if (existing) return existing
  const { db, factoryId: factory_id } = request
  const name = `${kind}仓`
  const type = WAREHOUSE_TYPES.find(({ label }) => label === kind)?.value ?? kind
  audit(request, '仓库', `自动建立${name}`)
  const bosses = db.find('account', { factory_id, factory_role: 'boss' })
  const content = `有${kind}要入库，还没有放它的仓库，系统已自动建立「${name}」。可以在多仓库管理里改名或调拨。`
  sendMessage(db, bosses, { type: 'system', title: `已自动建立${name}`, content })
  return db.insert('warehouse', { factory_id, name, type, address: '', status: 'active' })
}

/**
 * Cost per unit of an item: the average of its stock, its last known cost, or its reference price; 0 if none
 * is known.
 */
export function costOf(request: ApiRequest, item: Row<Material>) {
  const priced = ownRows(request, 'inventory', { material_id: item.id }).filter(({ unit_cost }) => unit_cost)
  const held = sum(priced, ({ quantity }) => quantity)
  if (held) return sum(priced, ({ quantity, unit_cost }) => quantity * unit_cost) / held
  return priced.at(-1)?.unit_cost ?? (Number(item.reference_price) || 0)
}

/**
 * The new average cost after a delivery. Stock without a known cost takes that of the delivery; a delivery
 * without a cost changes nothing.
 */
export function averageCost(
  { quantity, unit_cost }: Pick<Stock, 'quantity' | 'unit_cost'>,
  more: number,
  cost: number,
) {
  const priced = unit_cost ? quantity : 0
  // Screws cost less than one fen each, but are stocked by the hundred thousand.
  return cost ? rounded((priced * unit_cost + more * cost) / (priced + more), 12) : unit_cost
}

/** The quantity of an item in a warehouse; 0 if it was never there. */
export const heldAt = (request: ApiRequest, warehouse_id: number, material_id: number) =>
  ownRows(request, 'inventory', { warehouse_id, material_id })[0]?.quantity ?? 0

/** Refuses with the stock of this warehouse and of others that the user may see. */
function refuseMissing(
  request: ApiRequest,
  { id, name }: Row<Warehouse>,
  item: Row<Material>,
  held: number,
): never {
  const allowedWarehouses = request.may('warehouse.read') ? warehousesWithin(request) : undefined
  const others = ownRows(request, 'inventory', { material_id: item.id })
    .filter(({ warehouse_id, quantity }) => warehouse_id !== id && quantity > 0)
    .filter(({ warehouse_id }) => allowedWarehouses?.has(warehouse_id) !== false)
    .map(({ warehouse_id, quantity }) => {
      const place = ownRow(request, 'warehouse', warehouse_id)
      return `${place.name}还有 ${quantity}${item.unit}`
    })
  const shortage = `${name}的${item.name}库存不足，现存 ${held}${item.unit}`
  return refuse([shortage, ...others].join('；'))
}

/**
 * Moves stock: updates the quantity, logs the movement and returns the changed stock row. All stock changes
 * use this function. Refuses to go below zero. Goods for a closed warehouse go to another one of its kind,
 * which is created if necessary.
 */
export function moveStock(request: ApiRequest, move: StockMove) {
  const { db, factoryId, user } = request
  const { material_id, batch_no, production_date, expiry_date } = move
  const quantity = roundStock(move.quantity)
  const item = itemOf(request, material_id)
  if (item.is_group) refuse('物料组不能入库，请选择规格')
  const named = ownRow(request, 'warehouse', move.warehouse_id, '仓库不存在')
  // Goods that return to a closed warehouse go to another one of its kind.
  const warehouse = quantity > 0 && !isOpen(named) ? warehouseFor(request, kindOf(named)) : named
  const warehouse_id = warehouse.id
  const row =
    ownRows(request, 'inventory', { warehouse_id, material_id })[0] ??
    db.insert('inventory', {
      factory_id: factoryId,
      warehouse_id,
      material_id,
      quantity: 0,
      unit_cost: 0,
    })
  const after = roundStock(new Decimal(row.quantity).plus(quantity))
  if (after < 0) refuseMissing(request, warehouse, item, row.quantity)
  // Goods without a price take the cost of existing stock, the last known cost or the reference price.
  const cost = (quantity > 0 && move.unit_cost) || row.unit_cost || costOf(request, item)
  db.insert('inventory_log', {
    factory_id: factoryId,
    warehouse_id,
    warehouse_name: warehouse.name,
    material_id,
    item_id: material_id,
    item_name: item.name,
    item_unit: item.unit,
    change_type: move.change_type,
    quantity,
    quantity_change: quantity,
    quantity_after: after,
    unit_cost: cost,
    cost_before: row.unit_cost,
    remark: move.remark ?? '',
    ref_id: move.ref_id ?? null,
    operator_name: user.nickname,
    ...definedOnly({ batch_no, production_date, expiry_date }),
  })
  const entries = [
    ...recentEntries(row.entries),
    ...(move.byHand ? [{ key: request.writeKey, at: Date.now() }] : []),
  ]
  return db.change('inventory', row.id, {
    quantity: after,
    unit_cost: quantity > 0 ? averageCost(row, quantity, cost) : row.unit_cost,
    entries: entries.slice(-ENTRIES.most),
  })
}

/**
 * The total that a document has moved per warehouse and item, in current units. Negative if it took more than
 * it added.
 */
export function movedBy(request: ApiRequest, refId: number, isCounted = (_line: StockLine) => true) {
  const places = groupBy(
    ownRows(request, 'inventory_log', { ref_id: refId }).filter(isCounted),
    ({ warehouse_id, material_id }) => `${warehouse_id} ${material_id}`,
  )
  return [...places.values()].flatMap((lines) => {
    const { warehouse_id, material_id } = lines[0]!
    const item = findItem(request, material_id)
    if (!item) return []
    const moved = sum(lines, (line) =>
      converted(line.quantity, plainText(line.item_unit), item.unit).toNumber(),
    )
    return { warehouse_id, material_id, quantity: roundStock(moved) }
  })
}

/**
 * The ids of the warehouses to which the user's right is limited: undefined if it applies to all, an empty
 * set without the right.
 */
export function warehousesWithin(request: ApiRequest, right: Right = 'warehouse.read') {
  if (!request.may(right)) return new Set<number>()
  const named = request.user.permissions.flatMap((grant) =>
    typeof grant === 'object' && grant.key === right && grant.scope_type === 'warehouse'
      ? [Number(grant.scope_id)]
      : [],
  )
  return isBoss(request) || !named.length ? undefined : new Set(named)
}

/**
 * Returns the id, by default that of the requested warehouse, or refuses if the user may not see and change
 * its stock. Doesn't check that the warehouse exists.
 */
export function permittedWarehouse(
  request: ApiRequest,
  id = Number(request.body.warehouse_id),
  change: Right = 'warehouse.adjust',
) {
  for (const right of ['warehouse.read', change] as const)
    if (warehousesWithin(request, right)?.has(id) === false) refuse('没有权限操作这个仓库', 403)
  return id
}
