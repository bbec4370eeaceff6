import { computed, reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { factoryToday } from '@/core/format/dates'
import { isDegraded } from '@/core/http/degraded'
import { readList } from '@/core/http/readList'
import type { ProductionRecord } from '@/core/records/production'
import { useDataChanged } from '@/ui/lists/useDataChanged'
import { useLatest } from '@/ui/lists/useLatest'
import { alertsOf, dashOf } from './dashboardFigures'

/** The factory's day, read once for both forms of the page. */
export function useBossDashboard() {
  const summary = useLatest('today', () => factoryApi.dashboard())
  const records = useLatest('today', async () =>
    readList<ProductionRecord>(await factoryApi.records({ work_date: factoryToday(), pageSize: 20 })),
  )
  // Whoever misses an entry that he has just made would make it again.
  useDataChanged(['record'], () => Promise.all([summary.reload(), records.reload()]))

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
