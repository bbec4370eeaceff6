import type { RouteLocationNormalized, Router } from 'vue-router'
import { isOwnPath } from '@/core/model/returnPath'
import type { UserInfo } from '@/core/model/user'
import { startSession } from '@/core/stores/session'
import { mustBindPhone } from '@/core/stores/user'
import { localStore } from '@/platform/device/storage'
import { homeAfterLogin, routeAfterLogin } from '@/shell/start/homeAfterLogin'
import { toast } from '@/ui/overlays/toast'
import { type LoginMethod, rememberLogin } from './lastSignIn'
import type { Session } from './signInReply'

/** What an account may have to complete before its home page opens. */
const DUTIES = {
  'change-pwd': (user: UserInfo) => user.need_change_password,
  'bind-phone': mustBindPhone,
}
type Duties = Partial<Record<keyof typeof DUTIES, string>>

/** Requires a phone number after signing in, if the account must have one. */
export const PHONE_DUTY: Duties = { 'bind-phone': '请绑定手机号以保障账号安全' }
/** Also requires replacing a password that another person has set. */
export const ALL_DUTIES: Duties = { 'change-pwd': '请先修改默认密码', ...PHONE_DUTY }

export interface SignInOptions {
  welcome?: string
  /** The duties to check after this kind of sign-in, with the message for each. */
  duties?: Duties
  /** The page to open instead of the home page. */
  returnTo?: string
}

/** The page that asked the user to sign in first, such as a tutorial. Undefined if there is none. */
export function requestedPage({ query }: Pick<RouteLocationNormalized, 'query'>) {
  const page = String(query.redirect ?? '')
  return isOwnPath(page) ? page : undefined
}

/**
 * Completes a sign-in: starts the session and opens the next page. Returns false if the account
 * must first be completed on 账号与安全.
 */
export function completeSignIn(
  session: Session,
  method: LoginMethod,
  router: Router,
  { welcome = '', duties = {}, returnTo = requestedPage(router.currentRoute.value) }: SignInOptions,
): boolean {
  const { user } = session
  startSession(session)
  rememberLogin(method, user)
  const due = (['change-pwd', 'bind-phone'] as const).find((action) => duties[action] && DUTIES[action](user))
  if (due) {
    toast.info(duties[due]!)
    void router.push({ path: '/account-security', query: { from: 'login', action: due } })
    return false
  }
  if (returnTo) void router.replace(returnTo)
  else if (localStore.get('token')) routeAfterLogin(user)
  // If the browser stores nothing, a page load would lose the session.
  else void router.replace(homeAfterLogin(user))
  toast.success(welcome)
  return true
}
