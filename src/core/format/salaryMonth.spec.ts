/*
 * Checks that the salary month follows the date in China while the device is in another time zone,
 * and which texts the month picker accepts.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { currentSalaryMonth, salaryMonthPickerValue } from './salaryMonth'

beforeEach(() => void vi.stubEnv('TZ', 'America/New_York'))
afterEach(() => void vi.unstubAllEnvs())

// China is eight hours ahead of UTC, so 15:59Z is 23:59 on 31 January there, and a minute later
// February begins.
it.each([
  ['2025-01-31T15:59:00Z', '2025-01'],
  ['2025-01-31T16:00:00Z', '2025-02'],
  ['2025-12-31T20:00:00Z', '2026-01'],
])('at %s, the salary month is %s, whatever the device’s time zone', (moment, month) => {
  // Proves that the stubbed time zone is in effect: midnight UTC on 1 February is still 31 January
  // in New York. Otherwise the test could pass without testing anything.
  expect(new Date('2025-02-01T00:00:00Z').getDate()).toBe(31)
  expect(currentSalaryMonth(new Date(moment))).toBe(month)
})

it('opens the picker at the given month, or at the current one if that is invalid', () => {
  vi.useFakeTimers({ now: new Date('2026-05-10T12:00:00Z') })
  expect(salaryMonthPickerValue('2024-07')).toEqual(['2024', '07'])
  for (const none of ['', '2024-7', '2024-00', '2024-13', '2024-07-01'])
    expect(salaryMonthPickerValue(none)).toEqual(['2026', '05'])
  vi.useRealTimers()
})
