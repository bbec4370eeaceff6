import { ref, watch } from 'vue'
import type { DataChangedType } from '@/core/events'
import { readList } from '@/core/http/readList'
import type { DailyReport, DayRecords } from '@/core/model/reports/reports'
import { useLatest } from '@/ui/lists/useLatest'
import { usePagedList } from '@/ui/lists/usePagedList'
import { buildProductionRangeParams, type ReportRange } from './period'
import { type ReportApi, requireReportResponse, useReportApi } from './useReportApi'

type ReportResponse<T> = Promise<T | null | undefined>
interface Source<Day, Row> {
  /** Loads the days of a period and their totals. */
  daily: (api: ReportApi, range: object) => ReportResponse<DailyReport<Day>>
  /** Loads a page of the records of one day. */
  detail: (api: ReportApi, query: object) => ReportResponse<DayRecords<Row>>
  /** Error messages for a failed request or an empty response. */
  failed: { daily: string; detail: string }
  /** Types of data shown: when one of them changes, the report loads again. */
  shows: DataChangedType[]
  /** Converts a row that some services send in another format. */
  read?: (row: Row) => Row
}

const PAGE_SIZE = 50

/** Loads a daily report. Setting `day` also loads the records of that day; a new period resets `day`. */
export function useDailyReport<Day extends object, Row extends object>(
  range: () => ReportRange,
  { daily, detail, failed, shows, read = (row) => row }: Source<Day, Row>,
) {
  const api = useReportApi()
  const report = useLatest(
    range,
    async (range) => {
      const response = await daily(api, buildProductionRangeParams(range))
      const report = requireReportResponse(response, failed.daily)
      return { days: report.days ?? readList<Day>(report), totals: report.totals ?? ({} as Day) }
    },
    shows,
  )

  const day = ref('')
  watch(range, () => (day.value = ''))
  const records = usePagedList(
    () => day.value || undefined,
    async (date, page) => {
      const response = await detail(api, { date, start: date, end: date, ...page })
      const found = requireReportResponse(response, failed.detail)
      return { ...found, list: readList<Row>(found).map(read) }
    },
    { shows, pageSize: PAGE_SIZE },
  )
  return { report, day, records }
}
