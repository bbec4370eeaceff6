/*
 * Checks the first and last day of each period against fixed dates.
 */
import { expect, it } from 'vitest'
import { daysOf } from './periods'

// 2027-01-03 is a Sunday, so its week begins that day; the Saturday before reaches back into 2026.
it.each([
  ['today', '2027-01-02', '2027-01-02'],
  ['thisWeek', '2027-01-03', '2027-01-03'],
  ['thisWeek', '2027-01-02', '2026-12-27'],
  ['thisMonth', '2027-02-28', '2027-02-01'],
  ['thisYear', '2027-02-28', '2027-01-01'],
] as const)('%s on %s begins on %s', (period, today, startDate) => {
  expect(daysOf(period, today)).toEqual({ startDate, endDate: today })
})

it('asks for no days in particular when all are wanted', () => {
  expect(daysOf('all', '2027-01-02')).toEqual({})
})
