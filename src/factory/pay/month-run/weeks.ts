import { dayAfter, monthAfter, readDate } from '@/core/format/dates'

/**
 * Arranges a month's entries in calendar weeks that start on Monday; cells outside the month are undefined.
 * `others` are entries for days of other months.
 */
export function weeksOf<Entry extends { work_date: string }>(month: string, entries: readonly Entry[]) {
  const on = new Map(entries.map((entry) => [entry.work_date, entry]))
  const first = `${month}-01`
  const before = ((readDate(first)?.getDay() ?? 1) + 6) % 7
  const cells: ({ day: string; entry?: Entry } | undefined)[] = Array.from({ length: before })
  for (let day = first; day < `${monthAfter(month)}-01`; day = dayAfter(day))
    cells.push({ day, entry: on.get(day) })
  const weeks = Array.from({ length: Math.ceil(cells.length / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => cells[week * 7 + day]),
  )
  return { weeks, others: entries.filter(({ work_date }) => !work_date.startsWith(month)) }
}
