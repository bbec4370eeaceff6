import type { UserInfo } from '@/core/model/user'
import { localStore } from '@/platform/device/storage'

export type LoginMethod = 'id' | 'phone' | 'sms' | 'wechat' | 'apple'

/** The account that the sign-in form is filled with the next time. */
const KEPT_ACCOUNT = 'last_login_account'
/** The account with which the sign-in form is filled, or an empty string. */
export const rememberedAccount = () => localStore.get(KEPT_ACCOUNT) ?? ''
/** Stores the account for the next sign-in. Without an account, deletes the stored one. */
export function rememberAccount(account?: string) {
  if (account) localStore.set(KEPT_ACCOUNT, account)
  else localStore.remove(KEPT_ACCOUNT)
}

/** The account's own number (工号), which can sign in even without a phone number. */
export const accountNumber = ({ permanent_id, id }: UserInfo) => String(permanent_id ?? id ?? '')

/**
 * Stores the method of a sign-in, and the hint about it for the sign-in page. WeChat and Apple leave the
 * earlier hint.
 */
export function rememberLogin(method: LoginMethod, user: UserInfo) {
  localStore.set('last_login_method', method)
  const [word, number] = {
    id: ['工号', accountNumber(user)],
    phone: ['手机', user.phone],
    sms: ['验证码', user.phone],
    wechat: [],
    apple: [],
  }[method]
  if (number) localStore.set('last_login_hint', `上次使用${word}: ****${number.slice(-4)}`)
}
