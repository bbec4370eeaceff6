import { formatDate, readDate } from '@/core/format/dates'
import type { DayMark } from '@/core/model/independent'

/** Column titles of the calendar, from Sunday. */
export const WEEKDAYS = [...'日一二三四五六']

/** Labels for marked days. The calendar only shows `sign`. */
export const MARKS: Record<DayMark, { sign: string; label: string }> = {
  work: { sign: '班', label: '上班' },
  rest: { sign: '休', label: '休息' },
  leave: { sign: '假', label: '请假' },
}

export interface GridDay {
  /** YYYY-MM-DD */
  date: string
  day: number
  /** Whether the day is in the future. */
  isAhead: boolean
}

/** The days of a month (YYYY-MM) for a calendar, and the column of the first day; Sunday is 1. */
export function monthGrid(month: string, today: string): { firstColumn: number; days: GridDay[] } {
  const first = readDate(`${month}-01`)!
  const length = new Date(first.getFullYear(), first.getMonth() + 1, 0).getDate()
  const days = Array.from({ length }, (_, index) => {
    const date = formatDate(new Date(first.getFullYear(), first.getMonth(), index + 1))
    return { date, day: index + 1, isAhead: date > today }
  })
  return { firstColumn: first.getDay() + 1, days }
}
