/*
 * Sends visitors through the application's routes and guards in memory and compares the address
 * where they end. `enter` prepares the stores, then the router and its guards; `arrive` opens one
 * address with them and returns the final one. The stubs that `enter` puts into the stores answer
 * requests for rights and settings from the visitor's data, and the tests of a silent service
 * replace them with promises that never settle. Tests of history and lost rights keep the router,
 * to change the user between navigations.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter, type RouteRecordRaw } from 'vue-router'
import type { UserInfo } from '@/core/model/user'
import { forgetStores } from '@/core/stores/defineStore'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { typing } from '@/core/typing'
import { guardNavigation } from './guards'
import { shouldShowFactoryBack, tabsForUser } from './navigation'
import { appRoutes } from './routes'

// Scrolling continues after each navigation, longer than these tests run.
vi.mock('./scroll')

/**
 * Paths, metadata and redirects stay as they are, at each level of children. Only components are
 * replaced, so that navigation loads no screens.
 */
const withoutScreens = (routes: readonly RouteRecordRaw[]): RouteRecordRaw[] =>
  routes.map(
    (route) =>
      ({
        ...route,
        ...(route.component && { component: { render: () => null } }),
        ...(route.children && { children: withoutScreens(route.children) }),
      }) as RouteRecordRaw,
  )

interface Visitor {
  /**
   * Left out, the visitor is signed out. With null there is a token but no user, which `authGuard`
   * sends to "/login".
   */
  user?: UserInfo | null
  permissions?: string[]
  config?: Record<string, string>
}

/** Creates a router with the application's routes and guards for this user. */
function enter({ user, permissions = [], config = {} }: Visitor = {}) {
  // Must come before the stores are used: the guards look them up again and have to find the
  // instances that are filled below.
  forgetStores()
  const store = useUserStore()
  if (user !== undefined) {
    store.token = 'token'
    store.userInfo = user
    if (user?.factory_id) store.factoryInfo = { id: user.factory_id, role: user.factory_role }
  }
  // Rights arrive only when a guard asks for them. A worker with "member_mgmt" is first refused
  // "/factory/staff", then admitted by the second check in `factoryGuard`.
  store.fetchPermissions = async () => (store.permissions = permissions)
  const factory = useFactoryStore()
  factory.loadConfig = async () => void (factory.config = config)

  const router = createRouter({
    history: createMemoryHistory(),
    routes: withoutScreens(appRoutes),
    sensitive: true,
  })
  guardNavigation(router)
  return { router, store }
}

/** Opens an address as this user and returns the address after all redirects. */
async function arrive(path: string, visitor?: Visitor) {
  const { router } = enter(visitor)
  await router.push(path)
  return router.currentRoute.value.fullPath
}

/**
 * The account's role is the same for all members. The expected pages differ only by
 * `factory_role`.
 */
const member = (factory_role: UserInfo['factory_role']): UserInfo => ({
  id: 2,
  role: 'worker',
  factory_id: 1,
  factory_role,
})
const independent: UserInfo = { id: 1, role: 'independent' }
/**
 * Both settings are needed for a redirect: with `dispatch_enabled` "0", a case below stays on the
 * reporting page.
 */
const dispatching = { production_mode: 'dispatch', dispatch_enabled: '1' }

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

it('opens a manager’s pages by the last known rights while the service doesn’t respond', async () => {
  const { router, store } = enter({ user: member('manager') })
  store.permissions = ['member_mgmt']
  // Never settles, so a guard that awaited it would hang the navigation and the test would time
  // out.
  store.fetchPermissions = () => new Promise(() => undefined)
  for (const path of ['/factory/staff', '/factory/dashboard']) {
    await router.push(path)
    expect(router.currentRoute.value.path).toBe(path)
  }
})

it('opens a worker’s pages by the known production mode while the service doesn’t respond', async () => {
  const { router } = enter({ user: member('worker') })
  const factory = useFactoryStore()
  // The known mode already matches the page, so `productionModeGuard` admits the worker before
  // awaiting the settings.
  factory.config = { production_mode: 'active' }
  factory.loadConfig = () => new Promise(() => undefined)
  await router.push('/factory/group-report')
  expect(router.currentRoute.value.path).toBe('/factory/group-report')
})

