import { dayAfter, mondayOf, monthAfter } from '@/core/format/dates'

export interface Days {
  start: string
  end: string
}

/** Stretches of days that are often asked for, as of today. A week begins on Monday. */
export function usualDays(today: string): Record<string, Days> {
  const yesterday = dayAfter(today, -1)
  const firstOfMonth = `${today.slice(0, 7)}-01`
  return {
    今天: { start: today, end: today },
    昨天: { start: yesterday, end: yesterday },
    本周: { start: mondayOf(today), end: today },
    本月: { start: firstOfMonth, end: today },
    上月: { start: `${monthAfter(today.slice(0, 7), -1)}-01`, end: dayAfter(firstOfMonth, -1) },
  }
}

export const daysText = ({ start, end }: Days) => (start === end ? start : `${start} ~ ${end}`)
