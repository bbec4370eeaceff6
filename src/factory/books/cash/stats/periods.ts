import { serviceNow } from '@/core/clock'
import { formatDate } from '@/core/format/dates'
import { daysOfPeriod } from '@/core/format/periods'
import type { StatisticsQuery } from '@/core/model/books/cash'

export type Period = StatisticsQuery['period']

/** Request parameters for the current period. A week is identified by its Monday. */
export function presentPeriod(period: Period, now = new Date(serviceNow())): StatisticsQuery {
  const today = formatDate(now)
  const dates: Record<Period, string> = {
    day: today,
    week: daysOfPeriod('week', today).start,
    month: today.slice(0, 7),
    year: today.slice(0, 4),
  }
  return { period, date: dates[period] }
}
