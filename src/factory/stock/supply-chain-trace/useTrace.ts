import { reactive, ref, toRefs, watch } from 'vue'
import { traceabilityApi } from '@/core/api/factory/stock'
import type { ProductTrace, TraceEntry, TraceSource } from '@/core/model/stock/traceability'
import { type PagedRows, usePagedList } from '@/ui/lists/usePagedList'
import { toast } from '@/ui/overlays/toast'

/** Whose way is followed, and over which days. */
export interface Traced {
  productId: number
  startDate?: string
  endDate?: string
}

interface Trace extends PagedRows<TraceEntry> {
  /** The newest answer, with the sums of all entries. */
  answer?: ProductTrace
  /** Another product or period is on its way. */
  asking: boolean
}

const PAGE = 200

/** The entries of a product's way, of one source or of all, page by page. Where no answer comes, what was shown stays. */
export function useTrace(traced: () => Traced | undefined, source?: TraceSource): Trace {
  const list = usePagedList(
    () => (traced() ? 'trace' : undefined),
    async (_, { page }) => {
      const { productId, ...days } = traced()!
      const answer = await traceabilityApi.trace(productId, {
        ...days,
        source,
        page: page > 1 ? page : undefined,
      })
      const entries = answer.timeline?.filter(({ _source }) => !source || _source === source) ?? []
      return { ...answer, list: entries }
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
    // Behind a failure may stand another product's entries.
    more: () => (list.error ? restart() : list.more()),
  })
}
