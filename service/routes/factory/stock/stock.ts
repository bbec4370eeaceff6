import Decimal from 'decimal.js'
import { WAREHOUSE_TYPES, warehouseTypeLabel } from '../../../../src/core/format/warehouseType'
import type { Api, Ask } from '../../../api'
import { given, oneOf } from '../../../conditions'
import type { Fields, Row } from '../../../database'
import { fenOf, flag, mentions, number, sum, text, textOrNone, wordAsked } from '../../../fields'
import type { Right } from '../../../permissions'
import { conflict, refuse } from '../../../refusal'
import { paged, resource } from '../../../resource'
import {
  audit,
  audited,
  byId,
  figure,
  groupBy,
  isBoss,
  own,
  ownPage,
  ownRows,
  positive,
  type Books,
} from '../base/shared'
import { converted, inStock, rounded, unitsIn } from '../base/measures'
import { later } from '../../later'
import { tell } from '../../messages'

declare module '../../../database' {
  interface Kinds {
    material: Material
    inventory: Stock
    warehouse: Warehouse
    inventory_log: StockLine
  }
}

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
/** Goods that were made or came in together. */
type Batch = {
  batch_no?: string
  production_date?: string | null
  expiry_date?: string | null
}
/** One change of a balance, and why. */
export type StockLine = Batch & {
  warehouse_id: number
  material_id: number
  /** Below 0 takes out. */
  quantity: number
  quantity_after: number
  change_type: string
  ref_id?: number | null
  item_name?: string | null
  item_unit?: string | null
  remark?: string | null
  warehouse_name?: string | null
  item_id?: number | null
  quantity_change?: number
  operator_name?: string | null
}
export type Warehouse = {
  name: string
  type: string
  status: string
  address?: string | null
}

/** Materials and products share one sequence of ids, so a stock row needs to name only one. */
export const findItem = (ask: Books, id: unknown) =>
  ownRows(ask, 'material', { id: Number(id) })[0] ?? ownRows(ask, 'product', { id: Number(id) })[0]
export const itemOf = (ask: Ask, id: unknown) => findItem(ask, id) ?? refuse('物料不存在或已停用', 404)

export const isOpen = ({ status }: Warehouse) => status === 'active'

/** What lies in stock was counted in its unit: under another name the same number would be something else. */
export function needSameUnit(ask: Ask, before: { id: number; name?: unknown; unit?: unknown }, unit: string) {
  const isSame = !before.unit || unitsIn(text(before.unit), unit)?.eq(1)
  if (!isSame && ownRows(ask, 'inventory', { material_id: before.id }).some(({ quantity }) => quantity > 0))
    refuse(`仓库里还有按「${text(before.unit)}」计的「${text(before.name)}」，请先盘清库存再改单位`)
}

interface StockMove extends Batch {
  warehouse_id: number
  material_id: number
  /** Below 0 takes out. */
  quantity: number
  change_type: string
  remark?: string
  ref_id?: number
  unit_cost?: number
  /** Somebody types in this very movement, and may wait for the answer. */
  byHand?: boolean
}

/** So many entries of a place are told, and for so long: whoever waits for an answer learns that it was booked. */
const ENTRIES = { most: 5, ms: 3 * 86_400_000 }
const recent = (entries: Entry[] = []) => entries.filter(({ at }) => at > Date.now() - ENTRIES.ms)

const GENERAL = '综合'
const KINDS = new Set(WAREHOUSE_TYPES.map(({ label }) => label))
/** A warehouse with a type of somebody's own is for nothing special. */
function kindOf({ type }: Warehouse) {
  const label = warehouseTypeLabel(type)
  return KINDS.has(label) ? label : GENERAL
}

/** Where things of that kind ("成品") are kept: in a warehouse for them, or else in one for everything. */
export function warehouseOf(ask: Ask, kind: string) {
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
  tell(db, bosses, { type: 'system', title: `已自动建立${name}`, content })
  return db.insert('warehouse', { factory_id, name, type, address: '', status: 'active' })
}

/** What one unit of an item costs where it lies, or did last; what was never bought, by its reference price. */
export function costOf(ask: Ask, item: Row<Material>) {
  const priced = ownRows(ask, 'inventory', { material_id: item.id }).filter(({ unit_cost }) => unit_cost)
  const held = sum(priced, ({ quantity }) => quantity)
  if (held) return sum(priced, ({ quantity, unit_cost }) => quantity * unit_cost) / held
  return priced.at(-1)?.unit_cost ?? (Number(item.reference_price) || 0)
}

