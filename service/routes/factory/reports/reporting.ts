import type { ApiRequest, Handler } from '../../../api'
import { lastDayOf } from '../../../clock'
import { requestedDay, requestedMonth } from '../../../fields'
import { refuse } from '../../../refusal'
import { groupBy } from '../base/shared'
import { managedTeams } from '../base/managedPeople'

/** Wraps the handlers of factory-wide reports: refuses managers of some teams only. */
export const factoryWideReport =
  (handler: Handler): Handler =>
  (request) =>
    managedTeams(request) ? refuse('您只负责部分班组，不能查看全厂报表', 403) : handler(request)

/** Both days are included. */
export interface Period {
  start: string
  end: string
}

export const monthSpan = (month: string): Period => ({
  start: `${month}-01`,
  end: lastDayOf(month),
})

/** The requested days; by default those of the requested month, or of the current one. */
export function requestedPeriod({ query }: ApiRequest): Period {
  const month = monthSpan(requestedMonth(query))
  const [start, end] = [requestedDay(query.start, month.start), requestedDay(query.end, month.end)]
  return start <= end ? { start, end } : refuse('开始日期不能晚于结束日期')
}

/** The figures of each day, newest first. */
export const byDay = <Row, Figures extends object>(
  rows: Row[],
  dayOf: (row: Row) => string,
  figures: (rows: Row[]) => Figures,
) =>
  [...groupBy(rows, dayOf)]
    .sort(([one], [other]) => other.localeCompare(one))
    .map(([work_date, ofDay]) => ({ work_date, ...figures(ofDay) }))

/** Page information in the format of the detail reports. */
export const pagination = ({ query }: ApiRequest, total: number) => ({
  pagination: { total, page: Number(query.page) || 1, page_size: Number(query.pageSize) || total },
})

/** A percentage with two decimals; 0 if the whole is 0. */
export const percentOf = (part: number, whole: number) =>
  whole ? Math.round((part / whole) * 10_000) / 100 : 0
