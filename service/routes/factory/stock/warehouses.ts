/*
 * Lists, creates, edits and closes warehouses, and moves stock between them. The lists join each
 * warehouse with a summary of its current stock rows. Closing keeps the row and only changes its
 * status, after checking what still refers to the warehouse. A transfer first checks both ends and
 * the quantity, then splits the quantity by batch, and finally writes one outgoing movement and an
 * incoming one for each batch. The transfer history is read back from these same movements.
 */
import type {
  TransferRequest,
  WarehouseInfo,
  WarehouseTransferRecord,
} from '../../../../src/core/model/stock/stock'
import type { Api, ApiRequest } from '../../../api'
import { definedOnly, oneOf } from '../../../conditions'
import type { Fields, AllFields } from '../../../database'
import { sum, text, allowedWord } from '../../../fields'
import { Refusal, refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { roundStock, needWholePieces } from '../base/measures'
import { audit, auditChanges, byId, groupBy, ownRow, ownPage, ownRows, positive } from '../base/shared'
import { takenByBatch } from './batches'
import {
  heldAt,
  isOpen,
  itemOf,
  moveStock,
  type Warehouse,
  warehousesWithin,
  withoutCosts,
  permittedWarehouse,
} from './stock'
import { stockRows } from './inventory'

/** The warehouses that the user may see, with a summary of their stock. */
function warehouseRows(request: ApiRequest) {
  const allowedWarehouses = request.may('warehouse.read') ? warehousesWithin(request) : undefined
  // Rows with no stock are removed before grouping, so `item_count` counts items really held, and
  // a negative quantity does not reduce the total.
  const stock = groupBy(
    stockRows(request).filter(({ quantity }) => quantity > 0),
    ({ warehouse_id }) => warehouse_id,
  )
  return ownRows(request, 'warehouse')
    .filter(({ id }) => !allowedWarehouses || allowedWarehouses.has(id))
    .map((warehouse) => {
      const held = stock.get(warehouse.id) ?? []
      // Quantities are added only if they share a unit: 5 千克 and 3 个 have no meaningful sum, so
      // total and unit are both null. An empty warehouse has total 0 and no unit.
      const units = new Set(held.map(({ item_unit }) => item_unit))
      return {
        ...warehouse,
        item_count: held.length,
        total_quantity: units.size > 1 ? null : roundStock(sum(held, ({ quantity }) => quantity)),
        total_unit: units.size === 1 ? [...units][0]! : null,
      } satisfies AllFields<WarehouseInfo>
    })
}

/**
 * Lists open warehouses unless the caller passes another test. `total` counts the rows after this
 * filter.
 */
function listWarehouses(request: ApiRequest, isWanted = isOpen) {
  const list = warehouseRows(request).filter(isWanted)
  return { list, total: list.length }
}

/** Closes a warehouse. Refuses while it contains stock or is used by products, recipes or lent tools. */
function closeWarehouse(request: ApiRequest) {
  const { id, name } = ownRow(request, 'warehouse', request.id, '仓库不存在')
  const at = { warehouse_id: id }
  // All places are counted before refusing, so the user learns everything that must be cleared at
  // once. Places with count 0 are removed, and an empty list means that the warehouse can close.
  const refs = [
    { where: '库存', count: ownRows(request, 'inventory', at).filter(({ quantity }) => quantity > 0).length },
    {
      where: '产品的默认仓库',
      count: ownRows(request, 'product', { default_warehouse_id: id, status: 'active' }).length,
    },
    {
      where: '配方',
      count: ownRows(request, 'bom_item', at).length + ownRows(request, 'bom_output', at).length,
    },
    {
      where: '在借工具',
      count: ownRows(request, 'tool_loan', { status: oneOf(['borrowed', 'partial']) }).filter(
        ({ warehouse_id }) => warehouse_id === id,
      ).length,
    },
  ].filter(({ count }) => count)
  if (refs.length) throw new Refusal(409, '仓库仍在使用，不能停用', { data: { refs } })
  audit(request, '仓库', `停用${name}`)
  // The row stays in the database, so earlier movements and documents that name the warehouse
  // still find it.
  return request.db.change('warehouse', id, { status: 'inactive' })
}

/**
 * Turns input into the four fields that a user may set. The caller supplies the message for a
 * missing name, because creating and editing word it differently. An empty type becomes
 * `material`.
 */
const requestedWarehouse = (fields: Fields, demand: string): Warehouse => ({
  name: text(fields.name) || refuse(demand),
  type: text(fields.type) || 'material',
  address: text(fields.address),
  status: allowedWord(fields.status, 'active', 'inactive'),
})

function editWarehouse(request: ApiRequest) {
  const before = ownRow(request, 'warehouse', request.id, '仓库不存在')
  request.needUnchanged(before)
  const { status } = before
  // Fields missing from the body keep their stored values. `status` comes last, so a status in the
  // body has no effect here, and closing a warehouse through this edit cannot bypass the checks of
  // `closeWarehouse`. The merged object also holds the id and other columns, but
  // `requestedWarehouse` passes on only its own four fields.
  const warehouse = requestedWarehouse({ ...before, ...request.body, status }, '仓库名称不能为空')
  audit(request, '仓库', `修改${warehouse.name}`)
  return request.db.change('warehouse', before.id, warehouse)
}

/**
 * Checks the body of a transfer. The right to transfer is checked for both warehouses, not just
 * for the one that gives the stock. A quantity above zero can still round to 0, so it is refused
 * after rounding too.
 */
function requestedTransfer(request: ApiRequest): AllFields<TransferRequest> {
  const { body } = request
  const warehouse = (id: unknown) => permittedWarehouse(request, Number(id), 'warehouse.transfer')
  const demand = '请输入有效的调拨数量'
  return {
    from_warehouse_id: warehouse(body.from_warehouse_id),
    to_warehouse_id: warehouse(body.to_warehouse_id),
    material_id: itemOf(request, body.material_id).id,
    quantity: roundStock(positive(body.quantity, demand)) || refuse(demand),
    remark: text(body.remark),
  }
}

/** Moves stock between warehouses: both movements are stored, or none. */
function transfer(request: ApiRequest) {
  const { from_warehouse_id, to_warehouse_id, material_id, quantity, remark } = requestedTransfer(request)
  const from = ownRow(request, 'warehouse', from_warehouse_id, '仓库不存在')
  const to = ownRow(request, 'warehouse', to_warehouse_id, '仓库不存在')
  if (from.id === to.id) refuse('调入仓库不能和调出仓库相同')
  if (!isOpen(to)) refuse(`${to.name}已停用，不能调入`)
  // The check gets the change as a negative number together with the stock now held, so it must
  // run before the movement.
  needWholePieces(itemOf(request, material_id), -quantity, heldAt(request, from.id, material_id))
  // The split into batches is worked out while the stock is still in the source warehouse. After
  // the outgoing movement, the quantities there would be different.
  const parts = takenByBatch(request, from.id, material_id, quantity)
  // One movement takes out the whole quantity, even if it comes from several batches. Moving 10
  // from batches of 6 and 4 writes −10 here, then +6 and +4 below. Its row supplies the unit cost
  // for the incoming movements, so it has to be written first.
  const sourceRow = moveStock(request, {
    warehouse_id: from.id,
    material_id,
    quantity: -quantity,
    change_type: 'transfer_out',
    remark: remark || `调往${to.name}`,
    byHand: true,
  })
  // Batches keep their number and dates.
  for (const { quantity, batch_no, production_date, expiry_date } of parts)
    moveStock(request, {
      warehouse_id: to.id,
      material_id,
      quantity,
      change_type: 'transfer_in',
      remark: remark || `来自${from.name}`,
      byHand: true,
      ref_id: from.id,
      unit_cost: sourceRow.unit_cost,
      batch_no,
      production_date,
      expiry_date,
    })
  // The caller gets the outgoing movement; the incoming ones appear in the list of transfers.
  return sourceRow
}

function listTransfers(request: ApiRequest) {
  // An undefined result means that the user is not limited to certain warehouses.
  const allowedWarehouses = warehousesWithin(request)
  // A missing id, 0 or text that is not a number all mean that no warehouse was requested.
  const requestedId = Number(request.query.warehouse_id) || undefined
  // Asking for a warehouse outside the user’s own gives an empty list, not an error.
  if (allowedWarehouses && requestedId && !allowedWarehouses.has(requestedId)) return { list: [], total: 0 }
  // A requested warehouse takes precedence over the allowed set. If there is neither, the
  // condition is undefined and `definedOnly` drops it, so all warehouses are included.
  const { list, total } = ownPage(
    request,
    'inventory_log',
    {
      change_type: oneOf(['transfer_out', 'transfer_in']),
      ...definedOnly({ warehouse_id: requestedId ?? (allowedWarehouses && oneOf(allowedWarehouses)) }),
    },
    { newest: 'created_at', defaultSize: 20 },
  )
  // A movement’s `material_id` may be that of a material or a product, so both are put into one
  // lookup.
  const items = byId([...ownRows(request, 'material'), ...ownRows(request, 'product')])
  // Name and unit come from the movement itself, while the specification comes from the item as it
  // is now. If the item is not found, the specification is empty and the movement is still shown.
  const view = (row: (typeof list)[number]): AllFields<Omit<WarehouseTransferRecord, 'created_at_text'>> => {
    const item = items.get(row.material_id)
    return {
      ...withoutCosts(row),
      material_name: row.item_name,
      material_spec: item?.spec ?? item?.specification ?? '',
      material_unit: row.item_unit,
    }
  }
  return { list: list.map(view), total }
}

/** Endpoints for warehouses and transfers between them. */
export function addWarehouseRoutes(api: Api) {
  // The wrapper passes on the request alone, so `isWanted` keeps its default.
  api.get('/factory/inventory/warehouses', (request) => listWarehouses(request))
  api.get('/factory/warehouses', (request) => listWarehouses(request))
  api.delete('/factory/warehouses/:id', closeWarehouse)
  resource(api, '/factory/warehouses', 'warehouse', {
    after: auditChanges('仓库'),
    check: (fields) => requestedWarehouse(fields, '请输入仓库名称'),
  })

  // The test accepts every row, so closed warehouses are listed here as well.
  api.get('/factory/multi-warehouse/list', (request) => listWarehouses(request, () => true))
  api.put('/factory/multi-warehouse/warehouse/:id', editWarehouse)
  api.post('/factory/multi-warehouse/transfer', transfer)
  api.get('/factory/multi-warehouse/transfers', listTransfers)
}
