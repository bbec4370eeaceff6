/*
 * Turns a named period into date limits for a query; 'all' gives no limits.
 */
import { dayAfter } from '@/core/format/dates'

export type Period = 'today' | 'thisWeek' | 'thisMonth' | 'thisYear' | 'all'

export const PERIODS: { value: Period; label: string }[] = [
  { value: 'today', label: '今日' },
  { value: 'thisWeek', label: '本周' },
  { value: 'thisMonth', label: '本月' },
  { value: 'thisYear', label: '本年' },
  { value: 'all', label: '全部' },
]

/** The days of a period up to today; a week begins on Sunday. */
export function daysOf(period: Period, today: string): { startDate?: string; endDate?: string } {
  if (period === 'all') return {}
  // The time makes the date parse as local; a bare date is read as UTC, and `getDay` could return
  // the day before. Saturday gives 6, so 2027-01-02 goes back to 2026-12-27.
  const startDate = {
    today,
    thisWeek: dayAfter(today, -new Date(`${today}T00:00`).getDay()),
    thisMonth: `${today.slice(0, 7)}-01`,
    thisYear: `${today.slice(0, 4)}-01-01`,
  }[period]
  return { startDate, endDate: today }
}
