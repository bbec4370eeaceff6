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

/** What an account may have to settle before its home opens. */
const DUTIES = {
  'change-pwd': (user: UserInfo) => user.need_change_password,
  'bind-phone': mustBindPhone,
}
type Duties = Partial<Record<keyof typeof DUTIES, string>>

export const PHONE_DUTY: Duties = { 'bind-phone': '请绑定手机号以保障账号安全' }
export const ALL_DUTIES: Duties = { 'change-pwd': '请先修改默认密码', ...PHONE_DUTY }

export interface Arrival {
  welcome?: string
  /** What this way in asks about, with the words for it. */
  duties?: Duties
  /** A page of this application that the person came from. */
  returnTo?: string
}

/** The page that sent somebody to sign in first, such as a lesson. */
export function pageAsked({ query }: Pick<RouteLocationNormalized, 'query'>) {
  const page = String(query.redirect ?? '')
  return isOwnPath(page) ? page : undefined
}

/** The end of every sign-in; true when the page is being left for the home. */
export function enter(
  session: Session,
  method: LoginMethod,
  router: Router,
  { welcome = '', duties = {}, returnTo = pageAsked(router.currentRoute.value) }: Arrival,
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
  // A browser that stores nothing would arrive there signed out.
  else void router.replace(homeAfterLogin(user))
  toast.success(welcome)
  return true
}
