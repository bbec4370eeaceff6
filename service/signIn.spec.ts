/*
 * Tests signing in, changing the account, registering and the first sign-in with WeChat, through
 * requests to a service that is created anew for each test. Helpers send requests with or without
 * a session and obtain SMS codes. The WeChat flows pass a ticket from each response to the next
 * step, so the order of requests within a test matters.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { today } from './clock'
import type { Fields } from './database'
import type { SmsPurpose } from './secrets'
import { demoPassword } from './settings'
import { type TestRequest, createTestService } from './testService'

/**
 * The first two numbers belong to accounts in `DEMO_ACCOUNTS`. The third belongs to none, so tests
 * can register it.
 */
const WORKER = '13800000001'
const BOSS = '13800000002'
const NEWCOMER = '13911112222'
let service: ReturnType<typeof createTestService>
let worker: TestRequest

// A new service per test keeps changed passwords, blocked accounts and bound numbers from reaching
// the next one. `worker` sends requests in a session of the first demonstration account.
beforeEach(async () => {
  service = createTestService()
  worker = await service.as(WORKER)
})
// Without this, a simulated clock or a stubbed setting would carry over into later tests.
afterEach(() => {
  service.close()
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/**
 * Sends no session unless `headers` has one, unlike `worker`.
 */
const post = (path: string, body: Fields, headers?: Record<string, string>) =>
  service.request('POST', path, body, headers)
/** Sends a request with a phone number and a new SMS code for it. */
const postWithCode = async (path: string, purpose: SmsPurpose, phone: string, body: Fields = {}) =>
  post(path, { phone, sms_code: await service.smsCode(phone, purpose), ...body })
const bearer = (token: string) => ({ authorization: `Bearer ${token}` })

describe('sign-in', () => {
  it('responds with 401 to an expired session, but not to a wrong password or code', async () => {
    // A token that no session has, as a device might still send after its session has ended.
    const stale = bearer('long-gone')
    const wrong = [
      await post('/independent/login-by-id', { id: WORKER, password: 'nope1234' }, stale),
      await post('/independent/login-by-sms', { phone: WORKER, code: '000000' }, stale),
      await post('/independent/mp-session/exchange', { ticket: 'used' }, stale),
    ]
    // 400 rather than 401, although the token is invalid too: these paths judge only what was
    // entered.
    expect(wrong.map(({ status }) => status)).toEqual([400, 400, 400])
    // With the same invalid token, the right code still signs in.
    const code = await service.smsCode(WORKER, 'login')
    const right = await post('/independent/login-by-sms', { phone: WORKER, code }, stale)
    expect(right.data.user).toMatchObject({
      phone: WORKER,
      factory_id: null,
      admin_role: null,
      need_change_password: false,
    })

    // Logging out ends the session on the service, so the same token now gets 401.
    await worker('POST', '/independent/logout')
    expect(await worker('GET', '/independent/stats')).toMatchObject({ status: 401, code: 401 })
  })

  it('accepts a repeated password change, whose first response may have been lost', async () => {
    const change = { old_password: demoPassword(), new_password: 'jigong2027' }
    const changePassword = async (body: Fields = change) =>
      (await worker('POST', '/independent/change-password', body)).message
    // The calls run one after the other. The second sends an old password that has just been
    // replaced, and passes because the new one is already in place.
    expect([await changePassword(), await changePassword()]).toEqual(['ok', 'ok'])
    // With a different new password it is no repetition, so the outdated old password is refused.
    expect(await changePassword({ ...change, new_password: 'another2027' })).toBe('旧密码不正确')
    expect(await service.as(WORKER, 'jigong2027')).toBeTypeOf('function')
  })

  it('refuses the initial password as the new one', async () => {
    const initialPassword = demoPassword()
    // This account is the one with `hasFirstPassword` in the settings. The seed gives it the same
    // password as the others.
    const { data } = await post('/independent/login-by-id', { id: '13800000010', password: initialPassword })
    const same = { old_password: initialPassword, new_password: initialPassword }
    expect((await post('/independent/change-password', same, bearer(data.token))).status).toBe(400)
  })

  it('blocks an account after ten wrong passwords, but no other account', async () => {
    const guess = () => post('/independent/login-by-id', { id: WORKER, password: 'wrong123' })
    // Ten attempts get the ordinary refusal, and only the eleventh is answered with 429.
    for (let tries = 0; tries < 10; tries++) expect((await guess()).status).toBe(400)
    expect((await guess()).status).toBe(429)
    expect(await service.as(BOSS)).toBeTypeOf('function')
  })

  it('accepts a code for five minutes and only for its purpose, and sends the next one after a minute', async () => {
    // Only `Date` is simulated. Real timers keep running, so that requests can still complete.
    vi.useFakeTimers({ toFake: ['Date'] })
    const signIn = (code: string) => post('/independent/login-by-sms', { phone: WORKER, code })
    // This code is for another purpose, so signing in with it must fail. `code` is used again
    // below, after a login code was sent: that works because the demonstration's codes all have
    // the same text, and only the purpose and time differ.
    const code = await service.smsCode(WORKER, 'reset_password')
    expect((await signIn(code)).status).toBe(400)
    await service.smsCode(WORKER, 'login')
    const again = () => post('/independent/send-sms', { phone: WORKER, purpose: 'login' })
    expect((await again()).status).toBe(429)
    // 61 seconds after the first login code, just past the one-minute wait.
    vi.setSystemTime(Date.now() + 61_000)
    expect((await again()).status).toBe(200)
    // 299 seconds after the second login code, one second short of five minutes. The first one is
    // 360 seconds old by now, so the validity counts from the latest.
    vi.setSystemTime(Date.now() + 299_000)
    expect((await signIn(code)).status).toBe(200)
    // Now 301 seconds have passed since the last code was sent.
    vi.setSystemTime(Date.now() + 2_000)
    expect((await signIn(code)).status).toBe(400)
  })

  it('keeps one session per device', async () => {
    const signIn = async () => {
      const { data } = await post('/independent/login-by-id', {
        id: WORKER,
        password: 'Kelvra2027',
        device_id: 'dev_1',
      })
      // Returns a function instead of a response, so that both sessions can be tried after the
      // second sign-in.
      return () => service.request('GET', '/independent/profile', undefined, bearer(data.token))
    }
    const first = await signIn()
    const second = await signIn()
    // The second sign-in with the same `device_id` has ended the first session.
    expect([(await first()).status, (await second()).status]).toEqual([401, 200])
    // The session from `beforeEach` survives, so signing in on one device doesn't end the
    // account's other sessions.
    expect((await worker('GET', '/independent/profile')).status).toBe(200)
  })
})

describe('the account', () => {
  it('refuses a phone number that replaces another without verification, or that another account has', async () => {
    // The code is valid for the new number, so the refusal is due to the number that the account
    // already has.
    const hijack = { phone: NEWCOMER, sms_code: await service.smsCode(NEWCOMER, 'bind_phone') }
    expect((await worker('POST', '/independent/bind-phone', hijack)).message).toContain('更换手机号')
    // Both codes are valid. What remains to refuse is that the new number belongs to the boss.
    const change = {
      old_phone: WORKER,
      sms_code: await service.smsCode(WORKER, 'change_phone_old'),
      new_phone: BOSS,
      new_sms_code: await service.smsCode(BOSS, 'change_phone_new'),
    }
    expect((await worker('POST', '/independent/change-phone', change)).message).toContain('已绑定其他账号')
  })

  it('ends all sessions after the password was reset', async () => {
    const reset = (password: string) =>
      postWithCode('/independent/reset-password', 'reset_password', WORKER, { new_password: password })
    // A password that is too simple is refused, and the reset can then be repeated with a better
    // one.
    expect((await reset('ABCD1234')).message).toContain('过于简单')
    expect((await reset('xinmima77')).status).toBe(200)
    // `worker` signed in before the reset, so its session must be gone.
    expect((await worker('GET', '/independent/profile')).status).toBe(401)
    const again = { id: WORKER, password: 'xinmima77' }
    expect((await post('/independent/login-by-id', again)).data.token).toBeTruthy()
  })
})

describe('registration', () => {
  const form = { username: '小钱', password: 'jigong2027', salary_type: 'piece' }
  // `body` is spread last, here and in `postWithCode`, so a test can replace any field, even the
  // valid SMS code.
  const register = (phone: string, body: Fields = {}) =>
    postWithCode('/independent/register', 'register', phone, { ...form, ...body })

  it('creates a worker with an empty ledger, and refuses the same phone number again', async () => {
    // Replaces the valid code with a wrong one. The next registration succeeds, so the failed one
    // hasn't taken the number.
    expect((await register(NEWCOMER, { sms_code: '1' })).status).toBe(400)
    // An explicit null for the salary must be accepted like a missing field.
    const { data } = await register(NEWCOMER, { monthly_salary: null })
    expect(data.user.permanent_id).toBe(String(data.user.id))
    expect((await register(NEWCOMER, { username: '小钱二' })).message).toContain('已注册')
    const stats = await service.request('GET', '/independent/stats', undefined, bearer(data.token))
    expect(stats.data).toMatchObject({ month_amount: '0.00', today_count: 0 })
  })

  it('creates a boss with a factory, which others join as workers with its invitation code', async () => {
    const boss = { name: '钱老板', password: 'jigong2027', factory_name: '钱记' }
    const { data } = await postWithCode('/factory/register', 'register', NEWCOMER, boss)
    expect(data.user).toMatchObject({ factory_name: '钱记', factory_role: 'boss' })
    const { data: invitation } = await post('/factory/invite', {}, bearer(data.token))
    // An unknown invitation code fails the whole registration instead of creating a worker without
    // a factory. The same number can therefore register on the next line.
    expect((await register('13911114444', { invite_code: 'NOCODE' })).status).toBe(400)
    const { data: joined } = await register('13911114444', { invite_code: invitation.code as string })
    expect(joined.user).toMatchObject({ factory_id: data.user.factory_id, factory_role: 'worker' })

    // The boss is notified of the new worker, and the factory has its initial roles.
    const load = async (path: string) =>
      (await service.request('GET', path, undefined, bearer(data.token))).data as {
        list: { title: string }[]
      }
    expect((await load('/notifications')).list.map(({ title }) => title)).toContain('有新员工加入')
    expect(await load('/factory/roles')).toHaveLength(4)
  })
})

describe('the first sign-in with WeChat', () => {
  // The setting is read at each call, so stubbing it here is enough. The `afterEach` above resets
  // it.
  beforeEach(() => vi.stubEnv('WECHAT_LOGIN', 'on'))

  // The code stands for the WeChat user: the same text signs in the same person again, another
  // text somebody else.
  const signInWithWechat = async (code = 'somebody') =>
    (await post('/independent/login-by-wechat-app', { code })).data
  const step = (name: string, body: Fields) => post(`/independent/wechat-first-login/${name}`, body)
  // Exchanges the ticket of the WeChat sign-in and a verified phone number for the ticket of the
  // next step. Returns only the response's data, which is null when refused.
  const verify = async (ticket: string, phone: string) =>
    (
      await postWithCode('/independent/wechat-first-login/verify-phone', 'wechat_bind', phone, {
        bind_ticket: ticket,
      })
    ).data

  it('creates an account for a new phone number, and signs in to it the next time', async () => {
    const { bind_ticket } = await signInWithWechat()
    const { password_ticket, account_exists } = await verify(bind_ticket, NEWCOMER)
    expect(account_exists).toBe(false)
    // A password that is refused doesn't use up the ticket, which the next request sends again.
    expect((await step('set-password', { password_ticket, new_password: 'short1' })).status).toBe(400)
    const done = await step('set-password', { password_ticket, new_password: 'jigong2027' })
    expect(done.data.user).toMatchObject({ phone: NEWCOMER, wechat_bound: true, has_usable_password: true })
    // After success the ticket is spent, so it can't set another password.
    expect((await step('set-password', { password_ticket, new_password: 'jigong2028' })).status).toBe(400)
    // The same WeChat user now gets the account directly, without tickets.
    expect((await signInWithWechat()).user.id).toBe(done.data.user.id)
  })

  it('links an existing account only after confirmation, and keeps its password', async () => {
    const { bind_ticket } = await signInWithWechat()
    const first = await verify(bind_ticket, WORKER)
    expect(first).toMatchObject({ confirmation_required: true, phone_masked: '138****0001' })
    // The user cancels, and submits the same form again.
    const again = await step('verify-phone', { bind_ticket, phone: WORKER, sms_code: '' })
    // The repeated form has an empty SMS code and still yields a ticket, because this number was
    // already verified for the same `bind_ticket`.
    const { confirm_ticket } = again.data
    // Sends a new password on purpose. The checks below show that it is ignored: the old one still
    // signs in and this one doesn't.
    const joined = await step('confirm-existing-account', { confirm_ticket, new_password: 'feinde2027' })
    expect(joined.data.user).toMatchObject({ phone: WORKER, wechat_bound: true })
    expect(await service.as(WORKER)).toBeTypeOf('function')
    expect((await post('/independent/login-by-id', { id: WORKER, password: 'feinde2027' })).status).toBe(400)

    const other = await signInWithWechat('somebody else')
    // The account is already linked to the first WeChat user, so a second one can't be linked,
    // even with a valid SMS code.
    expect(await verify(other.bind_ticket, WORKER)).toBeNull()
  })

  it('requires a phone number only while SMS can be sent', async () => {
    vi.stubEnv('SMS_MODE', 'temporarily_unavailable')
    const { bind_ticket } = await signInWithWechat()
    // While SMS is off, the account can be completed from the WeChat ticket alone, without a phone
    // number or password.
    const { data } = await step('complete', { bind_ticket })
    expect(data.user).toMatchObject({ phone_bound: false, requires_phone_bind: false })
    // WeChat is the only way into this account so far, and unlinking it is refused.
    expect((await post('/independent/unbind-wechat', {}, bearer(data.token))).status).toBe(400)
    // An empty value counts as "available", because `smsMode` falls back with `||`.
    vi.stubEnv('SMS_MODE', '')
    expect((await signInWithWechat()).user.requires_phone_bind).toBe(true)
    const phone = { phone: NEWCOMER, sms_code: await service.smsCode(NEWCOMER, 'bind_phone') }
    const bind = (more: Fields) => post('/independent/bind-phone', { ...phone, ...more }, bearer(data.token))
    // The account has no password yet, so binding a number requires one. The refusal leaves the
    // SMS code valid for the next line.
    expect((await bind({})).status).toBe(400)
    expect((await bind({ new_password: 'jigong2027' })).status).toBe(200)
    expect((await signInWithWechat()).user).toMatchObject({ requires_phone_bind: false, phone_bound: true })
  })

  it('moves entries to the existing account when its phone number is added later', async () => {
    vi.stubEnv('SMS_MODE', 'temporarily_unavailable')
    const { bind_ticket } = await signInWithWechat()
    const { data: begun } = await step('complete', { bind_ticket })
    // Session of the temporary account, kept to check at the end that the merge closes it.
    const headers = bearer(begun.token)
    const work = { settlement_mode: 'daily', work_date: today(), amount_cents: 23000 }
    expect((await post('/independent/records', work, headers)).status).toBe(200)
    vi.stubEnv('SMS_MODE', '')
    const code = { phone: WORKER, sms_code: await service.smsCode(WORKER, 'bind_phone') }
    const { data: reply } = await post('/independent/bind-phone', code, headers)
    // The number belongs to an existing account, so nothing is merged before the user confirms.
    expect(reply).toMatchObject({ confirmation_required: true, phone_masked: '138****0001' })
    const { confirm_ticket } = reply
    const joined = await step('confirm-existing-account', { confirm_ticket, new_password: '' })
    expect(joined.data.user).toMatchObject({ phone: WORKER, wechat_bound: true })
    // Read through the existing account's own session: the entry made in the temporary account is
    // now in its ledger.
    const { data } = await worker('GET', `/independent/records?month=${today().slice(0, 7)}`)
    expect(data.list).toContainEqual(expect.objectContaining({ amount_cents: 23000 }))
    expect((await signInWithWechat()).user.id).toBe(joined.data.user.id)
    // The temporary account's session is no longer accepted, so no entries can be added to it
    // after the merge.
    expect((await post('/independent/records', work, headers)).status).toBe(401)
  })

  it("doesn't merge the account of a factory member, but accepts the phone number once it is free", async () => {
    vi.stubEnv('SMS_MODE', 'temporarily_unavailable')
    // SMS is off only for this step, which creates an account without a phone number.
    const { data: begun } = await step('complete', { bind_ticket: (await signInWithWechat()).bind_ticket })
    const headers = bearer(begun.token)
    vi.stubEnv('SMS_MODE', '')
    const boss = await service.as('13800000002')
    const { code } = (await boss('POST', '/factory/invite', {})).data
    // Joining a factory is what makes the difference to the previous test, where the same number
    // led to a merge.
    expect((await post('/factory/invite-codes/redeem', { code }, headers)).status).toBe(200)
    const phone = { phone: WORKER, sms_code: await service.smsCode(WORKER, 'bind_phone') }
    // Called twice with identical fields, so that only the state of the number's current owner
    // changes the outcome.
    const bind = () => post('/independent/bind-phone', { ...phone, new_password: 'jigong2027' }, headers)
    expect((await bind()).message).toContain('解绑手机号')
    // The worker gives up the number, and the same code is then accepted for the other account.
    await (
      await service.as(WORKER)
    )('POST', '/independent/unbind-phone', {})
    expect((await bind()).message).toBe('ok')
  })
})