it('doesn’t redirect because of an old copy of the factory’s settings', async () => {
  // Without the flag, the same settings lead this worker to "/factory/worker-dispatch", as a case
  // below shows.
  const old = { ...dispatching, degraded: true as never }
  expect(await arrive('/factory/group-report', { user: member('worker'), config: old })).toBe(
    '/factory/group-report',
  )
})

describe('the home page', () => {
  // The tests of this block share these visitors. A director appears twice, because the right to
  // see reports moves the home page from "/factory/work" to the dashboard.
  const people: Array<[string, Visitor, home: string]> = [
    ['an independent worker', { user: independent }, '/home'],
    ['an operator without a factory', { user: { id: 9, role: 'admin', admin_role: 'super_admin' } }, '/home'],
    ['the boss', { user: member('boss') }, '/factory/dashboard'],
    ['a worker', { user: member('worker') }, '/factory/worker-home'],
    ['an admin', { user: member('admin') }, '/factory/worker-home'],
    ['a manager', { user: member('manager') }, '/factory/dashboard'],
    ['finance', { user: member('finance') }, '/factory/dashboard'],
    ['an inspector', { user: member('inspector') }, '/factory/work'],
    ['a warehouse keeper', { user: member('warehouse') }, '/factory/work'],
    ['a director', { user: member('director') }, '/factory/work'],
    [
      'a director who may see reports',
      { user: member('director'), permissions: ['factory.reports.view'] },
      '/factory/dashboard',
    ],
  ]

  it.each(people)('of %s replaces every page that they may not open', async (_, visitor, home) => {
    const refused = ['/', '/home', '/records', '/factory/dashboard', '/factory/worker-home', '/factory/roles']
    for (const path of [...refused, '/promoter/team', '/nowhere']) {
      const end = await arrive(path, visitor)
      // Either the page itself, or the user's home page.
      expect([home, path], path).toContain(end)
    }
    // Checked separately, because the loop would also accept a visitor who stays on "/".
    expect(await arrive('/', visitor)).toBe(home)
  })

  it('is reached without endless redirects from every address', async () => {
    // The root's own path is dropped before a child's, or "/" and "home" would give "//home".
    const paths = appRoutes.flatMap(({ path, children }) => [
      path,
      ...(children ?? []).map((child) => `${path === '/' ? '' : path}/${child.path}`),
    ])
    for (const [, visitor] of people) {
      // One router serves all addresses of a visitor, so each navigation starts where the previous
      // one ended. Addresses with a parameter are skipped, as there is no value to put in.
      const { router } = enter(visitor)
      // Endless redirects are rejected.
      for (const path of paths.filter((each) => !each.includes(':'))) await router.push(path)
    }
  })

  it.each(people)('of %s has a tab and no back arrow', (_, visitor, home) => {
    const { store } = enter(visitor)
    // Set directly, because no navigation runs here that would request the rights.
    store.permissions = visitor.permissions ?? []
    expect(tabsForUser(store)[0]!.to).toBe(home)
    expect(shouldShowFactoryBack(home, store)).toBe(false)
  })
})

it.each([
  ['worker', '/factory/worker-home'],
  ['inspector', '/factory/work'],
] as const)(
  'leads a new %s back past pages that are now closed, without going round in circles',
  async (role, home) => {
    const { router, store } = enter({ user: independent })
    for (const path of ['/help', '/home', '/records']) await router.push(path)
    // Joining a factory closes "/home" and "/records", which are already in the history, but not
    // "/help".
    store.setFactoryInfo({ id: 1, role })
    await router.push('/factory/mine')

    // The history is "/help", "/home", "/records", "/factory/mine". The first two steps back each
    // turn a closed entry into the member's home page, and the third reaches "/help".
    const seen: string[] = []
    // These addresses only name the entry that each step meets.
    for (const _ of ['/records', '/home', '/help']) {
      router.back()
      // `router.back()` returns nothing to await, and the second step ends on the same path as the
      // first, so there is no change to wait for.
      await new Promise((resolve) => setTimeout(resolve, 20))
      seen.push(router.currentRoute.value.path)
    }
    expect(seen).toEqual([home, home, '/help'])
  },
)

