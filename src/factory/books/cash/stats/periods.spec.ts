import { expect, it } from 'vitest'
import { presentPeriod } from './periods'

it.each([
  ['day', '2027-01-03'],
  ['week', '2026-12-28'],
  ['month', '2027-01'],
  ['year', '2027'],
] as const)('on a Sunday, this %s is asked for as %s', (period, date) => {
  expect(presentPeriod(period, new Date('2027-01-03T23:30:00'))).toEqual({ period, date })
})

it('a week is named by its Monday on the Monday itself', () => {
  expect(presentPeriod('week', new Date('2027-01-04T00:00:00')).date).toBe('2027-01-04')
})
