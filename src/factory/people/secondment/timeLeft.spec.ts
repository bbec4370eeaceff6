/*
 * Checks the days left, their text and their colour together, against a fixed time.
 */
import { expect, it } from 'vitest'
import { daysLeft, timeLeftText, urgency } from './timeLeft'

/**
 * At 07:30, March 7 begins in 40.5 hours, which rounds up to 2 days.
 */
const now = Date.parse('2027-03-05T07:30:00')
it.each([
  ['2027-03-07', '剩余 2 天', 'bad'],
  ['2027-03-10T00:00:00', '剩余 5 天', 'warn'],
  ['2027-03-15', '剩余 10 天', 'info'],
  ['2027-03-05', '已到期', 'bad'],
  ['2027-03-01', '已到期', 'bad'],
])('on the morning of March 5, a secondment until %s reads "%s"', (end_date, text, tone) => {
  const days = daysLeft({ end_date }, now)!
  expect([timeLeftText(days), urgency(days)]).toEqual([text, tone])
})
