import { reactive, ref, toRefs, watch } from 'vue'
import { traceabilityApi } from '@/core/api/factory/stock'
import type { ProductTrace, TraceEntry, TraceSource } from '@/core/model/stock/traceability'
import { type PagedRows, usePagedList } from '@/ui/lists/usePagedList'
import { toast } from '@/ui/overlays/toast'

/** Product and period of the history. */
export interface Traced {
  productId: number
  startDate?: string
  endDate?: string
}

interface Trace extends PagedRows<TraceEntry> {
  /** The latest response, with the totals of all entries. */
  response?: ProductTrace
  /** Whether another product or period is being loaded. */
  asking: boolean
}

const PAGE = 200

/**
 * Loads the history of a product page by page, from one source or all. If loading fails, the shown entries
 * stay.
 */
export function useTrace(traced: () => Traced | undefined, source?: TraceSource): Trace {
  const list = usePagedList(
    () => (traced() ? 'trace' : undefined),
    async (_, { page }) => {
      const { productId, ...days } = traced()!
      const response = await traceabilityApi.trace(productId, {
        ...days,
        source,
        page: page > 1 ? page : undefined,
      })
      const entries = response.timeline?.filter(({ _source }) => !source || _source === source) ?? []
      return { ...response, list: entries }
    },
    { pageSize: PAGE, idOf: ({ _source, id }) => `${_source} ${id}` },
  )
  const asking = ref(false)
  async function restart() {
    asking.value = true
    await list.restart()
    asking.value = false
  }
  watch(
    () => JSON.stringify(traced()),
    (now, before) => now && before && restart(),
  )
  watch(
    () => list.error,
    (failure) => failure && toast.fail('追溯查询失败'),
  )
  return reactive({
    ...toRefs(list),
    asking,
    restart,
    // After an error the shown entries may belong to another product: start again.
    more: () => (list.error ? restart() : list.more()),
  })
}
