import { computed, reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { factoryToday } from '@/core/format/dates'
import { isDegraded } from '@/core/http/degraded'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { alertsOf, dashOf } from './dashboardFigures'

/** The factory's day, read once for both forms of the page. */
export function useBossDashboard() {
  const summary = useLatest(() => factoryApi.dashboard(), ['record'])
  const records = useRows(() => factoryApi.records({ work_date: factoryToday(), pageSize: 20 }), ['record'])

  /** Nothing is called settled by an answer that failed, or that lacks a part. */
  const alerts = computed(() => (summary.data && !summary.error ? alertsOf(summary.data) : []))
  const state = computed(() => {
    if (summary.error) return 'failed'
    if (!summary.data) return 'loading'
    return summary.data.meta?.state === 'partial' || isDegraded(summary.data) ? 'partial' : 'ready'
  })

  return reactive({
    dash: computed(() => dashOf(summary.data)),
    alerts,
    state,
    /** The last 20 of today. */
    records,
    fetchDashboard: summary.reload,
  })
}
export type BossDashboard = ReturnType<typeof useBossDashboard>
