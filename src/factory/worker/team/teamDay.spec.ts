/*
 * Checks the rounding of the report rate and the limits between the forms of a notice's age.
 */
import { expect, it } from 'vitest'
import { announcedText, reportRate } from './teamDay'

// 3 of 7 is 42.86 percent, which rounds to 43.
it.each([
  [{ member_count: 7, reported_count: 3 }, 43],
  [{ member_count: 0, reported_count: 0 }, 0],
  [undefined, 0],
])('with %j, the report rate is %i percent', (stats, rate) => expect(reportRate(stats)).toBe(rate))

// The first notice is 59 seconds old, the last 48 hours, past the one-day limit.
it.each([
  ['2027-03-07 11:59:01', '刚刚'],
  ['2027-03-07 11:59', '1分钟前'],
  ['2027-03-07 10:59', '1小时前'],
  ['2027-03-05 12:00', '3月5日'],
])('at noon, a notice published at %s shows %s', (moment, text) =>
  expect(announcedText(moment, new Date('2027-03-07T12:00'))).toBe(text),
)
