import { watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import type { InventoryRow } from '@/core/model/stock'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'
import { adjustRequest, DIRECTION_NAMES, emptyAdjust, wrongInAdjust } from '../stockAdjust'
import type { Stock } from '../useStock'

const emptyForm = () => ({
  warehouse_id: null as number | null,
  material_id: null as number | null,
  ...emptyAdjust('in', 0),
})

/** Any item comes in or goes out of a warehouse by hand. The form stands on its page, ready for the next one. */
export function useStockAdjust(stock: Stock) {
  const form = useFormSheet({
    fields: emptyForm,
    wrong: (fields) => ({
      仓库: !fields.warehouse_id && '请选择仓库',
      物料: !fields.material_id && '请选择物料',
      数量: fields.quantity.trim() ? wrongInAdjust(fields) : '请输入数量',
    }),
    body: ({ warehouse_id, material_id, ...adjust }) =>
      adjustRequest(
        adjust,
        { warehouse_id: warehouse_id!, material_id: material_id! },
        { in: 'adjustment_in', out: 'adjustment_out' },
      ),
    send: factoryApi.inventoryAdjust,
    catchUp(now, fields) {
      fields.held = Number((now as InventoryRow).quantity)
      void stock.reload()
    },
    dropsRefused: true,
    closed: () => form.open(),
    saved: (_, { quantity }) => toast.success(`${DIRECTION_NAMES[quantity > 0 ? 'in' : 'out']}成功`),
    failed: '操作失败',
  })
  form.open()

  /** What lies there, of what is chosen. */
  const held = () =>
    stock.data?.find(
      (row) =>
        Number(row.warehouse_id) === form.fields.warehouse_id &&
        Number(row.material_id) === form.fields.material_id,
    )?.quantity
  watch(
    () => [form.fields.warehouse_id, form.fields.material_id, held()],
    () => (form.fields.held = Number(held()) || 0),
  )
  return form
}
