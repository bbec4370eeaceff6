import type { InventoryRow, StockBatch } from '../../../../src/core/model/stock/stock'
import type { Api, ApiRequest } from '../../../api'
import type { AllFields } from '../../../database'
import { addDays, today } from '../../../clock'
import { definedOnly, since } from '../../../conditions'
import { sum, text } from '../../../fields'
import { roundStock } from '../base/measures'
import { groupBy, ownRows } from '../base/shared'
import { stockRows } from './inventory'

/** Remaining quantity of each batch, for one item or all. Older batches are used first. */
function batchesOf(request: ApiRequest, material_id?: number) {
  const arrivals = groupBy(
    ownRows(request, 'inventory_log', { ...definedOnly({ material_id }), batch_no: since('') }),
    (line) => `${line.warehouse_id} ${line.material_id}`,
  )
  return stockRows(request).flatMap((row) => {
    let left = row.quantity
    return (arrivals.get(`${row.warehouse_id} ${row.material_id}`) ?? []).reverse().flatMap((line) => {
      const quantity = Math.min(left, line.quantity)
      left = roundStock(left - quantity)
      if (quantity <= 0) return []
      const { id, batch_no, production_date = null, expiry_date = null } = line
      return {
        id,
        batch_no: text(batch_no),
        quantity,
        unit: row.item_unit ?? undefined,
        production_date,
        expiry_date,
        status: expiry_date && expiry_date < today() ? 'expired' : 'active',
        material_id: row.material_id,
        item_name: row.item_name,
        warehouse_id: row.warehouse_id,
        warehouse_name: row.warehouse_name,
      } satisfies AllFields<Omit<StockBatch, 'material_name'>> & Partial<InventoryRow>
    })
  })
}

/**
 * Splits a quantity that leaves a warehouse into batches: first stock without a batch, then the batches that
 * arrived first. The part of the quantity that exceeds the stock is left out.
 */
export function takenByBatch(
  request: ApiRequest,
  warehouse_id: number,
  material_id: number,
  quantity: number,
) {
  const batches = batchesOf(request, material_id).filter((batch) => batch.warehouse_id === warehouse_id)
  const held = ownRows(request, 'inventory', { warehouse_id, material_id })[0]?.quantity ?? 0
  const withoutBatch = roundStock(held - sum(batches, (batch) => batch.quantity))
  let left = quantity
  return [{ quantity: withoutBatch }, ...batches.reverse()].flatMap(({ quantity: available, ...batch }) => {
    const taken = Math.min(left, available)
    left = roundStock(left - taken)
    return taken > 0 ? { ...batch, quantity: taken } : []
  })
}

/** Endpoints that list the batches of an item in stock, and all batches that expire soon or have expired. */
export function addBatchRoutes(api: Api) {
  api.get('/factory/batch-inventory/expiring/all', (request) => {
    const soon = addDays(today(), 30)
    return { batches: batchesOf(request).filter(({ expiry_date }) => expiry_date && expiry_date <= soon) }
  })
  api.get('/factory/batch-inventory/:id', (request) => ({ batches: batchesOf(request, request.id) }))
}
