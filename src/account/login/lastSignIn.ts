import type { UserInfo } from '@/core/model/user'
import { localStore } from '@/platform/device/storage'

export type LoginMethod = 'id' | 'phone' | 'sms' | 'wechat' | 'apple'

/** What stands in the sign-in's field the next time. */
const KEPT_ACCOUNT = 'last_login_account'
export const keptAccount = () => localStore.get(KEPT_ACCOUNT) ?? ''
export function keepAccount(account?: string) {
  if (account) localStore.set(KEPT_ACCOUNT, account)
  else localStore.remove(KEPT_ACCOUNT)
}

/** The number that signs in whatever becomes of the phone; factories and the sign-in call it 工号. */
export const accountNumber = ({ permanent_id, id }: UserInfo) => String(permanent_id ?? id ?? '')

/** The line that tells with which number this person came in. */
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
