import { nextTick, watch } from 'vue'
import type { RouteLocationNormalized, Router } from 'vue-router'
import { isDegraded } from '@/core/http/degraded'
import { mustBindPhone, useUserStore } from '@/core/stores/user'
import { typing } from '@/core/typing'
import { toast } from '@/ui/overlays/toast'
import { mayOpenPage, dashboardAccess, isSwitchedOffPath, roleOf } from './access'
import {
  DASHBOARD,
  homePathForUser,
  CHANGE_PASSWORD,
  recordNavigationOrigin,
  ACCOUNT_SECURITY,
  WORKER_HOME,
} from './navigation'
import { isPageChange, resetScrollPositions, resetScrollSoon } from './scroll'
import { clearExpiredChunkReloadRecord, removeChunkReloadNotice } from '../start/staleChunk'

type Target = Pick<RouteLocationNormalized, 'path' | 'name' | 'query' | 'meta'>
type UserStore = ReturnType<typeof useUserStore>

/** The page to open instead, or undefined if the user may enter. */
type Redirect = string | undefined

/** Redirects from switched-off pages to the dashboard or the personal home page, with a message. */
export function switchedOffPathGuard({ path }: Target): Redirect {
  if (!isSwitchedOffPath(path)) return
  toast.info('该功能暂未开放')
  return path.startsWith('/factory') ? '/factory/dashboard' : '/home'
}

/**
 * Redirects to the sign-in page if there is no session and the page isn't public. Signing in then opens the
 * home page.
 */
export function authGuard({ path, meta }: Target, user: UserStore): Redirect {
  if (user.token ? !user.userInfo && path !== '/login' : !meta.public) return '/login'
}

/** Redirects from the operators' pages to the personal home page, unless the user is an operator. */
export function adminOnlyGuard({ meta }: Target, user: UserStore): Redirect {
  if (meta.adminOnly && !user.isSuperAdmin) return '/home'
}

const LEADING_ROLES = ['boss', 'admin', 'manager', 'director']

/**
 * Checks access to factory pages by the last known rights, and asks the service before refusing. Redirects to
 * a page that the user may open: an inspector may see neither the dashboard nor the reporting page.
 */
export async function factoryGuard({ meta, query }: Target, user: UserStore): Promise<Redirect> {
  if (!user.token) return
  // Tabs and menus need the rights too. Not awaited, so that a slow connection doesn't delay the page.
  if (
    user.hasFactory &&
    mayOpenPage(meta, user) &&
    (meta.permissions || meta.own || !user.hasRequestedRights)
  )
    void user.fetchPermissions()
  if (meta.role !== 'factory') return
  // Right after signing in, the factory may not be known here yet.
  if (!user.hasFactory && !query._init) return '/home'
  if (!mayOpenPage(meta, user)) await user.fetchPermissions()
  if (mayOpenPage(meta, user)) return
  const leads = meta.factoryRole && LEADING_ROLES.includes(roleOf(user) ?? '')
  return leads && mayOpenPage(dashboardAccess, user) ? DASHBOARD : homePathForUser(user)
}

/**
 * Redirects factory members from the pages of independent workers: the boss to the dashboard, others to the
 * workers' home page. If they may not open that page, `factoryGuard` redirects them again.
 */
export function personalRouteGuard({ meta }: Target, user: UserStore): Redirect {
  if (meta.role === 'independent' && user.token && user.hasFactory)
    return user.isBoss ? DASHBOARD : WORKER_HOME
}

/** Redirects the boss from the personal ledger, which is for wage earners, to the dashboard. */
export function bossBillGuard({ name }: Target, user: UserStore): Redirect {
  if (name === 'FactoryBill' && user.token && user.isBoss) return '/factory/dashboard'
}

/**
 * Sends users to replace a password that another person has set. The service refuses their other requests
 * until then.
 */
function firstPasswordGuard({ path, meta }: Target, user: UserStore): Redirect {
  if (!user.token || !user.userInfo?.need_change_password) return
  if (!meta.public && !path.startsWith(ACCOUNT_SECURITY)) return CHANGE_PASSWORD
}

const OPEN_WITHOUT_PHONE = [ACCOUNT_SECURITY, '/wechat-bind', '/devices']

