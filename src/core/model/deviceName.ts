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

/** The device's name in the list of signed-in devices: "iPhone" or, for a computer, "Chrome on Windows". */
export function deviceName(userAgent: string): string {
  const browser = firstMatch(BROWSERS, userAgent) ?? 'Browser'
  const system = firstMatch(SYSTEMS, userAgent) ?? 'OS'
  return firstMatch(DEVICES, userAgent) ?? `${browser} on ${system}`
}

/** The operating system of a phone or tablet; "web" for all other devices. */
export function devicePlatform(userAgent: string): 'android' | 'ios' | 'web' {
  if (/android/i.test(userAgent)) return 'android'
  return /iphone|ipad|ios/i.test(userAgent) ? 'ios' : 'web'
}
