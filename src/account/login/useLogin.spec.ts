/*
 * Drives the sign-in form from the filled entry to its outcome: a page load, a route change or a
 * message. The account requests are stubbed and navigation is only recorded, while the stores, the
 * storage and the completion of the sign-in run for real. Tests therefore share state through
 * localStorage, the stores and the spies, which is reset before each one.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { accountApi } from '@/core/api/account'
import { ApiError } from '@/core/http/errors'
import type { UserInfo } from '@/core/model/user'
import { forgetStores } from '@/core/stores/defineStore'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'
import { useLogin } from './useLogin'

/**
 * Mock factories are moved above the imports, so the router they refer to must be created with
 * vi.hoisted.
 */
const router = vi.hoisted(() => ({
  push: vi.fn(),
  replace: vi.fn(),
  currentRoute: { value: { query: {} } },
}))
vi.mock('vue-router', () => ({ useRouter: () => router, useRoute: () => ({ query: {} }) }))
// Only the page load is replaced; the rest of the module keeps working.
vi.mock('@/platform/page/address', async (original) => ({
  ...(await original<object>()),
  hardNavigate: vi.fn(),
}))

const api = {
  loginById: vi.spyOn(accountApi, 'loginById'),
  sendSms: vi.spyOn(accountApi, 'sendSms'),
  getAuthCapabilities: vi.spyOn(accountApi, 'getAuthCapabilities'),
}
const log = vi.spyOn(console, 'warn').mockReturnValue()
let scope = effectScope()

/**
 * The entry is filled after useLogin has run, so an account given here doesn't tick keepsAccount,
 * which is derived from the remembered account during setup.
 */
function open(entry: Partial<ReturnType<typeof useLogin>['entry']> = {}) {
  const login = scope.run(useLogin)!
  Object.assign(login.entry, entry)
  return login
}

const answerWith = (user: UserInfo) => api.loginById.mockResolvedValue({ token: 'new', user })
const worker = { id: 20017, permanent_id: '20017', phone: '13800000001' }

beforeEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
  forgetStores()
  scope = effectScope()
  // clearAllMocks forgets calls but keeps the replies that were set. This one is set again because
  // a test below replaces it with a pending promise.
  api.getAuthCapabilities.mockResolvedValue({ sms_mode: 'normal' })
})
// Stops the effects that useLogin created, so they don't run on into the next test.
afterEach(() => scope.stop())

it.each([
  [{}, '/home'],
  [{ factory_id: 3, factory_role: 'boss' }, '/factory/dashboard?_init=1'],
  [{ factory_id: 3, factory_role: 'finance' }, '/factory/dashboard?_init=1'],
  [{ factory_id: 3, factory_role: 'director' }, '/factory/worker-home?_init=1'],
  [{ factory_id: 3 }, '/factory/worker-home?_init=1'],
] as Array<[UserInfo, string]>)(
  'opens the home page for %o: %s, in place of the sign-in form',
  async (place, home) => {
    answerWith({ ...worker, ...place })
    const login = open({ account: '13800000001', password: 'secret' })
    await login.submit()
    expect(hardNavigate).toHaveBeenCalledWith(home, { replace: true })
    expect(useUserStore().token).toBe('new')
    expect(useUserStore().factoryInfo?.id).toBe(place.factory_id)
    // The form stays locked after a success, since the page is about to be replaced.
    expect(login.busy.value).toBe(true)
  },
)

it('signs in without a page load when the browser stores nothing', async () => {
  // Without storage the token can't be read back after signing in, which makes completeSignIn use
  // the router instead of a page load.
  vi.stubGlobal('localStorage', undefined)
  answerWith(worker)
  await open({ account: '20017', password: 'secret' }).submit()
  vi.unstubAllGlobals()
  expect(router.replace).toHaveBeenCalledWith('/home')
  expect(hardNavigate).not.toHaveBeenCalled()
})

// Both accounts go through loginById; the form of the number decides the method. The hint takes
// its digits from the returned user, so 13800000001 ends in 0001 and 20017 in 0017.
it.each([
  ['13800000001', 'phone', '上次使用手机: ****0001'],
  ['20017', 'id', '上次使用工号: ****0017'],
])('remembers that %s signed in by %s', async (account, method, hint) => {
  answerWith(worker)
  await open({ account, password: 'secret' }).submit()
  expect(localStorage.getItem('last_login_method')).toBe(method)
  expect(localStorage.getItem('last_login_hint')).toBe(hint)
})

