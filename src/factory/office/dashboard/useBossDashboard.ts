import { computed, reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { factoryToday } from '@/core/format/dates'
import { isDegraded } from '@/core/http/degraded'
import { missingReason } from '@/core/http/errors'
import { ENTERS_FOR_OTHERS } from '@/core/model/work/shopFloor'
import { useUserStore } from '@/core/stores/user'
import { useToldInPlace } from '@/ui/lists/oldCopies'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { alertsOf, dashOf } from './dashboardFigures'

const RECORDS_READ = 20
/** There may be more than were read. */
export const countText = (read: number) => `${read}${read < RECORDS_READ ? '' : '+'} 条`

/** The factory's day, read once for both forms of the page. */
export function useBossDashboard() {
  const user = useUserStore()
  const summary = useLatest(() => factoryApi.dashboard(), ['record'])
  useToldInPlace(() => [summary.error])
  const records = useRows(
    () => factoryApi.records({ work_date: factoryToday(), pageSize: RECORDS_READ }),
    ['record'],
  )

  /** Nothing is called settled by an answer that failed, or that lacks a part. */
  const alerts = computed(() => (summary.data && !summary.error ? alertsOf(summary.data) : []))
  const state = computed(() => {
    if (summary.error || summary.data === null) return 'failed'
    if (!summary.data) return 'loading'
    return summary.data.meta?.state === 'partial' || isDegraded(summary.data) ? 'partial' : 'ready'
  })

  return reactive({
    /** A new boss, whose people are still to come. */
    isAlone: computed(
      () => state.value === 'ready' && !alerts.value.length && summary.data?.total_staff === 1,
    ),
    dash: computed(() => dashOf(summary.data)),
    /** Whether this person may tell the output of others. */
    mayFill: computed(() => !ENTERS_FOR_OTHERS.every(user.lacks)),
    alerts,
    state,
    missingReason: computed(() => missingReason(summary.error)),
    /** The last of today. */
    records,
    fetchDashboard: summary.reload,
  })
}
export type BossDashboard = ReturnType<typeof useBossDashboard>
