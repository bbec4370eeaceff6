import { groupBy } from '@/core/groupBy'

/**
 * Returns an object for each day, oldest first: its date and what `sums` calculates from the day's rows. Rows
 * without a date are left out.
 */
export const groupRowsByDay = <Row, Sums extends object>(
  rows: readonly Row[],
  dayOf: (row: Row) => string | null | undefined,
  sums: (rows: Row[]) => Sums,
) =>
  [...groupBy(rows, (row) => (dayOf(row) ?? '').slice(0, 10))]
    .filter(([date]) => date)
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([date, ofDay]) => ({ date, ...sums(ofDay) }))
