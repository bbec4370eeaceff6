/*
 * Checks the first and last days of periods against a fixed today, so the results don't depend on
 * when the tests run.
 */
import { expect, it } from 'vitest'
import { daysOfPeriod } from './periods'

// 2027-01-03 is a Sunday, so its week began in the old year, and the next day starts a new one.
it.each([
  ['2027-01-03', 'yesterday', '2027-01-02', '2027-01-02'],
  ['2027-01-03', 'week', '2026-12-28', '2027-01-03'],
  ['2027-01-04', 'week', '2027-01-04', '2027-01-04'],
  ['2027-03-31', 'month', '2027-03-01', '2027-03-31'],
  ['2027-01-04', 'lastMonth', '2026-12-01', '2026-12-31'],
  ['2028-03-31', 'lastMonth', '2028-02-01', '2028-02-29'],
  ['2027-02-28', 'year', '2027-01-01', '2027-02-28'],
] as const)('on %s, “%s” is from %s to %s', (today, period, start, end) => {
  expect(daysOfPeriod(period, today)).toEqual({ start, end })
})
