import { ref, watch } from 'vue'
import type { DataChangedType } from '@/core/events'
import type { DailyReport, DayRecords } from '@/core/model/reports/reports'
import { useLatest } from '@/ui/lists/useLatest'
import { usePagedList } from '@/ui/lists/usePagedList'
import { buildProductionRangeParams, type ReportRange } from './period'
import { type ReportApi, requireReportResponse, useReportApi } from './useReportApi'

type Answer<T> = Promise<T | null | undefined>
interface Source<Day, Row> {
  /** The days of a period, and all of them together. */
  daily: (api: ReportApi, range: object) => Answer<DailyReport<Day>>
  /** What stands behind one day, page by page. */
  detail: (api: ReportApi, query: object) => Answer<DayRecords<Row>>
  /** What a person reads when one of them is missing. */
  failed: { daily: string; detail: string }
  shows: DataChangedType[]
}

const PAGE_SIZE = 50

/** A report by the day, and the records behind the day that is open. */
export function useDailyReport<Day extends object, Row extends object>(
  range: () => ReportRange,
  { daily, detail, failed, shows }: Source<Day, Row>,
) {
  const api = useReportApi()
  const report = useLatest(
    range,
    async (asked) => {
      const answer = await daily(api, buildProductionRangeParams(asked))
      const { days = [], totals = {} as Day } = requireReportResponse(answer, failed.daily)
      return { days, totals }
    },
    shows,
  )

  const day = ref('')
  watch(range, () => (day.value = ''))
  const records = usePagedList(
    () => day.value || undefined,
    async (date, page) => {
      const answer = await detail(api, { date, start: date, end: date, ...page })
      const { records: list = [], pagination } = requireReportResponse(answer, failed.detail)
      return { list, pagination }
    },
    { shows, pageSize: PAGE_SIZE },
  )
  return { report, day, records }
}
