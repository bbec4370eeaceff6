import type { ValidationErrors } from '@/ui/forms/faults'
import { isPhone } from '../fields/phone'

export type LoginMode = 'password' | 'sms'

export interface LoginEntry {
  account: string
  password: string
  code: string
}

/** Returns what is wrong with the account field if it must contain a phone number. */
export const phoneFaults = ({ account }: LoginEntry): ValidationErrors<LoginEntry> => ({
  account: account ? !isPhone(account) && '手机号格式不正确' : '请输入手机号',
})

/** Returns what is wrong with the fields of the sign-in form. */
export function entryFaults(mode: LoginMode, entry: LoginEntry): ValidationErrors<LoginEntry> {
  const { account, password, code } = entry
  if (mode === 'sms') return { ...phoneFaults(entry), code: code.length !== 6 && '请输入6位验证码' }
  return { account: !account && '请输入KelvraID或手机号', password: !password && '请输入密码' }
}

/**
 * Returns why no code was sent, or undefined if it was. The service may refuse within a successful response.
 */
export function smsRefusal(response: unknown): string | undefined {
  if (response === null || typeof response !== 'object') return '发送失败'
  const { code, success, message } = response as { code?: unknown; success?: boolean; message?: string }
  const sent = code === undefined ? success !== false : code === 200 || code === 0
  return sent ? undefined : message || '发送失败'
}
