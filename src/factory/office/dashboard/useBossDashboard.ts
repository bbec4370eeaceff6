import { computed, reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { factoryToday } from '@/core/format/dates'
import { isDegraded } from '@/core/http/degraded'
import { missingReason } from '@/core/http/errors'
import { ENTERS_FOR_OTHERS } from '@/core/model/work/shopFloor'
import { useUserStore } from '@/core/stores/user'
import { useFailureShownInPlace } from '@/ui/lists/oldCopies'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { alertsOf, dashOf } from './dashboardFigures'

const MAX_RECORDS = 20
/** "7 条" for seven loaded records, or "20+ 条" if there may be more than were loaded. */
export const countText = (loadedCount: number) => `${loadedCount}${loadedCount < MAX_RECORDS ? '' : '+'} 条`

/** Data for the workbench, shared by both layouts: today's figures, waiting tasks and latest output. */
export function useBossDashboard() {
  const user = useUserStore()
  const summary = useLatest(() => factoryApi.dashboard(), ['record'])
  useFailureShownInPlace(() => [summary.error])
  const records = useRows(
    () => factoryApi.records({ work_date: factoryToday(), pageSize: MAX_RECORDS }),
    ['record'],
  )

  /** Empty if the latest request failed: then it isn't known which tasks are done. */
  const alerts = computed(() => (summary.data && !summary.error ? alertsOf(summary.data) : []))
  const state = computed(() => {
    if (summary.error || summary.data === null) return 'failed'
    if (!summary.data) return 'loading'
    return summary.data.meta?.state === 'partial' || isDegraded(summary.data) ? 'partial' : 'ready'
  })

  return reactive({
    /** Whether the factory is new: nobody but the boss works there yet. */
    isAlone: computed(
      () => state.value === 'ready' && !alerts.value.length && summary.data?.total_staff === 1,
    ),
    dash: computed(() => dashOf(summary.data)),
    /** Whether the user may report output on behalf of others. */
    mayFill: computed(() => !ENTERS_FOR_OTHERS.every(user.lacks)),
    alerts,
    state,
    missingReason: computed(() => missingReason(summary.error)),
    /** Today's latest reports. */
    records,
    fetchDashboard: summary.reload,
  })
}
export type BossDashboard = ReturnType<typeof useBossDashboard>
