import { computed, reactive, ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { bookkeepingApi } from '@/core/api/bookkeeping'
import { missingReason } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import type { IndependentProduct } from '@/core/model/independent'
import { useUserStore } from '@/core/stores/user'
import { shownCopies, useToldInPlace } from '@/ui/lists/oldCopies'
import { useOnDemand } from '@/ui/lists/useLatest'

/** Named products only, and of equal names the first. */
export function normalizeProducts(answer: unknown): IndependentProduct[] {
  const byName = new Map<string, IndependentProduct>()
  for (const product of readList<IndependentProduct | null>(answer)) {
    const name = product?.product_name || product?.name
    if (name && !byName.has(name)) byName.set(name, { ...product!, product_name: name })
  }
  return [...byName.values()]
}

/** What the home screen shows: wages, balance, and the products that the record popup offers. */
export function useHomeData() {
  const user = useUserStore()
  const pageLoading = ref(true)
  const stats = useOnDemand(() => independentApi.getStats())
  useToldInPlace(() => [stats.error])
  const balance = useOnDemand(() => bookkeepingApi.getBookkeepingBalance())
  const products = useOnDemand(async () => normalizeProducts(await independentApi.getProducts()))

  async function initData() {
    pageLoading.value = true
    // Only the form shows products, and for whoever is paid by time they can wait until somebody changes them.
    if (!user.isFixedWage) void products.reload()
    await Promise.all([stats.reload(), balance.reload()])
    pageLoading.value = false
  }

  return reactive({
    pageLoading,
    products,
    /** Absent until the first answer: a wage that isn't known is not ¥0.00. */
    stats: computed(() => stats.data),
    /** Only when they lack nothing. */
    newestStats: computed(() =>
      stats.loading || stats.error || stats.data?.degraded ? undefined : stats.data,
    ),
    /** The figures shown may lack what was just recorded. */
    isUpdating: computed(() => stats.loading),
    loadError: computed(() => {
      if (stats.error) return `${missingReason(stats.error)}，工资数据加载失败`
      return stats.data?.degraded && !shownCopies.value ? '网络不稳，工资数据可能不是最新的' : ''
    }),
    totalBalance: computed(() => balance.data?.current_balance),
    initData,

    /** Brings back what a change somewhere else has made stale. */
    refresh() {
      void stats.reload()
      void balance.reload()
    },

    /** For whoever is paid by time, or lost the first list to a bad connection. */
    loadMissingProducts() {
      if (!products.data?.length && !products.loading) void products.reload()
    },

    addProduct(product: IndependentProduct) {
      products.data = [...(products.data ?? []), product]
    },
  })
}
