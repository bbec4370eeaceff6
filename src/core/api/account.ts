import type { AppleCredential } from '@/platform/hosts/appleLogin'
import { httpClient as http, type WriteOptions } from '../http/client'
import type { AccountSecurity } from '../model/independent'
import type { Flag, NewAccount, SignInReply, UserInfo } from '../model/user'

export type SmsPurpose =
  | 'login'
  | 'register'
  | 'reset_password'
  | 'set_password'
  | 'bind_phone'
  | 'change_phone_old'
  | 'change_phone_new'
  | 'wechat_bind'
  | 'apple_bind'
  | 'invite_binding'

/**
 * The response to linking a phone number, or to a step of a first sign-in with WeChat or Apple: what the user
 * must do next, or the session.
 */
export interface FirstSignInStep extends SignInReply {
  password_required?: boolean
  password_ticket?: string
  account_exists?: boolean
  /** The phone number already has an account: the user must confirm linking the identity to it. */
  confirmation_required?: boolean
  confirm_ticket?: string
  phone_masked?: string
}

/** Whether the new password ended all sessions; some services put the flag into `data`. */
interface PasswordChange {
  force_relogin?: boolean
  data?: { force_relogin?: boolean }
}

const login = (body: { phone: string; password: string }, options?: WriteOptions) =>
  http.post<SignInReply>('/independent/login-by-phone', body, options)

/** Sign-in, registration and account security, and the export and deletion of the user's data. */
export const accountApi = {
  // Signing in
  login,
  loginByName: (body: { username: string; password: string }) =>
    http.post<SignInReply>('/independent/login', body),
  loginByPhone: login,
  loginById: (body: {
    id: string
    password: string
    device_id?: string
    device_name?: string
    platform?: string
  }) => http.post<SignInReply>('/independent/login-by-id', body),
  loginBySms: (body: { phone: string; code: string }) =>
    http.post<SignInReply>('/independent/login-by-sms', body),
  sendSms: (body: { phone: string; purpose: SmsPurpose }) =>
    http.post<object | null>('/independent/send-sms', body),
  register: (body: NewAccount, options?: WriteOptions) =>
    http.post<SignInReply>('/independent/register', body, options),
  /**
   * Reports the invitation code with which a user has registered. Leave is sent to the same URL, but by
   * `takeLeave`.
   */
  markLeave: (body: { inviteCode?: string } = {}, options?: WriteOptions) =>
    http.post('/independent/mark-leave', body, options),
  /** Checks a factory's invitation code, not the referral code of a friend. */
  checkInvitation: (code: string) =>
    http.get<{ valid?: boolean }>('/factory/invite-codes/check', { params: { code } }),
  checkUsername: (username: string) =>
    http.get<{ available?: Flag }>('/independent/check-username', { params: { username } }),
  getAuthStatus: () => http.get<{ signed_in?: boolean; user?: UserInfo | null }>('/independent/auth-status'),
  getAuthCapabilities: () => http.get<{ sms_mode?: string }>('/independent/auth-capabilities'),
  loginByWechat: (body: { code: string }) => http.post<SignInReply>('/independent/login-by-wechat', body),
  loginByWechatApp: (body: { code: string }) =>
    http.post<SignInReply>('/independent/login-by-wechat-app', body),
  getWechatAppStatus: () => http.get<{ enabled: boolean }>('/independent/wechat-app/status'),
  getAppleAppStatus: () => http.get<{ enabled: boolean }>('/independent/apple-app/status'),
  getWechatOaStatus: () => http.get<{ enabled: boolean }>('/independent/wechat-oa/status'),
  exchangeWechatOaTicket: (body: { ticket: string }) =>
    http.post<SignInReply>('/independent/wechat-oa/login-exchange', body),
  loginByAppleApp: (body: AppleCredential & { referral_code?: string }) =>
    http.post<SignInReply>('/independent/login-by-apple-app', body),
  appleFirstLoginVerifyPhone: (
    body: { bind_ticket: string; phone: string; sms_code: string },
    options?: WriteOptions,
  ) => http.post<FirstSignInStep>('/independent/apple-first-login/verify-phone', body, options),
  wechatFirstLoginVerifyPhone: (
    body: {
      bind_ticket: string
      phone: string
      sms_code: string
      referral_code?: string
    },
    options?: WriteOptions,
  ) => http.post<FirstSignInStep>('/independent/wechat-first-login/verify-phone', body, options),
  wechatFirstLoginSetPassword: (
    body: { password_ticket: string; new_password: string },
    options?: WriteOptions,
  ) => http.post<FirstSignInStep>('/independent/wechat-first-login/set-password', body, options),
  wechatFirstLoginComplete: (body: { bind_ticket: string; referral_code?: string }, options?: WriteOptions) =>
    http.post<FirstSignInStep>('/independent/wechat-first-login/complete', body, options),
  /** The new password is only used if the existing account has none. */
  wechatFirstLoginConfirm: (body: { confirm_ticket: string; new_password: string }, options?: WriteOptions) =>
    http.post<FirstSignInStep>('/independent/wechat-first-login/confirm-existing-account', body, options),
  /** Creates a ticket with which a mini program passes its session to the page that it opens. */
  createMpSession: () => http.post('/independent/mp-session/create', {}),
  exchangeMpSession: (body: { ticket: string }) =>
    http.post<SignInReply>('/independent/mp-session/exchange', body),
  logout: () => http.post('/independent/logout', undefined, { quiet: true }),
  deleteAccount: () => http.post('/independent/delete-account', undefined, { quiet: true }),
  /** The service collects the data during the request, so the timeout is longer. */
  exportPersonalData: () => http.get('/independent/export-personal-data', { timeout: 30_000 }),

  // Account security
  getAccountSecurity: () => http.get<AccountSecurity>('/independent/account-security'),
  changePassword: (body: { old_password: string; new_password: string }, options?: WriteOptions) =>
    http.post<PasswordChange | null>('/independent/change-password', body, options),
  setPassword: (body: { phone: string; sms_code: string; new_password: string }, options?: WriteOptions) =>
    http.post('/independent/set-password', body, options),
  resetPassword: (body: { phone: string; sms_code: string; new_password: string }, options?: WriteOptions) =>
    http.post('/independent/reset-password', body, options),
  bindPhone: (body: { phone: string; sms_code: string; new_password?: string }, options?: WriteOptions) =>
    http.post<FirstSignInStep | null>('/independent/bind-phone', body, options),
  changePhone: (
    body: { old_phone: string; sms_code: string; new_phone: string; new_sms_code: string },
    options?: WriteOptions,
  ) => http.post('/independent/change-phone', body, options),
  unbindPhone: (options?: WriteOptions) => http.post('/independent/unbind-phone', undefined, options),
  bindWechat: (body: { code: string }, options?: WriteOptions) =>
    http.post('/independent/bind-wechat', body, options),
  bindWechatApp: (body: { code: string }, options?: WriteOptions) =>
    http.post('/independent/bind-wechat-app', body, options),
  bindAppleApp: (body: AppleCredential, options?: WriteOptions) =>
    http.post('/independent/bind-apple-app', body, options),
  unbindWechat: (options?: WriteOptions) => http.post('/independent/unbind-wechat', undefined, options),
}
