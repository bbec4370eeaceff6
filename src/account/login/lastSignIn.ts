import type { UserInfo } from '@/core/model/user'
import { localStore } from '@/platform/device/storage'

export type LoginMethod = 'id' | 'phone' | 'sms' | 'wechat' | 'apple'

const ACCOUNT_KEY = 'last_login_account'
/** The 工号 or phone number with which the sign-in form is filled, or an empty string. */
export const rememberedAccount = () => localStore.get(ACCOUNT_KEY) ?? ''
/** Stores the account for the next sign-in. Without an account, deletes the stored one. */
export function rememberAccount(account?: string) {
  if (account) localStore.set(ACCOUNT_KEY, account)
  else localStore.remove(ACCOUNT_KEY)
}

/** The account's own number (工号). The user can sign in with it even without a phone number. */
export const accountNumber = ({ permanent_id, id }: UserInfo) => String(permanent_id ?? id ?? '')

/**
 * Stores the method of a sign-in and, for the sign-in page, a hint with the last digits of the number used.
 * After signing in with WeChat or Apple, the earlier hint is kept.
 */
export function rememberLogin(method: LoginMethod, user: UserInfo) {
  localStore.set('last_login_method', method)
  const [label, number] = {
    id: ['工号', accountNumber(user)],
    phone: ['手机', user.phone],
    sms: ['验证码', user.phone],
    wechat: [],
    apple: [],
  }[method]
  if (number) localStore.set('last_login_hint', `上次使用${label}: ****${number.slice(-4)}`)
}
