import { type RouteLocation, type RouteLocationRaw, type RouteMeta, useRouter } from 'vue-router'
import type { PageRights, Right } from '@/core/model/people/rights'
import { isShopFloor } from '@/core/model/work/shopFloor'
import { useUserStore } from '@/core/stores/user'

/** What is asked of the user store to judge somebody's way into a factory page. */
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
  /** What the build takes of the table of rights: the first page needs no more of it. */
  const RIGHTS_OF_PAGES: PageRights
}
export const PAGE_RIGHTS = RIGHTS_OF_PAGES

/** The two homes of a factory. Some roles may see neither. */
export const dashboardAccess: RouteMeta = {
  factoryRole: ['boss', 'manager', 'finance'],
  permissions: PAGE_RIGHTS.opening.dashboard,
}
export const workerHomeAccess: RouteMeta = { factoryRole: ['worker', 'boss', 'admin'] }

export const roleOf = ({ userInfo, factoryInfo }: Member) =>
  userInfo?.factory_role || factoryInfo?.role || undefined

/**
 * The one rule for pages and menus. A listed position gets in as well, unless the rights that open the page are known to
 * have been taken from this person.
 */
export function admits({ factoryRole, permissions, own, wholeFactory }: RouteMeta, member: Member): boolean {
  if ((own && member.lacks(own)) || (wholeFactory === 'people' && member.leadsTeamsOnly)) return false
  const holds = (key: Right) =>
    member.hasPermission(key) && !(wholeFactory && member.teamRights.includes(key))
  if (permissions?.some(holds)) return true
  if (permissions?.every((key) => member.lacks(key))) return false
  return factoryRole ? isListed(factoryRole, roleOf(member)) : !permissions
}

/** Where workers may go, so may whoever leads them. */
export const isListed = (roles: string[] = [], role?: string | null) =>
  roles.includes(role ?? '') || (roles.includes('worker') && isShopFloor(role))

/** Nobody gets to these for now. */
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

/** Whether a page is there at all: some belong to one way of working, by reports or by orders. */
export const isInUse = ({ path, meta }: Pick<RouteLocation, 'path' | 'meta'>, mode?: string) =>
  !isSwitchedOffPath(path) && (!mode || !meta.productionMode || meta.productionMode === mode)

/**
 * Tells whether this person may open an address: nobody is offered a way that ends at a guard. Menus name the factory's
 * way of working as well.
 */
export function useMayOpen(mode?: () => string) {
  const router = useRouter()
  const user = useUserStore()
  return (address: RouteLocationRaw) => {
    const page = router.resolve(address)
    return admits(page.meta, user) && isInUse(page, mode?.())
  }
}
