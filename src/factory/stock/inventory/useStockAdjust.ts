/*
 * Connects the form for stock adjustments to the stock list. Choosing a warehouse and a material
 * looks up their current stock, and a watcher copies it into the form. On saving, the fields are
 * validated, turned into a request and sent with a readable summary. After a conflict, the form
 * takes over the quantity from the response and the list is reloaded.
 */
import { computed, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import type { InventoryRow, Material, WarehouseInfo } from '@/core/model/stock/stock'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'
import {
  adjustRequest,
  DIRECTION_NAMES,
  emptyAdjust,
  stockChangeSummary,
  wrongInAdjust,
} from '../stockAdjust'
import type { Stock } from '../useStock'

const emptyForm = () => ({
  warehouse_id: null as number | null,
  material_id: null as number | null,
  warehouse: null as WarehouseInfo | null,
  material: null as Material | null,
  ...emptyAdjust('in', 0),
})

/** Form for adding or removing stock of a chosen item. It's always open, and resets after each entry. */
export function useStockAdjust(stock: Stock) {
  const form = useFormSheet({
    name: 'stock in or out',
    fields: emptyForm,
    // A blank quantity gets its own message, so `wrongInAdjust` only judges text that was really
    // typed.
    wrong: (fields) => ({
      warehouse_id: !fields.warehouse_id && '请选择仓库',
      material_id: !fields.material_id && '请选择物料',
      quantity: fields.quantity.trim() ? wrongInAdjust(fields) : '请输入数量',
    }),
    // The ids can be asserted as present because `wrong` reports an error while either one is
    // missing.
    body: ({ warehouse_id, material_id, ...adjust }) =>
      adjustRequest(
        adjust,
        { warehouse_id: warehouse_id!, material_id: material_id! },
        { in: 'adjustment_in', out: 'adjustment_out' },
      ),
    send(body, options) {
      const { direction, material, warehouse } = form.fields
      const summary = stockChangeSummary(DIRECTION_NAMES[direction], body.quantity, material, warehouse?.name)
      return factoryApi.inventoryAdjust(body, { ...options, summary })
    },
    catchUp(now, fields) {
      // The response has a single quantity, so both fields are set to it.
      fields.held = fields.booked = Number((now as InventoryRow).quantity)
      void stock.reload()
    },
    closed: () => form.open(),
    // The direction comes from the sign of the quantity: 5 is announced as stock in, -5 as stock
    // out.
    saved: (_, { quantity }) => toast.success(`${DIRECTION_NAMES[quantity > 0 ? 'in' : 'out']}成功`),
    failed: '操作失败',
  })
  form.open()

  // Until both are chosen, 0 stands in for the missing id.
  const currentStock = computed(() => stock.at(form.fields.warehouse_id ?? 0, form.fields.material_id ?? 0))
  // Only when these values change: after a conflict, the form keeps the stock from the response.
  watch(
    [
      () => form.fields.warehouse_id,
      () => form.fields.material_id,
      () => currentStock.value.held,
      () => currentStock.value.booked,
    ],
    () => Object.assign(form.fields, currentStock.value),
  )
  return form
}
