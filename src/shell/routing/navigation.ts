import type { RouteLocationNormalized, Router } from 'vue-router'
import type { UserInfo, FactoryInfo } from '@/core/model/user'
import { localStore, sessionStore } from '@/platform/device/storage'
import type { IconName } from '@/ui/page/AppIcon.vue'
import { mayOpenPage, dashboardAccess, type Member, workerHomeAccess } from './access'

/** Home page of the boss, managers and finance. */
export const DASHBOARD = '/factory/dashboard'
/** Home page of workers and admins. Other members, such as inspectors, have "/factory/work". */
export const WORKER_HOME = '/factory/worker-home'
export const ACCOUNT_SECURITY = '/account-security'
/** Where users replace a password that another person has set. */
export const CHANGE_PASSWORD = `${ACCOUNT_SECURITY}?from=login&action=change-pwd`

/**
 * The user's home page, for tabs and back arrows; without a user, that of independent workers. Always a page
 * that the user may open, so that no guard redirects from it.
 */
export function homePathForUser(user?: Member): string {
  if (user?.isBoss) return DASHBOARD
  if (!user?.hasFactory) return '/home'
  if (mayOpenPage(workerHomeAccess, user)) return WORKER_HOME
  return mayOpenPage(dashboardAccess, user) ? DASHBOARD : '/factory/work'
}

/**
 * The home page according to stored data, for code that runs without the stores. Guards may redirect from it.
 */
export function storedHomePath(): string {
  const user = localStore.getJson<UserInfo>('userInfo')
  const factory = localStore.getJson<FactoryInfo>('factoryInfo')
  if ((factory?.role || user?.factory_role) === 'boss') return DASHBOARD
  return user?.factory_id || factory?.id ? WORKER_HOME : '/home'
}

/** Whether there is a previous page of this application. */
export function hasRouterBackEntry(router: Router): boolean {
  return Boolean(router.options.history.state.back)
}

/** Goes back, or to the home page if there is no previous page. Returns which of the two it did. */
export function navigateBackOrHome(router: Router, home = storedHomePath()): 'back' | 'replace' {
  if (hasRouterBackEntry(router)) {
    router.back()
    return 'back'
  }
  void router.replace(home || '/home')
  return 'replace'
}

export interface TabItem {
  name: string
  icon: IconName
  /** Absent for the home tab of a factory, which depends on the person. */
  to?: string
  isDynamic?: boolean
  aria: string
}

const homeTab: TabItem = { name: '首页', icon: 'home', isDynamic: true, aria: '首页' }
const factoryMineTab: TabItem = { name: '我的', icon: 'user', to: '/factory/mine', aria: '我的' }

export const independentTabs: TabItem[] = [
  { name: '记工', icon: 'home', to: '/home', aria: '记工' },
  { name: '账本', icon: 'wallet', to: '/bill', aria: '账本' },
  { name: '我的', icon: 'user', to: '/mine', aria: '我的' },
]
/** Tabs of all members of a factory except the boss. `tabsForUser` adds the address of the home tab. */
export const factoryMemberTabs: TabItem[] = [
  homeTab,
  { name: '账本', icon: 'wallet', to: '/factory/bill', aria: '个人账本' },
  factoryMineTab,
]
/** The boss's tabs. `tabsForUser` adds the address of the home tab. */
export const bossTabs: TabItem[] = [homeTab, factoryMineTab]

/** The user's tabs. The home tab leads to the home page that the user may open. */
export function tabsForUser(user: Member): TabItem[] {
  if (!user.isBoss && !user.hasFactory) return independentTabs
  const home = homePathForUser(user)
  return (user.isBoss ? bossTabs : factoryMemberTabs).map((tab) =>
    tab.isDynamic ? { ...tab, to: home } : tab,
  )
}

/** Whether a page has no tab of its own, and therefore needs a back arrow. */
const hasNoTab = (path: string, tabs: TabItem[]) => !tabs.some(({ to }) => to === path)

/** Whether a page for independent workers shows a back arrow, because it has no tab. */
export const shouldShowIndependentBack = (path: string) => hasNoTab(path, independentTabs)
/** Whether a factory page shows a back arrow, because it has no tab for this user. */
export const shouldShowFactoryBack = (path: string, user: Member) => hasNoTab(path, tabsForUser(user))

/** The path of the layout around a page, if any. It stays mounted while its pages change. */
export const layoutOf = ({ matched }: RouteLocationNormalized) =>
  ['/', '/factory'].find((path) => path === matched[0]?.path)

/** Whether a route is a signed-in page outside both layouts. */
export const isStandaloneRoute = (route: RouteLocationNormalized) =>
  Boolean(route.name) && !route.meta.public && !layoutOf(route)

/** Whether a page outside both layouts shows the tabs: all signed-in pages but those for operators. */
export const showsStandaloneTabBar = ({ meta }: RouteLocationNormalized) => !meta.public && !meta.adminOnly

const ORIGINS = 'tlx_navigation_context'
type Place = Pick<RouteLocationNormalized, 'path' | 'fullPath'>

const readOrigins = () => sessionStore.getJson<Record<string, string>>(ORIGINS) ?? {}

/** The last step back. It isn't recorded as a new origin, or "back" would alternate between two pages. */
let lastReturn: { from: string; to: string } | undefined

/** Remembers from which factory page another one was opened, so that "back" returns there. */
export function recordNavigationOrigin(target: Place, current: Place) {
  const previousReturn = lastReturn
  lastReturn = undefined
  const [to, from] = [target.fullPath, current.fullPath]
  if (to === from || ![target, current].every(({ path }) => path.startsWith('/factory/'))) return
  const origins = readOrigins()
  if (origins[from] === to || (previousReturn?.from === from && previousReturn.to === to)) return
  // Another tab or month of the same page keeps that page's origin.
  const origin = target.path === current.path ? origins[from] : from
  if (origin) sessionStore.setJson(ORIGINS, { ...origins, [to]: origin })
}

/** The page from which this one was opened, or `fallback` if unknown. */
export const peekNavigationOrigin = (fullPath: string, fallback: string) =>
  readOrigins()[fullPath] ?? fallback

/** Returns the page from which this one was opened, and forgets it. Returns `fallback` if it is unknown. */
export function popNavigationOrigin(fullPath: string, fallback: string): string {
  const { [fullPath]: origin, ...others } = readOrigins()
  if (!origin || origin === fullPath) return fallback
  sessionStore.setJson(ORIGINS, others)
  lastReturn = { from: fullPath, to: origin }
  return origin
}

/** Pages outside the factory that open a factory page for a single task, after which users return. */
const TASK_PAGES = ['/tutorials', '/notifications', '/help']
/**
 * Whether the user has opened the current page from a tutorial, a notification or the help, to return there
 * afterwards.
 */
export const isOpenedForTask = (router: Router) =>
  TASK_PAGES.includes(String(router.options.history.state.back ?? '').replace(/[?#].*/, ''))

/**
 * Returns to the page from which this one was opened, without a new history entry. With one, the back key
 * would return to the page just left.
 */
export function leaveFactoryPage(router: Router, home: string) {
  const origin = popNavigationOrigin(router.currentRoute.value.fullPath, home)
  if (router.options.history.state.back === origin || isOpenedForTask(router)) router.back()
  else void router.replace(origin)
}