it('shows the service’s message for a refused password, keeps the form and never logs the password', async () => {
  const refusal = new ApiError('账号或密码不正确', { httpStatus: 400, apiCode: 400 })
  api.loginById.mockRejectedValue(refusal)
  const login = open({ account: '20017', password: 'secret' })
  await login.submit()
  expect(login.error.value).toBe('账号或密码不正确')
  expect(login.busy.value).toBe(false)
  expect(login.entry.password).toBe('secret')
  // The request failed before a session existed, so neither the token nor the method was stored.
  expect([useUserStore().token, localStorage.getItem('last_login_method')]).toEqual(['', null])
  expect(log.mock.calls).toEqual([['[login]', { message: refusal.message, status: 400, apiCode: 400 }]])
})

it('requires a default password to be changed before a phone number is bound', async () => {
  // Both duties are due here, and the order in which completeSignIn looks for them decides that
  // the password comes first.
  answerWith({ ...worker, need_change_password: true, requires_phone_bind: true, phone_bound: false })
  const login = open({ account: '20017', password: 'secret' })
  await login.submit()
  expect(router.push).toHaveBeenCalledWith({
    path: '/account-security',
    query: { from: 'login', action: 'change-pwd' },
  })
  expect(hardNavigate).not.toHaveBeenCalled()
  // The user may come back to the form from the account page, so it is unlocked.
  expect(login.busy.value).toBe(false)
})

it('remembers the account only when 记住我 is ticked', async () => {
  answerWith(worker)
  const first = open({ account: '20017', password: 'secret' })
  first.keepsAccount.value = true
  await first.submit()
  // With the token still held, the next open would treat the user as signed in and leave the form.
  useUserStore().logout()
  const second = open()
  expect([second.entry.account, second.entry.password, second.keepsAccount.value]).toEqual([
    '20017',
    '',
    true,
  ])
  second.entry.password = 'secret'
  second.keepsAccount.value = false
  await second.submit()
  useUserStore().logout()
  expect(open().entry.account).toBe('')
})

it('opens the home page at once when the user is already signed in', () => {
  // Stored before open, because the check for an existing session runs during setup.
  localStorage.setItem('token', 'held')
  localStorage.setItem('userInfo', JSON.stringify(worker))
  expect(open().alreadySignedIn).toBe(true)
  expect(hardNavigate).toHaveBeenCalledWith('/home', { replace: true })
})

it('can switch back to the password after SMS turn out to be unavailable', async () => {
  let response: (capabilities: { sms_mode: string }) => void = () => undefined
  // The promise is resolved by hand further down, so that the form is already in SMS mode when the
  // answer arrives.
  api.getAuthCapabilities.mockReturnValue(new Promise((resolve) => (response = resolve)))
  const login = open({ account: '13800000001' })
  login.switchMode()
  expect(login.mode.value).toBe('sms')
  response({ sms_mode: 'temporarily_unavailable' })
  await vi.waitFor(() => expect(login.smsUnavailable.value).toBe(true))
  login.switchMode()
  expect(login.mode.value).toBe('password')
})

it('allows no new code for a minute, measured by the clock', async () => {
  // Fake timers must be in place before the form is opened, so that the countdown uses the fake
  // clock from its start.
  vi.useFakeTimers()
  try {
    const { sms, error } = open({ account: '13800000001' })
    // The first reply refuses within a successful response and starts no countdown. The empty
    // object of the second counts as sent.
    api.sendSms.mockResolvedValueOnce({ success: false, message: '请求太频繁' }).mockResolvedValue({})
    await sms.request()
    expect([error.value, sms.secondsLeft]).toEqual(['请求太频繁', 0])
    await sms.request()
    expect([error.value, sms.secondsLeft]).toEqual(['', 60])
    vi.advanceTimersByTime(1000)
    expect(sms.secondsLeft).toBe(59)
    // Moves the clock without running timers, as when a page is suspended. After 1 + 50 + 1
    // seconds, 60 - 52 = 8 remain; counting ticks would give 58.
    vi.setSystemTime(Date.now() + 50_000)
    vi.advanceTimersByTime(1000)
    expect(sms.secondsLeft).toBe(8)
  } finally {
    vi.useRealTimers()
  }
})
