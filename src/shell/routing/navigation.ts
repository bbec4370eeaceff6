import type { RouteLocationNormalized, Router } from 'vue-router'
import type { UserInfo, FactoryInfo } from '@/core/model/user'
import { localStore, sessionStore } from '@/platform/device/storage'
import type { IconName } from '@/ui/page/AppIcon.vue'
import { admits, dashboardAccess, type Member, workerHomeAccess } from './access'

export const DASHBOARD = '/factory/dashboard'
export const WORKER_HOME = '/factory/worker-home'
export const SECURITY = '/account-security'
/** For whoever has a password that somebody else has chosen. */
export const OWN_PASSWORD = `${SECURITY}?from=login&action=change-pwd`

/** Always a page that takes this person: tabs and back arrows lead there, and nobody is sent round in circles. */
export function homePathForUser(user?: Member): string {
  if (user?.isBoss) return DASHBOARD
  if (!user?.hasFactory) return '/home'
  if (admits(workerHomeAccess, user)) return WORKER_HOME
  return admits(dashboardAccess, user) ? DASHBOARD : '/factory/work'
}

/** The home page as storage tells it, for code that runs without the stores; the guards lead on from there. */
export function storedHomePath(): string {
  const user = localStore.getJson<UserInfo>('userInfo')
  const factory = localStore.getJson<FactoryInfo>('factoryInfo')
  if ((factory?.role || user?.factory_role) === 'boss') return DASHBOARD
  return user?.factory_id || factory?.id ? WORKER_HOME : '/home'
}

export function hasRouterBackEntry(router: Router): boolean {
  return Boolean(router.options.history.state.back)
}

/** One step back, or home for whoever opened this page from outside. */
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
export const factoryMemberTabs: TabItem[] = [
  homeTab,
  { name: '账本', icon: 'wallet', to: '/factory/bill', aria: '个人账本' },
  factoryMineTab,
]
export const bossTabs: TabItem[] = [homeTab, factoryMineTab]

export function tabsForUser(user: Member): TabItem[] {
  if (!user.isBoss && !user.hasFactory) return independentTabs
  const home = homePathForUser(user)
  return (user.isBoss ? bossTabs : factoryMemberTabs).map((tab) =>
    tab.isDynamic ? { ...tab, to: home } : tab,
  )
}

/** A page with a tab of its own needs no way back. */
const hasNoTab = (path: string, tabs: TabItem[]) => !tabs.some(({ to }) => to === path)

export const shouldShowIndependentBack = (path: string) => hasNoTab(path, independentTabs)
export const shouldShowFactoryBack = (path: string, user: Member) => hasNoTab(path, tabsForUser(user))

/** The layout around a page, which stays while one moves about in it. */
export const layoutOf = ({ matched }: RouteLocationNormalized) =>
  ['/', '/factory'].find((path) => path === matched[0]?.path)

/** A signed-in page that neither of the two layouts frames. */
export const isStandaloneRoute = (route: RouteLocationNormalized) =>
  Boolean(route.name) && !route.meta.public && !layoutOf(route)

export const showsStandaloneTabBar = ({ meta }: RouteLocationNormalized) => !meta.public && !meta.adminOnly

const ORIGINS = 'tlx_navigation_context'
type Place = Pick<RouteLocationNormalized, 'path' | 'fullPath'>

const readOrigins = () => sessionStore.getJson<Record<string, string>>(ORIGINS) ?? {}

/** The way back that was taken last: following it is no new origin, or "back" would swing between two pages for ever. */
let returning: { from: string; to: string } | undefined

/** Remembers which factory page led to which, so that "back" leads to where one really came from. */
export function recordNavigationOrigin(target: Place, current: Place) {
  const wayBack = returning
  returning = undefined
  const [to, from] = [target.fullPath, current.fullPath]
  if (to === from || ![target, current].every(({ path }) => path.startsWith('/factory/'))) return
  const origins = readOrigins()
  if (origins[from] === to || (wayBack?.from === from && wayBack.to === to)) return
  // Another tab or month of the same page: one has come to it from where one came before.
  const origin = target.path === current.path ? origins[from] : from
  if (origin) sessionStore.setJson(ORIGINS, { ...origins, [to]: origin })
}

export const peekNavigationOrigin = (fullPath: string, fallback: string) =>
  readOrigins()[fullPath] ?? fallback

export function popNavigationOrigin(fullPath: string, fallback: string): string {
  const { [fullPath]: origin, ...others } = readOrigins()
  if (!origin || origin === fullPath) return fallback
  sessionStore.setJson(ORIGINS, others)
  returning = { from: fullPath, to: origin }
  return origin
}

/** Pages outside a factory that send people into it for one thing, and wait for them to come back. */
const SENDERS = ['/tutorials', '/notifications', '/help']
export const isSentByPage = (router: Router) =>
  SENDERS.includes(String(router.options.history.state.back ?? '').replace(/[?#].*/, ''))

/**
 * Leads back to where one came from. Never adds to the history: the back key would return to the page just left, whose
 * arrow leads here again.
 */
export function leaveFactoryPage(router: Router, home: string) {
  const origin = popNavigationOrigin(router.currentRoute.value.fullPath, home)
  if (router.options.history.state.back === origin || isSentByPage(router)) router.back()
  else void router.replace(origin)
}
