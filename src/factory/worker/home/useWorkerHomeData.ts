import { computed, reactive, ref } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { monthOf } from '@/core/format/dates'
import { missingReason } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import { useFactoryStore } from '@/core/stores/factory'
import { idOf, useUserStore } from '@/core/stores/user'
import { useDataChanged } from '@/ui/lists/useDataChanged'
import { useFailureShownInPlace } from '@/ui/lists/oldCopies'
import { useOnDemand } from '@/ui/lists/useLatest'
import { monthFigures, quantityText } from './wageFigures'

/**
 * Data for a factory worker's start page, which must call `refreshWorkerHome` to load it. Each part loads and
 * fails independently.
 */
export function useWorkerHomeData() {
  const user = useUserStore()
  const factory = useFactoryStore()

  const products = useOnDemand(async () => readList<FactoryProduct>(await factoryApi.workerProducts()))
  const today = useOnDemand(() => factoryApi.recordsToday())
  useFailureShownInPlace(() => [today.error])
  const month = useOnDemand(() =>
    factoryApi.salariesPreview({ user_id: idOf(user.userInfo), month: monthOf() }),
  )
  const team = useOnDemand(() => factoryApi.leaderCheck())
  /** Whether the production mode was loaded, or failed to load. Until then, the page offers no actions. */
  const isModeKnown = ref(false)
  async function loadConfig() {
    await factory.loadConfig().catch(() => undefined)
    isModeKnown.value = true
  }

  /** The boss has no wages in this factory. */
  const refreshWages = () =>
    Promise.all([
      user.lacks('production.self.read') || today.reload(),
      user.isBoss || user.lacks('salary.view') || month.reload(),
    ])
  const refreshWorkerHome = () =>
    Promise.all([products.reload(), refreshWages(), team.reload(), loadConfig(), factory.fetchUnreadCount()])
  useDataChanged(['record', 'salary', 'dispatch'], refreshWages)
  useDataChanged(['product', 'salary'], products.reload)
  useDataChanged(['settings'], loadConfig)
  useDataChanged(['announcement'], factory.fetchUnreadCount)

  return reactive({
    isModeKnown,
    products,
    loadError: computed(() => (today.error ? `${missingReason(today.error)}，今日产量加载失败` : '')),
    isUpdating: computed(() => today.loading || month.loading),
    todayQuantity: computed(() => quantityText(today.data)),
    /**
     * Undefined for monthly salaries, and for hourly wages until the hours are known: ¥0 would be misleading.
     */
    todayAmount: computed(() => {
      const isUnknown = { monthly: true, hourly: !Number(today.data?.total_amount) }
      return isUnknown[month.data?.salary_type as 'monthly'] ? undefined : today.data?.total_amount
    }),
    month: computed(() => monthFigures(month.data)),
    groupId: computed(() => team.data?.group_id ?? undefined),
    refreshWorkerHome,
  })
}
