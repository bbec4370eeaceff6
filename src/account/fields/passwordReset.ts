import { accountApi } from '@/core/api/account'
import { newPasswordFaults } from '@/core/model/passwordRule'
import type { PasswordFormOptions } from './passwordFormOptions'
import { codeError, phoneError } from './phone'

/** Texts, validation and request of the form for a forgotten password on the sign-in page. */
export const passwordReset: PasswordFormOptions = {
  title: '找回密码',
  action: '确认重置',
  hint: '使用已绑定手机号验证身份，重置后其他设备需重新登录。',
  phonePlaceholder: '请输入已绑定手机号',
  purpose: 'reset_password',
  phoneWrong: phoneError,
  codeFailed: '验证码发送失败',
  wrong: ({ phone, code, ...typed }) => ({
    phone: phoneError(phone),
    code: codeError(code),
    ...newPasswordFaults(typed),
  }),
  send: accountApi.resetPassword,
  done: '密码重置成功，请重新登录',
  failed: '密码重置失败',
}
