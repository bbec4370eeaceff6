/*
 * Sets up the form that moves material between warehouses, with validation and request building
 * left to `warehouses`. The warehouse it is opened with is the source throughout.
 */
import { multiWarehouseApi } from '@/core/api/factory/stock'
import type { WarehouseInfo } from '@/core/model/stock/stock'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { stockChangeSummary } from '../stockAdjust'
import { type Transfer, transferBody, wrongInTransfer } from './warehouses'

/** Form for a transfer out of the warehouse that it is opened with. */
export function useTransfer() {
  const form = useFormSheet({
    name: 'transfer between warehouses',
    // The parameter isn't read, but its type determines what the form must be opened with.
    fields: (_from: WarehouseInfo): Transfer => ({
      to_warehouse_id: null,
      material_id: null,
      material: null,
      quantity: '',
      remark: '',
    }),
    wrong: wrongInTransfer,
    body: (fields, from) => transferBody(fields, from.id),
    send(body, options, from) {
      // The material is taken from the form, since the request holds only its id.
      const summary = stockChangeSummary('调拨', body.quantity, form.fields.material, `调出${from.name}`)
      return multiWarehouseApi.move(body, { ...options, summary })
    },
    done: '调拨成功',
    failed: '调拨失败',
  })
  return form
}
