/*
 * Checks the name and platform read from user agents, and that the generated device id survives in
 * localStorage from one sign-in to the next.
 */
import { beforeEach, expect, it } from 'vitest'
import { describeDevice } from './device'
import { deviceName, devicePlatform } from '@/core/model/deviceName'

beforeEach(() => localStorage.clear())

// Tokens overlap: the Edge row also contains Chrome and Safari, and the iPhone row contains Mac OS
// X, so the order of recognition matters.
it.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) Safari/604.1', 'iPhone', 'ios'],
  ['Mozilla/5.0 (Linux; Android 9; Redmi 7A) Chrome/120.0 Mobile Safari/537.36', 'Android Device', 'android'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64) Chrome/120.0 Safari/537.36 Edg/120.0', 'Edge on Windows', 'web'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Version/17.0 Safari/605.1.15', 'Safari on Mac', 'web'],
  ['', 'Browser on OS', 'web'],
])('names the device of %s', (userAgent, name, platform) => {
  expect([deviceName(userAgent), devicePlatform(userAgent)]).toEqual([name, platform])
})

it('keeps the same device id at every sign-in', () => {
  const { device_id: id } = describeDevice()
  // The random part is cut to eight base-36 characters but can be shorter.
  expect(id).toMatch(/^dev_\d+_[0-9a-z]{1,8}$/)
  expect(describeDevice().device_id).toBe(id)
})
