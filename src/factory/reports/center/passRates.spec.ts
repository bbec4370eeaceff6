/*
 * Checks the rounding of monthly pass rates and the lower end of their axis.
 */
import { expect, it } from 'vitest'
import { passRateOf, passRateSpan } from './passRates'

// For 71.5, 69.5 is rounded down to 65; for 1.5, the result of -5 is raised to 0.
it.each([
  [[99.1, 96.4, 93], 80],
  [[90, 71.5], 65],
  [[1.5], 0],
])('shows pass rates of %j on an axis from %d', (rates, from) => {
  expect(passRateSpan(rates)).toEqual([from, 100])
})

it('counts a month without checks as free of defects', () => {
  expect(passRateOf({ month: '2027-01', total_qty: 0, fail_qty: 0 })).toBe(100)
  expect(passRateOf({ month: '2027-02', total_qty: 300, fail_qty: 10 })).toBe(96.7)
})
