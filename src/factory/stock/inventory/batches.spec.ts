/*
 * Checks the days left and the expiry of a batch against a fixed local noon.
 */
import { expect, it } from 'vitest'
import { daysToExpiry, isExpired } from './batches'

const now = new Date('2027-01-02T12:00:00').getTime()
// The first date is 36 hours away, so 1.5 days round up to 2. A date without a time has 0 days
// left on that day but hasn't expired yet.
it.each([
  ['2027-01-04 00:00:00', 2, false],
  ['2027-01-02 11:50:00', 0, true],
  ['2027-01-02', 0, false],
  ['2027-01-01', 0, true],
  [null, undefined, false],
])('counts the days until %s', (expiry_date, days, expired) => {
  const batch = { id: 1, batch_no: 'A', quantity: 1, expiry_date }
  expect([daysToExpiry(batch, now), isExpired(batch, now)]).toEqual([days, expired])
})