it('closes a page whose right was taken away only once nothing typed is lost by it', async () => {
  const { router, store } = enter({ user: member('manager') })
  await router.push('/factory/dashboard')
  // Holds the action that the guards postpone, so that the test decides when typing ends.
  let finishTyping = () => {}
  const afterwards = vi
    .spyOn(typing, 'whenNothingTyped')
    .mockImplementation((act) => void (finishTyping = act))
  store.setFactoryInfo({ id: 1, role: 'worker' })
  // Gives the watcher time to react. Without this pause, the next check would pass even if the
  // page were about to close.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(router.currentRoute.value.path).toBe('/factory/dashboard')
  finishTyping()
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/factory/worker-home'))
  // `typing` is shared by the whole module, so later tests would otherwise keep the replacement.
  afterwards.mockRestore()
})

it('replaces the history entry also when a guard redirects', async () => {
  const { router } = enter({ user: member('inspector') })
  for (const path of ['/help', '/family']) await router.push(path)
  // The inspector's redirect must take over the entry of "/family". If it added one, the step back
  // would end at "/family" and not at "/help".
  await router.replace('/factory/worker-home')
  expect(router.currentRoute.value.path).toBe('/factory/work')
  router.back()
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/help'))
})

// Each case has a label, the address opened, the visitor and the final address with its query.
// Redirects can follow one another: "/promoter/team" first leads to "/home", and from there a
// signed-out visitor is sent to "/login". No guard returns the targets of "/admin/errors" and
// "/factory/profit", so these come from the routes themselves.
it.each<[string, string, Visitor, string]>([
  ['signed out', '/factory/dashboard', {}, '/login'],
  ['signed out on a switched-off page', '/promoter/team', {}, '/login'],
  ['signed out on a public page', '/share?ref=a', {}, '/share?ref=a'],
  ['a session token without a user', '/home', { user: null }, '/login'],
  ['an ordinary user on the operators’ page', '/admin', { user: independent }, '/home'],
  [
    'an operator',
    '/admin/errors',
    { user: { ...independent, admin_role: 'super_admin' } },
    '/admin?tab=errors',
  ],
  ['another spelling of a switched-off page', '/Promoter', { user: independent }, '/home'],
  [
    'the boss on a switched-off page',
    '/factory/supplier-invite-codes/',
    { user: member('boss') },
    '/factory/dashboard',
  ],
  ['a member on a page outside both layouts', '/family', { user: member('worker') }, '/family'],
  ['the boss on the personal ledger', '/factory/bill', { user: member('boss') }, '/factory/dashboard'],
  ['a worker on the personal ledger', '/factory/bill', { user: member('worker') }, '/factory/bill'],
  ['a role without access', '/factory/staff', { user: member('manager') }, '/factory/dashboard'],
  [
    'a permission instead of the role',
    '/factory/staff',
    { user: member('worker'), permissions: ['member_mgmt'] },
    '/factory/staff',
  ],
  [
    'the older name of a permission',
    '/factory/leave',
    { user: member('manager'), permissions: ['leave_approve'] },
    '/factory/leave',
  ],
  [
    'a team leader on the reporting page of workers',
    '/factory/group-report',
    { user: member('leader') },
    '/factory/group-report',
  ],
  ['a user without a factory', '/factory/worker-home', { user: independent }, '/home'],
  [
    'a page of the other production mode',
    '/factory/group-report',
    { user: member('worker'), config: dispatching },
    '/factory/worker-dispatch?modeChanged=dispatch',
  ],
  [
    'a factory with dispatching switched off',
    '/factory/group-report',
    { user: member('worker'), config: { ...dispatching, dispatch_enabled: '0' } },
    '/factory/group-report',
  ],
  [
    'a user who must still bind a phone',
    '/home',
    { user: { ...independent, requires_phone_bind: 1, phone_bound: 0 } },
    '/account-security?from=login&action=bind-phone',
  ],
  [
    'a former address',
    '/factory/profit',
    { user: member('boss') },
    '/factory/reports?group=finance&tab=profit',
  ],
])('redirects or admits %s: %s', async (_, path, visitor, end) => {
  expect(await arrive(path, visitor)).toBe(end)
})
