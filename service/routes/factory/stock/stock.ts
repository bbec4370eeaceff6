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
import type { Ask } from '../../../api'
import { definedOnly } from '../../../conditions'
import type { StoredForm, Row } from '../../../database'
import { plain, sum, without } from '../../../fields'
import type { Right } from '../../../permissions'
import { refuse } from '../../../refusal'
import { sendMessage } from '../../messages'
import { converted, inStock, rounded } from '../base/measures'
import { audit, type Books, groupBy, isBoss, own, ownRows } from '../base/shared'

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

/** What lies in stock; products are read as such as well. */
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
  /** What this one is a size of. */
  parent_id?: number | null
}
export type Stock = {
  warehouse_id: number
  material_id: number
  quantity: number
  /** Yuan for one of its unit, on average; 0 as long as nobody knows. */
  unit_cost: number
  /** What was last entered here by hand, by the keys of those writes. */
  entries?: Entry[]
}
interface Entry {
  key: string
  at: number
}
/** What somebody carries in or out by hand; below 0 it goes out. */
export type Adjustment = Omit<InventoryAdjustRequest, 'expected_snapshot'>
/** Goods that were made or came in together. */
type Batch = {
  batch_no?: string
  production_date?: string | null
  expiry_date?: string | null
}
/** One change of a balance, and why. */
export type StockLine = Batch &
  StoredForm<Adjustment> & {
    quantity_after: number
    quantity_change: number
    /** Yuan for one of what moved, and for one of what lay there until then: a past day keeps its worth by them. */
    unit_cost: number
    cost_before: number
    ref_id: number | null
    item_id: number
    item_name: string
    item_unit: string
    warehouse_name: string
    operator_name: string
  }
/** A movement for lists: what finished goods cost is what their maker is paid. */
export const withoutCosts = (line: Row<StockLine>) => without(line, 'unit_cost', 'cost_before')

export type Warehouse = {
  name: string
  type: string
  status: string
  address: string
}

/** Materials and products share one sequence of ids, so a stock row needs to name only one. */
export const findItem = (ask: Books, id: unknown) =>
  ownRows(ask, 'material', { id: Number(id) })[0] ?? ownRows(ask, 'product', { id: Number(id) })[0]
export const itemOf = (ask: Ask, id: unknown) => findItem(ask, id) ?? refuse('物料不存在或已停用', 404)

export const isOpen = ({ status }: Warehouse) => status === 'active'

interface StockMove extends Adjustment, Batch {
  ref_id?: number
  unit_cost?: number
  /** Somebody types in this very movement, and may wait for the answer. */
  byHand?: boolean
}

/** So many entries of a place are told, and for so long: whoever waits for an answer learns that it was booked. */
const ENTRIES = { most: 5, ms: 3 * 86_400_000 }
export const recentEntries = (entries: Entry[] = []) =>
  entries.filter(({ at }) => at > Date.now() - ENTRIES.ms)

const GENERAL = '综合'
const KINDS = new Set(WAREHOUSE_TYPES.map(({ label }) => label))
/** A warehouse with a type of somebody's own is for nothing special. */
function kindOf({ type }: Warehouse) {
  const label = warehouseTypeLabel(type)
  return KINDS.has(label) ? label : GENERAL
}

/** Where things of that kind ("成品") are kept: in a warehouse for them, or else in one for everything. */
function warehouseOf(ask: Ask, kind: string) {
  const open = ownRows(ask, 'warehouse', { status: 'active' })
  return [kind, GENERAL].flatMap((each) => open.find((warehouse) => kindOf(warehouse) === each) ?? [])[0]
}

/** The same for what comes in. Where there is none, one is opened and the boss told: it would lie nowhere otherwise. */
export function warehouseFor(ask: Ask, kind: string): Row<Warehouse> {
  const kept = warehouseOf(ask, kind)
  if (kept) return kept
  const { db, factoryId: factory_id } = ask
  const name = `${kind}仓`
  const type = WAREHOUSE_TYPES.find(({ label }) => label === kind)?.value ?? kind
  audit(ask, '仓库', `自动建立${name}`)
  const bosses = db.find('account', { factory_id, factory_role: 'boss' })
  const content = `有${kind}要入库，还没有放它的仓库，系统已自动建立「${name}」。可以在多仓库管理里改名或调拨。`
  sendMessage(db, bosses, { type: 'system', title: `已自动建立${name}`, content })
  return db.insert('warehouse', { factory_id, name, type, address: '', status: 'active' })
}

/** What one unit of an item costs where it lies, or did last; what was never bought, by its reference price. */
export function costOf(ask: Ask, item: Row<Material>) {
  const priced = ownRows(ask, 'inventory', { material_id: item.id }).filter(({ unit_cost }) => unit_cost)
  const held = sum(priced, ({ quantity }) => quantity)
  if (held) return sum(priced, ({ quantity, unit_cost }) => quantity * unit_cost) / held
  return priced.at(-1)?.unit_cost ?? (Number(item.reference_price) || 0)
}

