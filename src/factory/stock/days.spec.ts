/*
 * Checks `usualDays` at the edges of the calendar: a Sunday whose week began in the previous year,
 * a Monday, and last months that cross a year or end on a leap day.
 */
import { expect, it } from 'vitest'
import { usualDays } from './days'

it.each([
  ['2027-01-03', '本周', '2026-12-28', '2027-01-03'],
  ['2027-01-04', '本周', '2027-01-04', '2027-01-04'],
  ['2027-01-04', '上月', '2026-12-01', '2026-12-31'],
  ['2028-03-31', '上月', '2028-02-01', '2028-02-29'],
])('on %s, %s is from %s to %s', (today, name, start, end) => {
  expect(usualDays(today)[name]).toEqual({ start, end })
})