/** The one way in which stock changes: the balance and the line that tells why, never below nothing. */
export function moveStock(ask: Ask, move: StockMove) {
  const { db, factoryId, user } = ask
  const { material_id, unit_cost, batch_no, production_date, expiry_date } = move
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
  if (after < 0) refuse(`${warehouse.name}的${item.name}库存不足，现存 ${row.quantity}${item.unit}`)
  // What nobody knew the cost of takes that of what comes in.
  const priced = row.unit_cost ? row.quantity : 0
  // Screws cost less than a fen each, and lie there by the hundred thousand.
  const cost =
    quantity > 0 && unit_cost
      ? rounded((priced * row.unit_cost + quantity * unit_cost) / (priced + quantity), 12)
      : row.unit_cost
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
    remark: move.remark ?? '',
    ref_id: move.ref_id ?? null,
    operator_name: user.nickname,
    ...given({ batch_no, production_date, expiry_date }),
  })
  const entries = [...recent(row.entries), ...(move.byHand ? [{ key: ask.writeKey, at: Date.now() }] : [])]
  return db.change('inventory', row.id, {
    quantity: after,
    unit_cost: cost,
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
    const moved = sum(lines, (line) => converted(line.quantity, text(line.item_unit), item.unit).toNumber())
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

/** Stock rows as people read them, of the warehouses that the asker may see. */
export function stockView(ask: Ask) {
  const reach = warehousesInReach(ask)
  const materials = byId(ownRows(ask, 'material'))
  const products = byId(ownRows(ask, 'product'))
  const warehouses = byId(ownRows(ask, 'warehouse'))
  return ({ entries, ...row }: Row<Stock>) => {
    if (reach && !reach.has(row.warehouse_id)) return undefined
    const keys = recent(entries).map(({ key }) => key)
    const material = materials.get(row.material_id)
    const item = material ?? products.get(row.material_id)
    return {
      ...row,
      ...(keys.length && { idempotency_keys: keys }),
      item_id: row.material_id,
      item_type: material || !item ? 'material' : 'product',
      item_name: item?.name ?? `物料#${row.material_id}`,
      material_name: item?.name ?? `物料#${row.material_id}`,
      item_spec: item?.spec ?? item?.specification ?? null,
      item_unit: item?.unit ?? null,
      warehouse_name: warehouses.get(row.warehouse_id)?.name ?? null,
      safety_stock: material?.safety_stock ?? 0,
    }
  }
}
/** Without the places in closed warehouses, which are empty for good. */
export function stockRows(ask: Ask) {
  const show = stockView(ask)
  const open = byId(ownRows(ask, 'warehouse', { status: 'active' }))
  return ownRows(ask, 'inventory')
    .filter(({ warehouse_id, quantity }) => quantity || open.has(warehouse_id))
    .flatMap((row) => show(row) ?? [])
}

/** Nobody buys what is out of use. */
export function lowStock(ask: Ask) {
  const used = byId(ownRows(ask, 'material', { status: 'active' }))
  return stockRows(ask)
    .filter(({ material_id }) => used.has(material_id))
    .filter(({ quantity, safety_stock }) => safety_stock > 0 && quantity < safety_stock)
    .map((row) => ({
      id: row.id,
      material_id: row.material_id,
      material_name: row.item_name,
      unit: row.item_unit ?? undefined,
      warehouse_id: row.warehouse_id,
      warehouse_name: row.warehouse_name ?? undefined,
      quantity: row.quantity,
      threshold: row.safety_stock,
      shortage: inStock(row.safety_stock - row.quantity),
    }))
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

function listMaterials(ask: Ask) {
  const { keyword, category, status = 'all', warehouse_id } = ask.query
  const held =
    warehouse_id &&
    new Set(ownRows(ask, 'inventory', { warehouse_id: Number(warehouse_id) }).map((row) => row.material_id))
  const rows = ownRows(ask, 'material')
    .filter((row) => status === 'all' || row.status === status)
    .filter((row) => !category || category === 'all' || row.category === category)
    .filter((row) => !held || held.has(row.id))
    .filter((row) => mentions(keyword, row.name, row.spec, row.code))
  return paged(rows, ask.query)
}

function listMoves(ask: Ask) {
  const reach = warehousesInReach(ask)
  const { type = 'all', item_id, warehouse_id } = ask.query
  const warehouse = Number(warehouse_id) || undefined
  if (reach && warehouse && !reach.has(warehouse)) return { list: [], total: 0 }
  const where = {
    warehouse_id: warehouse ?? (reach && oneOf(reach)),
    material_id: Number(item_id) || undefined,
    change_type: ['all', 'material', 'product'].includes(type) ? undefined : type,
  }
  const { list, total } = ownPage(ask, 'inventory_log', given(where), { newest: 'created_at', usual: 20 })
  return { list, total }
}

/** Where an item lies, and how much of it in all; what there is none of is found as well, behind the others. */
function findStock(ask: Ask) {
  const held = groupBy(stockRows(ask), (row) => row.material_id)
  const kept = (kind: 'material' | 'product') =>
    ownRows(ask, kind)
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
  const list = [...kept('material'), ...kept('product')]
    .filter(({ name, spec }) => mentions(ask.query.keyword, name, spec))
    .map((item) => {
      const rows = (held.get(item.material_id) ?? []).filter(({ quantity }) => quantity > 0)
      return {
        ...item,
        total: inStock(sum(rows, ({ quantity }) => quantity)),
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

function listStock(ask: Ask) {
  const { type = 'all', keyword } = ask.query
  const rows = stockRows(ask)
    .filter(({ warehouse_id }) => inWarehouse(ask, warehouse_id))
    .filter(({ item_type }) => type === 'all' || item_type === type)
    .filter(({ item_name, item_spec }) => mentions(keyword, item_name, item_spec))
  return paged(rows, ask.query)
}

function adjustStock(ask: Ask) {
  const { body } = ask
  const warehouse_id = workableWarehouse(ask)
  const material_id = Number(body.material_id)
  const quantity = inStock(number(body.quantity))
  positive(Math.abs(quantity), '请填写数量')
  const warehouse = own(ask, 'warehouse', warehouse_id, '仓库不存在')
  if (quantity > 0 && !isOpen(warehouse)) refuse(`${warehouse.name}已停用，不能入库`)
  const held = ownRows(ask, 'inventory', { warehouse_id, material_id })[0]?.quantity ?? 0
  const seen = (body.expected_snapshot as Fields | undefined)?.quantity
  // What waited for a connection has long been carried out or in, whatever else has moved since.
  if (seen !== undefined && number(seen) !== held && !ask.hasWaited)
    conflict({ quantity: held }, { quantity: seen }, '库存已变化')
  const change_type = text(body.change_type) || (quantity > 0 ? 'adjustment_in' : 'adjustment_out')
  const remark = text(body.remark)
  return moveStock(ask, { warehouse_id, material_id, quantity, change_type, remark, byHand: true })
}

const MAY_BE_EMPTY = ['model', 'material_grade', 'weight_per_unit', 'reference_price', 'parent_id']

/** An edit with a name is the whole form: what it leaves out was emptied. A switch touches nothing else. */
const leftOut = (body: Fields) =>
  'name' in body
    ? Object.fromEntries(MAY_BE_EMPTY.filter((field) => !(field in body)).map((field) => [field, null]))
    : {}

export function answerStock(api: Api) {
  api.get('/factory/inventory/logs', listMoves)
  api.get('/factory/inventory/low-stock', (ask) => {
    const list = lowStock(ask).filter(({ warehouse_id }) => inWarehouse(ask, warehouse_id))
    return { list, total: list.length }
  })
  api.get('/factory/inventory/search', findStock)
  api.get('/factory/inventory/materials', listMaterials)
  api.get('/factory/inventory', listStock)
  api.post('/factory/inventory/adjust', adjustStock)

  api.get('/factory/materials', listMaterials)
  resource(api, '/factory/materials', 'material', {
    after: audited('物料'),
    beforeDelete({ id }, ask) {
      const uses = [
        ...ownRows(ask, 'inventory', { material_id: id }),
        ...ownRows(ask, 'bom_item', { material_id: id }),
        ...ownRows(ask, 'material', { parent_id: id }),
      ]
      if (uses.length) refuse('已有库存、配方或规格用到它，不能删除，可以停用')
    },
    check(given, ask, before): Material {
      const fields: Fields = { ...given, ...(before && leftOut(ask.body)) }
      const unit = text(fields.unit)
      if (before) needSameUnit(ask, before, unit)
      const price = figure(fields.reference_price)
      return {
        name: text(fields.name) || refuse('请输入物料名称'),
        code: textOrNone(fields.code),
        spec: text(fields.spec),
        specification: textOrNone(fields.specification) ?? undefined,
        model: textOrNone(fields.model),
        material_grade: textOrNone(fields.material_grade),
        unit,
        category: text(fields.category),
        parent_id: number(fields.parent_id) || null,
        is_group: Number(flag(fields.is_group)),
        weight_per_unit: figure(fields.weight_per_unit),
        safety_stock: figure(fields.safety_stock) ?? 0,
        min_stock: figure(fields.min_stock) ?? undefined,
        reference_price: price,
        reference_price_cents: price && fenOf(price),
        status: wordAsked(fields.status, 'active', 'inactive'),
      }
    },
  })

  api.post('/factory/batch-inventory/consume', later('批次库存'))
}

const inWarehouse = ({ query }: Ask, id: number) =>
  !query.warehouse_id || query.warehouse_id === 'all' || Number(query.warehouse_id) === id
