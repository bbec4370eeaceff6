import { computed, reactive, ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { bookkeepingApi } from '@/core/api/bookkeeping'
import { missingReason } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import type { IndependentProduct } from '@/core/model/independent'
import { useUserStore } from '@/core/stores/user'
import { shownCopies, useFailureShownInPlace } from '@/ui/lists/oldCopies'
import { useOnDemand } from '@/ui/lists/useLatest'

/** Products that have a name. If several share one, only the first is kept. */
export function normalizeProducts(response: unknown): IndependentProduct[] {
  const byName = new Map<string, IndependentProduct>()
  for (const product of readList<IndependentProduct | null>(response)) {
    const name = product?.product_name || product?.name
    if (name && !byName.has(name)) byName.set(name, { ...product!, product_name: name })
  }
  return [...byName.values()]
}

/** Data of the home page: wages, balance, and the products for new records. `initData` loads it. */
export function useHomeData() {
  const user = useUserStore()
  const pageLoading = ref(true)
  const stats = useOnDemand(() => independentApi.getStats())
  useFailureShownInPlace(() => [stats.error])
  const balance = useOnDemand(() => bookkeepingApi.getBookkeepingBalance())
  const products = useOnDemand(async () => normalizeProducts(await independentApi.getProducts()))

  async function initData() {
    pageLoading.value = true
    // Only the record form needs products. For users paid by time, they are loaded when it opens.
    if (!user.isFixedWage) void products.reload()
    await Promise.all([stats.reload(), balance.reload()])
    pageLoading.value = false
  }

  return reactive({
    pageLoading,
    products,
    /** Undefined until loaded, because unknown wages must not appear as ¥0.00. */
    stats: computed(() => stats.data),
    /** Undefined while the figures are incomplete or being reloaded. */
    newestStats: computed(() =>
      stats.loading || stats.error || stats.data?.degraded ? undefined : stats.data,
    ),
    /** While true, the shown figures may not include the latest record. */
    isUpdating: computed(() => stats.loading),
    loadError: computed(() => {
      if (stats.error) return `${missingReason(stats.error)}，工资数据加载失败`
      return stats.data?.degraded && !shownCopies.value ? '网络不稳，工资数据可能不是最新的' : ''
    }),
    totalBalance: computed(() => balance.data?.current_balance),
    initData,

    /** Reloads the figures after a change elsewhere. */
    refresh() {
      void stats.reload()
      void balance.reload()
    },

    /** Loads the products if there are none yet. */
    loadMissingProducts() {
      if (!products.data?.length && !products.loading) void products.reload()
    },

    addProduct(product: IndependentProduct) {
      products.data = [...(products.data ?? []), product]
    },
  })
}
