import { dayAfter, formatDate, mondayOf, monthAfter, monthText } from '@/core/format/dates'

export type RangeType = 'day' | 'week' | 'month' | 'custom'

/** The days that a daily report covers, both ends included, and what they are called. */
export interface ReportRange {
  type: RangeType
  start: string
  end: string
  label: string
}

const lastDayOf = (month: string) => dayAfter(`${monthAfter(month)}-01`, -1)

/** The days of a "YYYY-MM" as the service asks for them; none of none. */
export const monthToRange = (month?: string) => (month ? { start: `${month}-01`, end: lastDayOf(month) } : {})

const dayLabel = (day: string) => day.replace(/^(\d+)-0?(\d+)-0?(\d+)$/, '$1年$2月$3日')

/** The period around a day, or the chosen days; a choice that is still to be made shows the month. */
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

/** The same day of the next period, or of an earlier one; a shorter month ends sooner. */
export function stepAnchor(type: RangeType, anchor: string, by: number) {
  if (type === 'day' || type === 'week') return dayAfter(anchor, type === 'week' ? 7 * by : by)
  const month = monthAfter(anchor.slice(0, 7), by)
  return [`${month}-${anchor.slice(8)}`, lastDayOf(month)].sort()[0]!
}

/** Only what is known of a range travels. */
export const buildProductionRangeParams = ({ start, end }: Partial<ReportRange>) => ({
  ...(start && { start: formatDate(start) }),
  ...(end && { end: formatDate(end) }),
})
