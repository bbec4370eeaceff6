import { computed, reactive } from 'vue'
import { readList } from '@/core/http/readList'
import type { InventoryAdjustRequest, InventoryRow } from '@/core/model/stock'
import { useRows } from '@/ui/lists/useLatest'
import { useWaiting } from '@/ui/lists/useWaiting'
import { withWaiting } from './stockAdjust'

/** What lies where. What was entered on this phone and still waits to be booked counts already. */
export function useStock<Question>(
  question: () => Question | undefined,
  load: (question: Question) => Promise<unknown>,
) {
  const stock = useRows(question, async (asked) => readList<InventoryRow>(await load(asked)), ['inventory'])
  const waiting = useWaiting<InventoryAdjustRequest>('inventory.adjust')
  return reactive({
    data: computed(() => stock.data && withWaiting(stock.data, waiting.value)),
    error: computed(() => stock.error),
    loading: computed(() => stock.loading),
    reload: stock.reload,
  })
}
export type Stock = ReturnType<typeof useStock>
