import {
  type Account,
  type AccountFields,
  NEW_ACCOUNT,
  describeUser,
  hashPassword,
  newShareCode,
  openSession,
} from '../accounts'
import type { Api, Ask, Handler } from '../api'
import { now } from '../clock'
import type { Database } from '../database'
import { number, text } from '../fields'
import { featureDisabled, refuse } from '../refusal'
import { type Secrets, newPassword, phoneNumber } from '../secrets'
import { offersApple, offersWechat, smsMode } from '../settings'
import { oneTimeTickets } from '../tickets'
import { invitingFactory } from './factory/joining'
import { salaryType, wageRate } from './profile'

const byPhone = (db: Database, phone: string) => db.first<AccountFields>('account', { phone })
const byName = (db: Database, username: string) => db.first<AccountFields>('account', { username })

export function signInReply({ db, body }: Ask, account: Account) {
  const device = {
    device_id: text(body.device_id),
    device_name: text(body.device_name),
    platform: text(body.platform),
  }
  return { token: openSession(db, account.id, device), user: describeUser(db, account) }
}

/** What every new account needs, whoever it is for: a free phone number, proven by its code, and a password. */
function newAccountFields({ db, body }: Ask, secrets: Secrets, username: string): AccountFields {
  const phone = phoneNumber(body.phone)
  const password = newPassword(body.password)
  secrets.checkSmsCode(phone, body.sms_code)
  if (byPhone(db, phone)) refuse('该手机号已注册，请直接登录')
  return {
    ...NEW_ACCOUNT,
    username,
    nickname: username,
    phone,
    password: hashPassword(password),
    share_code: newShareCode(),
  }
}

/** Whoever registers with a factory's invitation code starts as its worker. */
const invitedMembership = (db: Database, code: unknown): Partial<AccountFields> =>
  text(code) ? { factory_id: invitingFactory(db, code).id, factory_role: 'worker', joined_at: now() } : {}

/** A new boss together with the new factory. */
function registerFactory(ask: Ask, secrets: Secrets) {
  const { db, body } = ask
  const name = text(body.name, 20) || refuse('请输入姓名')
  const boss = newAccountFields(ask, secrets, name)
  const factory = db.insert('factory', {
    name: text(body.factory_name, 50) || `${name}的工厂`,
    industry: text(body.industry, 50),
    scale: text(body.scale, 50),
    address: text(body.address),
    phone: text(body.contact_phone, 20) || boss.phone,
    contact_person: name,
  })
  const membership = { factory_id: factory.id, factory_role: 'boss' as const, joined_at: now() }
  return signInReply(ask, db.insert<AccountFields>('account', { ...boss, ...membership }))
}

function register(ask: Ask, secrets: Secrets) {
  const { db, body } = ask
  const username = text(body.username, 20) || refuse('请输入显示名')
  if (byName(db, username)) refuse('该显示名已被使用')
  const rate = (value: unknown) => (text(value) ? wageRate(value) : null)
  const code = text(body.referral_code).toUpperCase()
  const referrer = code ? db.first('account', { share_code: code }) : undefined
  const account = db.insert('account', {
    ...newAccountFields(ask, secrets, username),
    ...invitedMembership(db, body.invite_code),
    salary_type: salaryType(body.salary_type, 'piece'),
    daily_salary: rate(body.daily_salary),
    monthly_salary: rate(body.monthly_salary),
    referred_by: referrer?.id ?? null,
  })
  return signInReply(ask, account)
}

/** All ways into an account. None of them looks at the sign-in that a request may still carry. */
export function answerSignIn(api: Api, secrets: Secrets) {
  const open = { open: true }

  const withPassword =
    (find: (ask: Ask) => Account | undefined, typed: string): Handler =>
    (ask) => {
      const account = find(ask)
      secrets.checkPassword(account, ask.body.password, text(ask.body[typed]))
      return signInReply(ask, account!)
    }
  api.post(
    '/independent/login-by-id',
    withPassword(({ db, body }) => {
      const id = text(body.id)
      return /^1\d{10}$/.test(id) ? byPhone(db, id) : db.get<AccountFields>('account', number(id) || 0)
    }, 'id'),
    open,
  )
  api.post(
    '/independent/login-by-phone',
    withPassword(({ db, body }) => byPhone(db, text(body.phone)), 'phone'),
    open,
  )
  api.post(
    '/independent/login',
    withPassword(({ db, body }) => byName(db, text(body.username)), 'username'),
    open,
  )
  api.post(
    '/independent/login-by-sms',
    (ask) => {
      const phone = phoneNumber(ask.body.phone)
      secrets.checkSmsCode(phone, ask.body.code)
      return signInReply(ask, byPhone(ask.db, phone) ?? refuse('该手机号还没有注册，请先注册'))
    },
    open,
  )
  api.post(
    '/independent/send-sms',
    ({ body }) => {
      phoneNumber(body.phone)
      if (smsMode() === 'temporarily_unavailable') refuse('短信服务暂不可用，请稍后再试')
      return { sent: true, expires_in: 300 }
    },
    open,
  )
  api.post('/independent/register', (ask) => register(ask, secrets), open)
  api.post('/factory/register', (ask) => registerFactory(ask, secrets), open)
  api.get(
    '/independent/check-username',
    ({ db, query }) => ({ available: Boolean(text(query.username)) && !byName(db, text(query.username)) }),
    open,
  )
  api.get('/independent/auth-status', ({ account }) => ({ signed_in: Boolean(account) }), open)

  api.get(
    '/independent/auth-capabilities',
    () => ({ sms_mode: smsMode(), wechat: offersWechat(), apple: offersApple() }),
    open,
  )
  api.get('/independent/wechat-app/status', () => ({ enabled: offersWechat() }), open)
  api.get('/independent/wechat-oa/status', () => ({ enabled: offersWechat() }), open)
  api.get('/independent/apple-app/status', () => ({ enabled: offersApple() }), open)
  const elsewhere =
    (offered: () => boolean, capability: string): Handler =>
    () =>
      offered() ? refuse('演示服务没有接入这种登录方式') : featureDisabled(capability)
  for (const path of [
    'login-by-wechat',
    'login-by-wechat-app',
    'wechat-oa/login-exchange',
    'wechat-first-login/verify-phone',
    'wechat-first-login/set-password',
    'wechat-first-login/complete',
    'wechat-first-login/confirm-existing-account',
  ])
    api.post(`/independent/${path}`, elsewhere(offersWechat, 'wechat_login'), open)
  for (const path of ['bind-wechat', 'bind-wechat-app'])
    api.post(`/independent/${path}`, elsewhere(offersWechat, 'wechat_login'))
  for (const path of ['login-by-apple-app', 'apple-first-login/verify-phone'])
    api.post(`/independent/${path}`, elsewhere(offersApple, 'apple_login'), open)
  api.post('/independent/bind-apple-app', elsewhere(offersApple, 'apple_login'))

  // A mini-program hands its sign-in over to the page it opens: by a ticket that works once.
  const tickets = oneTimeTickets<number>()
  api.post('/independent/mp-session/create', ({ user }) => ({ ticket: tickets.issue(user.id) }))
  api.post(
    '/independent/mp-session/exchange',
    (ask) => {
      const userId = tickets.redeem(ask.body.ticket)
      const account = userId && ask.db.get<AccountFields>('account', userId)
      return signInReply(ask, account || refuse('登录凭证已失效，请重新登录'))
    },
    open,
  )
}