/** What one costs on average when more comes in. What nobody knew the cost of takes that of what comes. */
export function averaged(
  { quantity, unit_cost }: Pick<Stock, 'quantity' | 'unit_cost'>,
  more: number,
  cost: number,
) {
  const priced = unit_cost ? quantity : 0
  // Screws cost less than a fen each, and lie there by the hundred thousand.
  return cost ? rounded((priced * unit_cost + more * cost) / (priced + more), 12) : unit_cost
}

export const heldAt = (ask: Ask, warehouse_id: number, material_id: number) =>
  ownRows(ask, 'inventory', { warehouse_id, material_id })[0]?.quantity ?? 0

/** Too little lies in a warehouse. The rest may lie in others, as far as the asker may look into them. */
function refuseMissing(ask: Ask, { id, name }: Row<Warehouse>, item: Row<Material>, held: number): never {
  const reach = ask.may('warehouse.read') ? warehousesInReach(ask) : undefined
  const others = ownRows(ask, 'inventory', { material_id: item.id })
    .filter(({ warehouse_id, quantity }) => warehouse_id !== id && quantity > 0)
    .filter(({ warehouse_id }) => reach?.has(warehouse_id) !== false)
    .map(({ warehouse_id, quantity }) => {
      const place = own(ask, 'warehouse', warehouse_id)
      return `${place.name}还有 ${quantity}${item.unit}`
    })
  const there = `${name}的${item.name}库存不足，现存 ${held}${item.unit}`
  return refuse([there, ...others].join('；'))
}

/** The one way in which stock changes: the balance and the line that tells why, never below nothing. */
export function moveStock(ask: Ask, move: StockMove) {
  const { db, factoryId, user } = ask
  const { material_id, batch_no, production_date, expiry_date } = move
  const quantity = inStock(move.quantity)
  const item = itemOf(ask, material_id)
  if (item.is_group) refuse('物料组不能入库，请选择规格')
  const named = own(ask, 'warehouse', move.warehouse_id, '仓库不存在')
  // What comes back to a warehouse that was closed since goes to another of its kind.
  const warehouse = quantity > 0 && !isOpen(named) ? warehouseFor(ask, kindOf(named)) : named
  const warehouse_id = warehouse.id
  const row =
    ownRows(ask, 'inventory', { warehouse_id, material_id })[0] ??
    db.insert('inventory', {
      factory_id: factoryId,
      warehouse_id,
      material_id,
      quantity: 0,
      unit_cost: 0,
    })
  const after = inStock(new Decimal(row.quantity).plus(quantity))
  if (after < 0) refuseMissing(ask, warehouse, item, row.quantity)
  // What comes without a price of its own is worth what is known: what lies there, or did last, or the reference price.
  const cost = (quantity > 0 && move.unit_cost) || row.unit_cost || costOf(ask, item)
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
    ...(move.byHand ? [{ key: ask.writeKey, at: Date.now() }] : []),
  ]
  return db.change('inventory', row.id, {
    quantity: after,
    unit_cost: quantity > 0 ? averaged(row, quantity, cost) : row.unit_cost,
    entries: entries.slice(-ENTRIES.most),
  })
}

/** What a document has brought to each place so far, below 0 what it took, in the units of today. */
export function movedBy(ask: Ask, refId: number, isMeant = (_line: StockLine) => true) {
  const places = groupBy(
    ownRows(ask, 'inventory_log', { ref_id: refId }).filter(isMeant),
    ({ warehouse_id, material_id }) => `${warehouse_id} ${material_id}`,
  )
  return [...places.values()].flatMap((lines) => {
    const { warehouse_id, material_id } = lines[0]!
    const item = findItem(ask, material_id)
    if (!item) return []
    const moved = sum(lines, (line) => converted(line.quantity, plain(line.item_unit), item.unit).toNumber())
    return { warehouse_id, material_id, quantity: inStock(moved) }
  })
}

/** The warehouses in which the asker has a right; undefined: in all of them. */
export function warehousesInReach(ask: Ask, right: Right = 'warehouse.read') {
  if (!ask.may(right)) return new Set<number>()
  const named = ask.user.permissions.flatMap((grant) =>
    typeof grant === 'object' && grant.key === right && grant.scope_type === 'warehouse'
      ? [Number(grant.scope_id)]
      : [],
  )
  return isBoss(ask) || !named.length ? undefined : new Set(named)
}

/** A warehouse whose stock the asker may both see and change. */
export function workableWarehouse(
  ask: Ask,
  id = Number(ask.body.warehouse_id),
  change: Right = 'warehouse.adjust',
) {
  for (const right of ['warehouse.read', change] as const)
    if (warehousesInReach(ask, right)?.has(id) === false) refuse('没有权限操作这个仓库', 403)
  return id
}
