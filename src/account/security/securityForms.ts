import { accountApi } from '@/core/api/account'
import type { PasswordFormOptions } from '../fields/passwordFormOptions'
import { newPasswordFaults } from '@/core/model/passwordRule'
import { isPhone } from '../fields/phone'

/** As `newPasswordFaults`, but with its own message if the repeated password is missing. */
export function passwordFaults(typed: { password: string; again: string }) {
  const faults = newPasswordFaults(typed)
  return typed.again ? faults : { ...faults, again: '请再次输入新密码' }
}

export const missingPhoneError = (phone: string) => !phone && '请输入手机号'
export const missingCodeError = (code: string) => !code && '请输入验证码'

/** The form for an account that has no password yet. */
export const firstPassword: PasswordFormOptions = {
  title: '设置密码',
  action: '确定',
  hint: '设置后可使用Kelvra ID + 密码登录',
  phoneLabel: '绑定手机号',
  phonePlaceholder: '请输入绑定手机号',
  codePlaceholder: '请输入验证码',
  purpose: 'set_password',
  phoneWrong: (phone) => !isPhone(phone) && '请输入正确的绑定手机号',
  wrong: ({ code, ...typed }) => ({ ...newPasswordFaults(typed), code: missingCodeError(code) }),
  send: accountApi.setPassword,
  done: '密码设置成功',
  failed: '设置失败',
}

/**
 * The form for a forgotten password on 账号与安全. Unlike the one on the sign-in page, it accepts any phone number
 * and code that aren't empty.
 */
export const signedInPasswordReset: PasswordFormOptions = {
  title: '找回密码',
  action: '确定',
  phonePlaceholder: '请输入绑定的手机号',
  codePlaceholder: '请输入验证码',
  purpose: 'reset_password',
  phoneWrong: missingPhoneError,
  wrong: ({ phone, code, ...typed }) => ({
    phone: missingPhoneError(phone),
    code: missingCodeError(code),
    ...passwordFaults(typed),
  }),
  send: accountApi.resetPassword,
  done: '密码重置成功，请重新登录',
  failed: '重置失败',
}
