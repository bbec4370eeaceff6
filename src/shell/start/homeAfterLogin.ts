import type { UserInfo } from '@/core/model/user'
import { hardNavigate } from '@/platform/page/address'

const OFFICE_ROLES = ['boss', 'manager', 'admin', 'finance']

/** The address of the home page that opens after signing in. */
export function homeAfterLogin({ factory_id: factory, factory_role: role }: UserInfo): string {
  if (!factory) return '/home'
  return OFFICE_ROLES.includes(role ?? '') ? '/factory/dashboard?_init=1' : '/factory/worker-home?_init=1'
}

/**
 * Opens the user's home page with a full page load, so that nothing of an earlier session stays in memory. It
 * replaces the sign-in page in the history, from which "back" would only lead here again.
 */
export const routeAfterLogin = (user: UserInfo) => hardNavigate(homeAfterLogin(user), { replace: true })
