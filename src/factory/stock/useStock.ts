import { computed, reactive } from 'vue'
import { readList } from '@/core/http/readList'
import type { InventoryAdjustRequest, InventoryRow, TransferRequest } from '@/core/model/stock/stock'
import type { NewHandOut } from '@/core/model/stock/tools'
import { useRows } from '@/ui/lists/useLatest'
import { useWaitingWrites } from '@/ui/lists/useWaitingWrites'
import { transferMoves, handOutMove, stockAt, type WaitingMove } from './stockAdjust'

/**
 * Stock of an item in a warehouse, including queued changes. `booked` is the service's figure without them;
 * it is missing if nothing is queued.
 */
export interface StockRow extends InventoryRow {
  booked?: number
}

/** Loads stock and adds the changes that are still queued on this device. */
export function useStock<Query>(query: () => Query | undefined, load: (query: Query) => Promise<unknown>) {
  const stock = useRows(query, async (query) => readList<InventoryRow>(await load(query)), ['inventory'])
  const adjusts = useWaitingWrites<InventoryAdjustRequest>('inventory.adjust')
  const transfers = useWaitingWrites<TransferRequest>('multi-warehouse.transfer')
  const tools = useWaitingWrites<NewHandOut>(/^tools\.(loan|issue)$/)
  const waiting = computed<WaitingMove[]>(() => [
    ...adjusts.value,
    ...transfers.value.flatMap(transferMoves),
    ...tools.value.map(handOutMove),
  ])
  return reactive({
    data: computed((): StockRow[] | undefined =>
      waiting.value.length
        ? stock.data?.map((row) => {
            const { held, booked } = stockAt(row, [row], waiting.value)
            return { ...row, quantity: held, booked }
          })
        : stock.data,
    ),
    /**
     * The service's quantity (`booked`), and the one including queued changes (`held`). Also works for an item
     * that has no row in this warehouse yet.
     */
    at: (warehouse_id: number, material_id: number) =>
      stockAt({ warehouse_id, material_id }, stock.data ?? [], waiting.value),
    error: computed(() => stock.error),
    loading: computed(() => stock.loading),
    reload: stock.reload,
  })
}
export type Stock = ReturnType<typeof useStock>
