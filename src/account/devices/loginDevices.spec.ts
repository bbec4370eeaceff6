/*
 * Checks the wording of a device's last activity against a fixed noon, so results don't depend on
 * the real clock, and the grouping of devices by sign-out state.
 */
import { expect, it } from 'vitest'
import { groupDevices, sinceText, type LoginDevice } from './loginDevices'

// Units round down: 10:30 is 90 minutes before noon, so 1 hour; 21 November is 45 days back, past
// the 30-day limit, so its date appears.
it.each([
  ['2027-01-05 12:00:20', '刚刚'],
  ['2027-01-05 11:59:10', '刚刚'],
  ['2027-01-05 11:15:00', '45 分钟前'],
  ['2027-01-05T10:30:00', '1 小时前'],
  ['2027-01-03 11:00:00', '2 天前'],
  ['2026-11-21 12:00:00', '2026-11-21'],
  ['昨天', '-'],
  [undefined, '-'],
])('describes a device last active at %s as %s', (moment, text) => {
  expect(sinceText(moment, new Date('2027-01-05T12:00:00').getTime())).toBe(text)
})

it('lists a signed-out device as such, even if it is the current one', () => {
  const device = (id: number, fields: Partial<LoginDevice>) =>
    ({ id, is_current: false, ...fields }) as LoginDevice
  const thisDevice = device(1, { is_current: true, revoked_at: '2027-01-01' })
  const other = device(2, {})
  expect(groupDevices([thisDevice, other])).toEqual({
    current: undefined,
    others: [other],
    revoked: [thisDevice],
  })
})