/** Redirects to the page for binding a phone number, if the account still requires one. */
export function phoneBindingGuard({ path, meta }: Target, user: UserStore): Redirect {
  if (!user.token || !mustBindPhone(user.userInfo)) return
  if (meta.public || OPEN_WITHOUT_PHONE.some((open) => path.startsWith(open))) return
  return `${ACCOUNT_SECURITY}?from=login&action=bind-phone`
}

/**
 * Redirects from a page of the other production mode to the page where workers report in the current one, with
 * a message. The page stays open if the current mode can't be loaded.
 */
export async function productionModeGuard({ meta }: Target): Promise<Redirect> {
  if (!meta.productionMode) return
  const { useFactoryStore } = await import('@/core/stores/factory')
  const factory = useFactoryStore()
  const isKnown = Object.keys(factory.config).length > 0
  const configLoaded = factory.loadConfig().then(
    () => true,
    () => false,
  )
  if (isKnown && factory.productionMode === meta.productionMode) return
  // An old copy of the settings is no reason to redirect.
  if (!(await configLoaded) || isDegraded(factory.config)) return
  const mode = factory.productionMode
  if (mode === meta.productionMode) return
  toast.info(
    mode === 'dispatch'
      ? '当前为派工工单模式，请从我的工单完成任务'
      : '当前为主动上报模式，请从工作台上报产量',
  )
  return `/factory/worker-${mode === 'dispatch' ? 'dispatch' : 'home'}?modeChanged=${mode}`
}

/** Run in this order, until one returns another page. */
const guards = [
  switchedOffPathGuard,
  authGuard,
  firstPasswordGuard,
  adminOnlyGuard,
  factoryGuard,
  personalRouteGuard,
  bossBillGuard,
  phoneBindingGuard,
  productionModeGuard,
]

function afterNavigation(to: RouteLocationNormalized, from: RouteLocationNormalized) {
  clearExpiredChunkReloadRecord()
  removeChunkReloadNotice()
  if (!isPageChange(to, from)) return
  // The first page is already at its top, and checking that would delay it.
  if (from.name) void nextTick(resetScrollPositions)
  resetScrollSoon()
  // Factory members can't open invitations, so this explains why they were redirected.
  const { factoryInfo, hasFactory } = useUserStore()
  if (hasFactory && to.redirectedFrom?.query.invite_code)
    void import('./membership').then(
      ({ refuseInvitation }) => refuseInvitation(factoryInfo?.name),
      () => undefined,
    )
}

/** Runs the guards before each navigation, and checks the open page again when the user's rights change. */
export function guardNavigation(router: Router) {
  router.beforeEach(async (to, from) => {
    recordNavigationOrigin(to, from)
    const user = useUserStore()
    for (const guard of guards) {
      const redirect = await guard(to, user)
      if (!redirect) continue
      // If "back" leads to a page that is now closed, its history entry is replaced. Otherwise every further
      // step back would end here.
      const isStep = router.options.history.location === to.fullPath
      const { path, query } = router.resolve(redirect)
      return { path, query, ...(isStep && { replace: true }) }
    }
  })

  router.afterEach((to, from, failure) => {
    if (!failure) afterNavigation(to, from)
  })

  void router.isReady().then(
    () => recheckOnChanges(router),
    () => undefined,
  )
}

/** Redirects from the current page if the user may no longer open it. */
async function leaveClosedPage(router: Router, user: UserStore) {
  const open = router.currentRoute.value
  if (mayOpenPage(open.meta, user)) return
  const redirect = await factoryGuard(open, user)
  if (redirect && router.currentRoute.value === open) await router.replace(redirect)
}

/** Closes the current page when the user loses the right to it, also because of a new position. */
function recheckOnChanges(router: Router) {
  const user = useUserStore()
  watch(
    () => `${roleOf(user)} ${user.permissions.join()}`,
    // An open form stays: what was typed would be lost.
    () => typing.whenNothingTyped(() => void leaveClosedPage(router, user)),
    // The rights may have changed while the page was loading.
    { immediate: true },
  )
  // If the user now belongs to another factory, entries made for the former one would go to the new one.
  watch(
    () => user.capabilitySnapshot?.factory_id,
    (now) => {
      const shown = user.factoryInfo?.id
      if (!now || !shown || String(now) === String(shown)) return
      void import('./membership').then(
        ({ reviewMembership }) => reviewMembership(router),
        () => undefined,
      )
    },
    { immediate: true },
  )
}
