/*
 * Checks both edges of the 30-day window against a fixed today, so the results don't depend on the
 * clock. The last day itself still counts as expiring soon.
 */
import { expect, it } from 'vitest'
import { daysUntil, isExpiringSoon } from './contractFacts'

it.each([
  ['2027-01-31', 30, true],
  ['2027-02-01', 31, false],
  ['2027-01-01', 0, true],
  ['2026-12-31', -1, false],
])('on January 1, a contract until %s has %i days left', (end, days, soon) => {
  expect(daysUntil(end, '2027-01-01')).toBe(days)
  expect(isExpiringSoon(end, '2027-01-01')).toBe(soon)
})

it('a contract without an end never expires', () => {
  expect(isExpiringSoon('')).toBe(false)
  expect(isExpiringSoon(null)).toBe(false)
})
