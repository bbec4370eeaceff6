import { localStore } from '@/platform/device/storage'

const DEVICES = [
  [/iphone/i, 'iPhone'],
  [/ipad/i, 'iPad'],
  [/android/i, 'Android Device'],
] as const
const BROWSERS = [
  [/edg/i, 'Edge'],
  [/chrome/i, 'Chrome'],
  [/firefox/i, 'Firefox'],
  [/safari/i, 'Safari'],
] as const
const SYSTEMS = [
  [/windows/i, 'Windows'],
  [/mac/i, 'Mac'],
  [/linux/i, 'Linux'],
] as const

type Names = ReadonlyArray<readonly [RegExp, string]>
const firstMatch = (names: Names, text: string) => names.find(([pattern]) => pattern.test(text))?.[1]

/** The name under which this device stands in the list of signed-in devices. */
export function deviceName(userAgent: string): string {
  const browser = firstMatch(BROWSERS, userAgent) ?? 'Browser'
  const system = firstMatch(SYSTEMS, userAgent) ?? 'OS'
  return firstMatch(DEVICES, userAgent) ?? `${browser} on ${system}`
}

export function devicePlatform(userAgent: string): 'android' | 'ios' | 'web' {
  if (/android/i.test(userAgent)) return 'android'
  return /iphone|ipad|ios/i.test(userAgent) ? 'ios' : 'web'
}

/** Made once and kept, so that signing in again is the same device in that list. */
function deviceId(): string {
  const kept = localStore.get('tlx_device_id')
  if (kept) return kept
  const made = `dev_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`
  localStore.set('tlx_device_id', made)
  return made
}

export const describeDevice = () => ({
  device_id: deviceId(),
  device_name: deviceName(navigator.userAgent),
  platform: devicePlatform(navigator.userAgent),
})
