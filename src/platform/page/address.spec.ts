/*
 * Covers the address functions for both build targets, passing the target explicitly and replacing
 * `window` with a stub whose location methods only record their calls. Opening, resolving and
 * reading the current route are checked, then the rule for which paths count as the application's
 * own.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { currentAppPath, hardNavigate, isAppPath, resolveAppUrl } from './address'

const location = { pathname: '/home', hash: '', assign: vi.fn(), replace: vi.fn(), reload: vi.fn() }

// The mocks in `location` are shared by the tests, so their recorded calls must be cleared too.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.clearAllMocks()
})

it.each([
  ['/login', 'android', '/login', '/login'],
  ['/login', 'harmony', '#/login', './login'],
  ['//elsewhere.example/a', 'harmony', '//elsewhere.example/a', '//elsewhere.example/a'],
  ['https://elsewhere.example', 'harmony', 'https://elsewhere.example', 'https://elsewhere.example'],
] as const)('opens and resolves %s in the %s build', (path, target, route, file) => {
  vi.stubGlobal('window', { location })
  // No router history is connected here, so `withoutBackSteps` calls back synchronously and the
  // calls can be checked without waiting.
  expect(hardNavigate(path, { target })).toBe(route)
  expect(location.assign).toHaveBeenCalledWith(route)
  expect(location.reload).toHaveBeenCalledTimes(route.startsWith('#') ? 1 : 0)
  expect(resolveAppUrl(path, target)).toBe(file)
})

it('loads nothing without an address', () => {
  vi.stubGlobal('window', { location })
  expect(hardNavigate(undefined)).toBe('')
  expect(location.assign).not.toHaveBeenCalled()
})

it.each([
  ['#/factory/records?id=9', '/factory/records'],
  ['', ''],
])('reads the current route from "%s" in the HarmonyOS build', (hash, path) => {
  // The pathname stays "/home", which shows that the two builds read different parts of the
  // address.
  vi.stubGlobal('window', { location: { ...location, hash } })
  expect(currentAppPath('harmony')).toBe(path)
  expect(currentAppPath('android')).toBe('/home')
})

it('accepts no address of another host as a path of the application', () => {
  const addresses = [
    '/factory/sales?id=9',
    '/',
    '//elsewhere.example',
    '/\\elsewhere.example',
    'factory/sales',
    '',
  ]
  expect(addresses.filter(isAppPath)).toEqual(['/factory/sales?id=9', '/'])
})
