import { dayAfter, formatDate, mondayOf, monthAfter, monthText } from '@/core/format/dates'

export type RangeType = 'day' | 'week' | 'month' | 'custom'

/** Period of a daily report, including both ends, with its label. */
export interface ReportRange {
  type: RangeType
  start: string
  end: string
  label: string
}

const lastDayOf = (month: string) => dayAfter(`${monthAfter(month)}-01`, -1)

/** First and last day of a month ("YYYY-MM") as request parameters; none without a month. */
export const monthToRange = (month?: string) => (month ? { start: `${month}-01`, end: lastDayOf(month) } : {})

const dayLabel = (day: string) => day.replace(/^(\d+)-0?(\d+)-0?(\d+)$/, '$1年$2月$3日')

/**
 * The period that contains the anchor day. For "custom" it is the chosen days; until some are chosen, a
 * period of the type "month".
 */
export function buildReportRange(
  type: RangeType,
  anchor: string,
  chosen?: { start: string; end: string },
): ReportRange {
  if (type === 'custom' && chosen) return { type, ...chosen, label: `${chosen.start} 至 ${chosen.end}` }
  if (type === 'day') return { type, start: anchor, end: anchor, label: dayLabel(anchor) }
  if (type === 'week') {
    const start = mondayOf(anchor)
    const end = dayAfter(start, 6)
    return { type, start, end, label: `${start.slice(5)} 至 ${end.slice(5)}` }
  }
  const month = anchor.slice(0, 7)
  return { type: 'month', start: `${month}-01`, end: lastDayOf(month), label: monthText(month) }
}

/**
 * Moves the anchor day by this number of periods. A day that the new month doesn't have becomes its last day.
 */
export function stepAnchor(type: RangeType, anchor: string, by: number) {
  if (type === 'day' || type === 'week') return dayAfter(anchor, type === 'week' ? 7 * by : by)
  const month = monthAfter(anchor.slice(0, 7), by)
  return [`${month}-${anchor.slice(8)}`, lastDayOf(month)].sort()[0]!
}

/** Request parameters for a period; a missing date is left out. */
export const buildProductionRangeParams = ({ start, end }: Partial<ReportRange>) => ({
  ...(start && { start: formatDate(start) }),
  ...(end && { end: formatDate(end) }),
})
