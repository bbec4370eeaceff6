/*
 * Checks the wording of elapsed times, first against a given moment, then against the service's
 * time.
 */
import { expect, it, vi } from 'vitest'
import { learnServiceTime } from '../clock'
import { formatRelativeTime } from './relativeTime'

// Minutes are rounded down: at 12:01:00, 11:30:59 is 30 minutes and 1 second ago. A moment in the
// future counts as just now.
it.each([
  ['', ''],
  ['2027-01-05 12:00:30', '刚刚'],
  ['2027-01-05 13:00:00', '刚刚'],
  ['2027-01-05 11:30:59', '30分钟前'],
  ['2027-01-04 12:30:00', '23小时前'],
  ['2027-01-04 06:05:00', '昨天 06:05'],
  ['2027-01-02 08:05:00', '1/2 08:05'],
  ['2026-12-02 08:05:00', '2026/12/2'],
])('formats "%s" as "%s"', (moment, text) => {
  expect(formatRelativeTime(moment, new Date('2027-01-05T12:01:00'))).toBe(text)
})

it('measures from the service’s time if the device’s clock is wrong', () => {
  // The device is a day ahead. By its own clock, 24.5 hours would have passed and the text would
  // begin with "昨天".
  vi.useFakeTimers({ now: new Date('2027-01-06T12:00:00'), toFake: ['Date'] })
  learnServiceTime(String(Date.parse('2027-01-05T12:00:00')))
  expect(formatRelativeTime('2027-01-05 11:30:00')).toBe('30分钟前')
  learnServiceTime(String(Date.now()))
  vi.useRealTimers()
})
