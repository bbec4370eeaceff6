import { nextTick, watch } from 'vue'
import type { RouteLocationNormalized, Router } from 'vue-router'
import { isDegraded } from '@/core/http/degraded'
import { mustBindPhone, useUserStore } from '@/core/stores/user'
import { toast } from '@/ui/overlays/toast'
import { admits, dashboardAccess, isSwitchedOffPath, roleOf } from './access'
import {
  DASHBOARD,
  homePathForUser,
  OWN_PASSWORD,
  recordNavigationOrigin,
  SECURITY,
  WORKER_HOME,
} from './navigation'
import { isPageChange, resetScrollPositions, resetScrollSoon } from './scroll'
import { clearExpiredChunkReloadRecord, removeChunkReloadNotice } from '../start/staleChunk'

type Target = Pick<RouteLocationNormalized, 'path' | 'name' | 'query' | 'meta'>
type UserStore = ReturnType<typeof useUserStore>

/** Where to go instead; nothing when the user may enter. */
type Verdict = string | undefined

export function switchedOffPathGuard({ path }: Target): Verdict {
  if (!isSwitchedOffPath(path)) return
  toast.info('该功能暂未开放')
  return path.startsWith('/factory') ? '/factory/dashboard' : '/home'
}

export function authGuard({ path, meta }: Target, user: UserStore): Verdict {
  if (user.token ? !user.userInfo && path !== '/login' : !meta.public) return '/login'
}

export function adminOnlyGuard({ meta }: Target, user: UserStore): Verdict {
  if (meta.adminOnly && !user.isSuperAdmin) return '/home'
}

const LEADERS = ['boss', 'admin', 'manager', 'director']

/**
 * Judges by the last known rights, and asks the service before it turns anybody away. Whoever is turned away lands on a
 * page that takes them: an inspector, for one, may see neither the dashboard nor the reporting page.
 */
export async function factoryGuard({ meta, query }: Target, user: UserStore): Promise<Verdict> {
  if (!user.token) return
  // Tabs and menus go by the rights too. On a slow line no page waits for what is known.
  if (user.hasFactory && admits(meta, user) && (meta.permissions || meta.own || !user.hasAskedRights))
    void user.fetchPermissions()
  if (meta.role !== 'factory') return
  // Right after signing in, the factory may not be known here yet.
  if (!user.hasFactory && !query._init) return '/home'
  if (!admits(meta, user)) await user.fetchPermissions()
  if (admits(meta, user)) return
  const leads = meta.factoryRole && LEADERS.includes(roleOf(user) ?? '')
  return leads && admits(dashboardAccess, user) ? DASHBOARD : homePathForUser(user)
}

/** The guard of the factory pages leads on whoever may not see the page named here. */
export function personalRouteGuard({ meta }: Target, user: UserStore): Verdict {
  if (meta.role === 'independent' && user.token && user.hasFactory)
    return user.isBoss ? DASHBOARD : WORKER_HOME
}

/** The boss keeps the factory's books, not a wage earner's. */
export function bossBillGuard({ name }: Target, user: UserStore): Verdict {
  if (name === 'FactoryBill' && user.token && user.isBoss) return '/factory/dashboard'
}

/** Somebody else has chosen this person's password: the service takes nothing from them before they have one of their own. */
function firstPasswordGuard({ path, meta }: Target, user: UserStore): Verdict {
  if (!user.token || !user.userInfo?.need_change_password) return
  if (!meta.public && !path.startsWith(SECURITY)) return OWN_PASSWORD
}

const OPEN_WITHOUT_PHONE = [SECURITY, '/wechat-bind', '/devices']

export function phoneBindingGuard({ path, meta }: Target, user: UserStore): Verdict {
  if (!user.token || !mustBindPhone(user.userInfo)) return
  if (meta.public || OPEN_WITHOUT_PHONE.some((open) => path.startsWith(open))) return
  return `${SECURITY}?from=login&action=bind-phone`
}

export async function productionModeGuard({ meta }: Target): Promise<Verdict> {
  if (!meta.productionMode) return
  const { useFactoryStore } = await import('@/core/stores/factory')
  const factory = useFactoryStore()
  const isKnown = Object.keys(factory.config).length > 0
  const asked = factory.loadConfig().then(
    () => true,
    () => false,
  )
  if (isKnown && factory.productionMode === meta.productionMode) return
  // Nobody is sent away over what the factory did yesterday.
  if (!(await asked) || isDegraded(factory.config)) return
  const mode = factory.productionMode
  if (mode === meta.productionMode) return
  toast.info(
    mode === 'dispatch'
      ? '当前为派工工单模式，请从我的工单完成任务'
      : '当前为主动上报模式，请从工作台上报产量',
  )
  return `/factory/worker-${mode === 'dispatch' ? 'dispatch' : 'home'}?modeChanged=${mode}`
}

/** In this order; the first that names another page ends the chain. */
const chain = [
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
  // The first page begins at its top, and looking there would hold it up.
  if (from.name) void nextTick(resetScrollPositions)
  resetScrollSoon()
  // An invitation leads to a page that takes no members.
  const { factoryInfo, hasFactory } = useUserStore()
  if (hasFactory && to.redirectedFrom?.query.invite_code)
    void import('./standing').then(
      ({ refuseInvitation }) => refuseInvitation(factoryInfo?.name),
      () => undefined,
    )
}

export function guardNavigation(router: Router) {
  router.beforeEach(async (to, from) => {
    recordNavigationOrigin(to, from)
    const user = useUserStore()
    for (const guard of chain) {
      const instead = await guard(to, user)
      if (!instead) continue
      // A step back to a page that no longer takes this person: its entry goes, or every step back would end here.
      const isStep = router.options.history.location === to.fullPath
      const { path, query } = router.resolve(instead)
      return { path, query, ...(isStep && { replace: true }) }
    }
  })

  router.afterEach((to, from, failure) => {
    if (!failure) afterNavigation(to, from)
  })

  void router.isReady().then(
    () => followRights(router),
    () => undefined,
  )
}

/** Leads on from a page that no longer takes this person. */
async function leaveClosedPage(router: Router, user: UserStore) {
  const open = router.currentRoute.value
  if (admits(open.meta, user)) return
  const instead = await factoryGuard(open, user)
  if (instead && router.currentRoute.value === open) await router.replace(instead)
}

/** A right that was taken away closes the page that it had opened, and so does a new position. */
function followRights(router: Router) {
  const user = useUserStore()
  watch(
    () => `${roleOf(user)} ${user.permissions.join()}`,
    () => leaveClosedPage(router, user),
    // They may have come while the page was still on its way.
    { immediate: true },
  )
  // Whoever another factory has taken on would enter his work here for the former one, and it would land with the next.
  watch(
    () => user.capabilitySnapshot?.factory_id,
    (now) => {
      const shown = user.factoryInfo?.id
      if (!now || !shown || String(now) === String(shown)) return
      void import('./standing').then(
        ({ reviewStanding }) => reviewStanding(router),
        () => undefined,
      )
    },
    { immediate: true },
  )
}
