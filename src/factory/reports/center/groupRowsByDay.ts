import { groupBy } from '@/core/groupBy'

/** What each day came to, oldest first; a row without a day counts nowhere. */
export const groupRowsByDay = <Row, Sums extends object>(
  rows: readonly Row[],
  dayOf: (row: Row) => string | null | undefined,
  sums: (rows: Row[]) => Sums,
) =>
  [...groupBy(rows, (row) => (dayOf(row) ?? '').slice(0, 10))]
    .filter(([date]) => date)
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([date, ofDay]) => ({ date, ...sums(ofDay) }))
