/*
 * Checks the date sent for each period, and that a week begins on Monday.
 */
import { expect, it } from 'vitest'
import { presentPeriod } from './periods'

// The Monday of this Sunday's week lies in the previous year.
it.each([
  ['day', '2027-01-03'],
  ['week', '2026-12-28'],
  ['month', '2027-01'],
  ['year', '2027'],
] as const)('on a Sunday, requests the current %s as %s', (period, date) => {
  expect(presentPeriod(period, new Date('2027-01-03T23:30:00'))).toEqual({ period, date })
})

it('on a Monday, identifies the week by that day', () => {
  expect(presentPeriod('week', new Date('2027-01-04T00:00:00')).date).toBe('2027-01-04')
})
