import { computed, reactive } from 'vue'
import { readList } from '@/core/http/readList'
import type { InventoryAdjustRequest, InventoryRow, TransferRequest } from '@/core/model/stock/stock'
import { useRows } from '@/ui/lists/useLatest'
import { useWaiting } from '@/ui/lists/useWaiting'
import { bothSides, heldAt, type Placed } from './stockAdjust'

/** What lies where. What was entered on this phone and still waits to be booked counts already. */
export function useStock<Question>(
  question: () => Question | undefined,
  load: (question: Question) => Promise<unknown>,
) {
  const stock = useRows(question, async (asked) => readList<InventoryRow>(await load(asked)), ['inventory'])
  const adjusts = useWaiting<InventoryAdjustRequest>('inventory.adjust')
  const transfers = useWaiting<TransferRequest>('multi-warehouse.transfer')
  const waiting = computed<Placed[]>(() => [...adjusts.value, ...transfers.value.flatMap(bothSides)])
  return reactive({
    data: computed(() =>
      waiting.value.length
        ? stock.data?.map((row) => ({ ...row, quantity: heldAt(row, [row, ...waiting.value]) }))
        : stock.data,
    ),
    /** Also of what nobody has booked there yet. */
    held: (warehouse_id: number, material_id: number) =>
      heldAt({ warehouse_id, material_id }, [...(stock.data ?? []), ...waiting.value]),
    error: computed(() => stock.error),
    loading: computed(() => stock.loading),
    reload: stock.reload,
  })
}
export type Stock = ReturnType<typeof useStock>
