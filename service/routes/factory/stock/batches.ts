import type { Api, Ask } from '../../../api'
import { addDays, today } from '../../../clock'
import { given, since } from '../../../conditions'
import { inStock } from '../base/measures'
import { groupBy, ownRows } from '../base/shared'
import { stockRows } from './stock'

/** What of an item, or of all, lies there by batch. What came first is taken first, so the newest batches are left. */
function batchesOf(ask: Ask, material_id?: number) {
  ask.demand('warehouse.read')
  const arrivals = groupBy(
    ownRows(ask, 'inventory_log', { ...given({ material_id }), batch_no: since('') }),
    (line) => `${line.warehouse_id} ${line.material_id}`,
  )
  return stockRows(ask).flatMap((row) => {
    let left = row.quantity
    return (arrivals.get(`${row.warehouse_id} ${row.material_id}`) ?? []).reverse().flatMap((line) => {
      const quantity = Math.min(left, line.quantity)
      left = inStock(left - quantity)
      if (quantity <= 0) return []
      const { id, batch_no, production_date = null, expiry_date = null } = line
      return {
        id,
        batch_no,
        quantity,
        unit: row.item_unit,
        production_date,
        expiry_date,
        status: expiry_date && expiry_date < today() ? 'expired' : 'active',
        material_id: row.material_id,
        item_name: row.item_name,
        warehouse_id: row.warehouse_id,
        warehouse_name: row.warehouse_name,
      }
    })
  })
}

export function answerBatches(api: Api) {
  api.get('/factory/batch-inventory/expiring/all', (ask) => {
    const soon = addDays(today(), 30)
    return { batches: batchesOf(ask).filter(({ expiry_date }) => expiry_date && expiry_date <= soon) }
  })
  api.get('/factory/batch-inventory/:id', (ask) => ({ batches: batchesOf(ask, ask.id) }))
}
