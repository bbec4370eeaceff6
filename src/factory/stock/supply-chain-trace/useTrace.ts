import { reactive, ref, toRefs, watch } from 'vue'
import { traceabilityApi } from '@/core/api/factory/stock'
import type { ProductTrace, TraceEntry, TraceSource } from '@/core/model/stock/traceability'
import { type PagedRows, usePagedList } from '@/ui/lists/usePagedList'
import { toast } from '@/ui/overlays/toast'

export interface TraceQuery {
  productId: number
  startDate?: string
  endDate?: string
}

interface Trace extends PagedRows<TraceEntry> {
  /** The latest response, with the totals of all entries. */
  response?: ProductTrace
  /** Whether another product or period is being loaded. */
  restarting: boolean
}

const PAGE_SIZE = 200

/**
 * Loads the history of a product page by page, from one source or all. If loading fails, the shown entries
 * stay.
 */
export function useTrace(query: () => TraceQuery | undefined, source?: TraceSource): Trace {
  const list = usePagedList(
    () => (query() ? 'trace' : undefined),
    async (_, { page }) => {
      const { productId, ...days } = query()!
      const response = await traceabilityApi.trace(productId, {
        ...days,
        source,
        page: page > 1 ? page : undefined,
      })
      const entries = response.timeline?.filter(({ _source }) => !source || _source === source) ?? []
      return { ...response, list: entries }
    },
    { pageSize: PAGE_SIZE, idOf: ({ _source, id }) => `${_source} ${id}` },
  )
  const restarting = ref(false)
  async function restart() {
    restarting.value = true
    await list.restart()
    restarting.value = false
  }
  watch(
    () => JSON.stringify(query()),
    (now, before) => now && before && restart(),
  )
  watch(
    () => list.error,
    (failure) => failure && toast.fail('追溯查询失败'),
  )
  return reactive({
    ...toRefs(list),
    restarting,
    restart,
    // After an error the shown entries may belong to another product: start again.
    more: () => (list.error ? restart() : list.more()),
  })
}
