/*
 * Checks that `serviceNow` makes up for a wrong device clock and stops once that clock is put
 * right. Fake timers set the device's time before and after a response. The correction is module
 * state that outlives a test, so each test calls `learnServiceTime` first.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { usesEntryTime, learnServiceTime, serviceNow } from './clock'

const DAY = 86_400_000
const noon = Date.parse('2027-01-15T12:00:00+08:00')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// In the fourth row the clock goes back 23 hours after the measurement, beyond the one-minute
// tolerance, so the correction of minus one day no longer applies.
it.each([
  ['a day ahead', noon + DAY, noon + 2 * DAY, noon + DAY],
  ['a day behind', noon - DAY, noon, noon + DAY],
  ['half a minute ahead', noon + 30_000, noon + DAY, noon + DAY],
  ['a day ahead until it is put right', noon + DAY, noon + 3_600_000, noon + 3_600_000],
  ['at its beginning until it is put right', 0, noon + DAY, noon + DAY],
])('uses the service’s time on a phone whose clock was %s', (_, phone, later, expected) => {
  vi.setSystemTime(phone)
  learnServiceTime(String(noon))
  expect(Math.abs(serviceNow() - noon)).toBeLessThan(60_000)
  vi.setSystemTime(later)
  expect(serviceNow()).toBe(expected)
})

it('corrects the clock by the standard date header, but promises nothing about late entries', () => {
  vi.setSystemTime(noon + DAY)
  learnServiceTime(String(noon))
  expect(usesEntryTime()).toBe(true)
  learnServiceTime(null, new Date(noon + 3_600_000).toUTCString())
  expect(serviceNow()).toBe(noon + 3_600_000)
  expect(usesEntryTime()).toBe(false)
})
