import type { Router } from 'vue-router'
import type { UserInfo } from '@/core/records/user'
import { hardNavigate } from '@/platform/page/address'
import { localStore } from '@/platform/device/storage'
import { toast } from '@/ui/overlays/toast'

export type LoginMethod = 'id' | 'phone' | 'sms' | 'wechat' | 'apple'

const HINTS: Partial<Record<LoginMethod, string>> = { id: 'ID', phone: '手机', sms: '验证码' }

/** Remembers how this person came in, for the line they see the next time. */
export function rememberLogin(method: LoginMethod, { permanent_id: id }: UserInfo) {
  localStore.set('last_login_method', method)
  const word = HINTS[method]
  if (word && id) localStore.set('last_login_hint', `上次使用${word}: ****${String(id).slice(-4)}`)
}

const OFFICE_ROLES = ['boss', 'manager', 'admin', 'finance']

function homeAfterLogin({ factory_id: factory, factory_role: role }: UserInfo): string {
  if (!factory) return '/home'
  return OFFICE_ROLES.includes(role ?? '') ? '/factory/dashboard?_init=1' : '/factory/worker-home?_init=1'
}

/**
 * Loads the home anew, so that nothing of an earlier session stays in memory. It takes the sign-in page's place in
 * the history: going back to that page would only lead forward again.
 */
export const routeAfterLogin = (user: UserInfo) => hardNavigate(homeAfterLogin(user), { replace: true })

/** What the account has to settle before its home opens. */
function dueCheck(user: UserInfo) {
  if (user.need_change_password) return { text: '请先修改默认密码', action: 'change-pwd' }
  if (user.requires_phone_bind && !user.phone_bound) {
    return { text: '请绑定手机号以保障账号安全', action: 'bind-phone' }
  }
  return undefined
}

/** The steps after every sign-in whose session is stored; true when the page is being left for the home. */
export function afterSignIn(user: UserInfo, router: Router, welcome: string): boolean {
  const due = dueCheck(user)
  if (due) {
    toast.info(due.text)
    void router.push({ path: '/account-security', query: { from: 'login', action: due.action } })
    return false
  }
  if (localStore.get('token')) routeAfterLogin(user)
  // A browser that stores nothing would arrive there signed out.
  else void router.replace(homeAfterLogin(user))
  toast.success(welcome)
  return true
}
