import { type RouteMeta, useRouter } from 'vue-router'
import { isShopFloor } from '@/core/model/work/shopFloor'
import { useUserStore } from '@/core/stores/user'

/** What is asked of the user store to judge somebody's way into a factory page. */
export type Member = Pick<
  ReturnType<typeof useUserStore>,
  'userInfo' | 'factoryInfo' | 'isBoss' | 'hasFactory' | 'hasPermission'
>

/** The two homes of a factory. Some roles may see neither. */
export const dashboardAccess: RouteMeta = {
  factoryRole: ['boss', 'manager', 'finance'],
  permissions: ['factory.reports.view'],
}
export const workerHomeAccess: RouteMeta = { factoryRole: ['worker', 'boss', 'admin'] }

export const roleOf = ({ userInfo, factoryInfo }: Member) =>
  userInfo?.factory_role || factoryInfo?.role || undefined

export function admits(
  { factoryRole, permissions, permissionsRequireRole }: RouteMeta,
  member: Member,
): boolean {
  if (!factoryRole && !permissions) return true
  if (permissions?.some((key) => member.hasPermission(key))) return true
  const role = roleOf(member)
  if (permissionsRequireRole) return role === 'boss'
  return isListed(factoryRole, role)
}

/** Where workers may go, so may whoever leads them. */
export const isListed = (roles: string[] = [], role?: string | null) =>
  roles.includes(role ?? '') || (roles.includes('worker') && isShopFloor(role))

/** Tells whether this person may open an address: nobody is offered a way that ends at a guard. */
export function useMayOpen() {
  const router = useRouter()
  const user = useUserStore()
  return (address: string) => admits(router.resolve(address).meta, user)
}
