import { isPhone } from '../fields/phone'

export type LoginMode = 'password' | 'sms'

export interface LoginEntry {
  account: string
  password: string
  code: string
}

export interface EntryFault {
  field: keyof LoginEntry
  text: string
}

export function phoneFault(account: string): EntryFault | undefined {
  if (!account) return { field: 'account', text: '请输入手机号' }
  return isPhone(account) ? undefined : { field: 'account', text: '手机号格式不正确' }
}

/** The first thing that keeps an entry from being sent. */
export function entryFault(mode: LoginMode, { account, password, code }: LoginEntry): EntryFault | undefined {
  if (mode === 'sms') {
    return phoneFault(account) ?? (code.length === 6 ? undefined : { field: 'code', text: '请输入6位验证码' })
  }
  if (!account) return { field: 'account', text: '请输入KelvraID或手机号' }
  return password ? undefined : { field: 'password', text: '请输入密码' }
}

/** Why no code was sent, when an answer says so; the service may refuse inside a successful answer. */
export function smsRefusal(answer: unknown): string | undefined {
  if (answer === null || typeof answer !== 'object') return '发送失败'
  const { code, success, message } = answer as { code?: unknown; success?: boolean; message?: string }
  const sent = code === undefined ? success !== false : code === 200 || code === 0
  return sent ? undefined : message || '发送失败'
}
