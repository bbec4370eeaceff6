/*
 * Replays steps between pages and checks where "back" leads. Origins are kept in session storage,
 * while the home page is read from local storage.
 */
import { beforeEach, expect, it } from 'vitest'
import {
  peekNavigationOrigin,
  popNavigationOrigin,
  recordNavigationOrigin,
  storedHomePath,
} from './navigation'

const place = (fullPath: string) => ({ fullPath, path: fullPath.split('?')[0]! })
/**
 * Takes the pages in the order of travel; the function under test expects the target first.
 */
const go = (from: string, to: string) => recordNavigationOrigin(place(to), place(from))
const HOME = '/factory/dashboard'

beforeEach(() => {
  sessionStorage.clear()
  localStorage.clear()
})

it('leads back page by page, and never in a circle', () => {
  go(HOME, '/factory/staff')
  go('/factory/staff', '/factory/salary-center?tab=2')

  const first = popNavigationOrigin('/factory/salary-center?tab=2', HOME)
  expect(first).toBe('/factory/staff')
  // Reports the return itself, as the router would. It must not make the salary page the origin of
  // the staff page.
  go('/factory/salary-center?tab=2', first)

  const second = popNavigationOrigin('/factory/staff', '/home')
  expect(second).toBe(HOME)
  go('/factory/staff', second)
  expect(popNavigationOrigin(HOME, '/home')).toBe('/home')
})

it('keeps the origin when the user returns without the back arrow', () => {
  go(HOME, '/factory/staff')
  // The dashboard is already the origin of the staff page, so this reverse step isn't recorded.
  go('/factory/staff', HOME)
  expect(peekNavigationOrigin(HOME, 'none')).toBe('none')
  expect(peekNavigationOrigin('/factory/staff', 'none')).toBe(HOME)
})

it('leads back from a page without passing through its earlier months', () => {
  go(HOME, '/factory/reports')
  go('/factory/reports', '/factory/reports?month=2026-12')
  // Each address of the same page inherits the origin of the one before, here the dashboard.
  go('/factory/reports?month=2026-12', '/factory/reports?month=2026-11&tab=sales')
  expect(popNavigationOrigin('/factory/reports?month=2026-11&tab=sales', 'none')).toBe(HOME)
})

it('records only navigation between two factory pages', () => {
  go('/home', HOME)
  go(HOME, HOME)
  expect(peekNavigationOrigin(HOME, 'none')).toBe('none')
})

it.each([
  ['{"id":1,"role":"boss"}', '{"id":7}', HOME],
  ['null', '{"id":7,"factory_id":1,"factory_role":"worker"}', '/factory/worker-home'],
  ['{broken', '{"id":7}', '/home'],
])('reads the home page from storage: %s', (factoryInfo, userInfo, home) => {
  // Unreadable JSON counts as absent, so the third case falls back to a user without a factory.
  Object.assign(localStorage, { factoryInfo, userInfo })
  expect(storedHomePath()).toBe(home)
})
