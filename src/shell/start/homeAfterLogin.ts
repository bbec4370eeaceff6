import type { UserInfo } from '@/core/model/user'
import { hardNavigate } from '@/platform/page/address'

const OFFICE_ROLES = ['boss', 'manager', 'admin', 'finance']

export function homeAfterLogin({ factory_id: factory, factory_role: role }: UserInfo): string {
  if (!factory) return '/home'
  return OFFICE_ROLES.includes(role ?? '') ? '/factory/dashboard?_init=1' : '/factory/worker-home?_init=1'
}

/**
 * Loads the home anew, so that nothing of an earlier session stays in memory. It takes the sign-in page's place in
 * the history: going back to that page would only lead forward again.
 */
export const routeAfterLogin = (user: UserInfo) => hardNavigate(homeAfterLogin(user), { replace: true })
