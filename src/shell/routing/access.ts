import { type RouteLocation, type RouteLocationRaw, type RouteMeta, useRouter } from 'vue-router'
import type { PageRights, Right } from '@/core/model/people/rights'
import { isShopFloor } from '@/core/model/work/shopFloor'
import { useUserStore } from '@/core/stores/user'

/** The parts of the user store that decide who may open a factory page. */
export type Member = Pick<
  ReturnType<typeof useUserStore>,
  | 'userInfo'
  | 'factoryInfo'
  | 'isBoss'
  | 'leadsTeamsOnly'
  | 'teamRights'
  | 'hasFactory'
  | 'hasPermission'
  | 'lacks'
>

declare global {
  /** The part of the table of rights that the first page needs. The build inserts it. */
  const RIGHTS_OF_PAGES: PageRights
}
/**
 * The rights for each factory page, by its path after "/factory/". Any one of `opening` opens the page;
 * without the right in `own`, it stays closed.
 */
export const PAGE_RIGHTS = RIGHTS_OF_PAGES

/** Access to the two home pages of a factory. Some roles may open neither. */
export const dashboardAccess: RouteMeta = {
  factoryRole: ['boss', 'manager', 'finance'],
  permissions: PAGE_RIGHTS.opening.dashboard,
}
export const workerHomeAccess: RouteMeta = { factoryRole: ['worker', 'boss', 'admin'] }

export const roleOf = ({ userInfo, factoryInfo }: Member) =>
  userInfo?.factory_role || factoryInfo?.role || undefined

/**
 * Whether a member may open a page. One of its rights (`permissions`) or roles is enough, but roles don't
 * count if the member is known to have none of the rights. `own` and `wholeFactory` exclude further members;
 * see `RouteMeta`.
 */
export function mayOpenPage(
  { factoryRole, permissions, own, wholeFactory }: RouteMeta,
  member: Member,
): boolean {
  if ((own && member.lacks(own)) || (wholeFactory === 'people' && member.leadsTeamsOnly)) return false
  const holds = (key: Right) =>
    member.hasPermission(key) && !(wholeFactory && member.teamRights.includes(key))
  if (permissions?.some(holds)) return true
  if (permissions?.every((key) => member.lacks(key))) return false
  return factoryRole ? hasListedRole(factoryRole, roleOf(member)) : !permissions
}

/**
 * Whether the list includes the role; false without a list. "worker" stands for all positions on the shop
 * floor, such as team leaders.
 */
export const hasListedRole = (roles: string[] = [], role?: string | null) =>
  roles.includes(role ?? '') || (roles.includes('worker') && isShopFloor(role))

/** Features that are switched off for all users. */
export const disabledFeatureList = [
  { feature: 'promotion', paths: [], prefixes: ['/promoter'] },
  { feature: 'supplier_external', paths: ['/factory/supplier-invite-codes'], prefixes: [] },
] as const

export function isSwitchedOffPath(path: string): boolean {
  const page = path.length > 1 ? path.replace(/\/$/, '') : path
  return disabledFeatureList.some(
    ({ paths, prefixes }) =>
      paths.some((off) => page === off) ||
      prefixes.some((prefix) => page === prefix || page.startsWith(`${prefix}/`)),
  )
}

/**
 * Whether a page is available: not switched off and, if the factory's production mode is given, not only for
 * the other mode.
 */
export const isPageAvailable = ({ path, meta }: Pick<RouteLocation, 'path' | 'meta'>, mode?: string) =>
  !isSwitchedOffPath(path) && (!mode || !meta.productionMode || meta.productionMode === mode)

/**
 * Returns a function that checks whether the user may open an address, to hide links that a guard would
 * refuse. With `mode`, it checks the factory's production mode too.
 */
export function useMayOpen(mode?: () => string) {
  const router = useRouter()
  const user = useUserStore()
  return (address: RouteLocationRaw) => {
    const page = router.resolve(address)
    return mayOpenPage(page.meta, user) && isPageAvailable(page, mode?.())
  }
}
