/*
 * Registers workers and bosses and signs users in by password, SMS code or a mini-program's
 * ticket. Each of these paths first settles on an account and then ends in signInReply, which
 * opens a session and returns its token with the user. Registration is wrapped so that a repeated
 * request finds the account it already created. A phone number verified through a friend's link is
 * stored before registration, and newAccount reads it later to record who referred the new user.
 */
import type { NewAccount, NewFactoryAccount, SignInReply } from '../../src/core/model/user'
import { deviceName, devicePlatform } from '../../src/core/model/deviceName'
import {
  type Account,
  type AccountFields,
  describeUser,
  hashPassword,
  NEW_ACCOUNT,
  newShareCode,
  openSession,
} from '../accounts'
import type { Api, ApiRequest, Handler } from '../api'
import { minutesFromNow, now } from '../clock'
import type { Database, AllFields } from '../database'
import { number, plainText, text } from '../fields'
import { salaryType, wageRate } from '../payTerms'
import { refuse } from '../refusal'
import { phoneNumber, registrationPassword, type SecretChecker, sendSmsCode } from '../secrets'
import { offersApple, offersWechat, smsMode } from '../settings'
import { oneTimeTickets } from '../tickets'
import { insertFactory, invitingFactory, admitMember } from './factory/people/joining'

declare module '../database' {
  interface Kinds {
    invited_phone: InvitedPhone
    arrival: Arrival
  }
}

export const accountByPhone = (db: Database, phone: string) => db.first('account', { phone })
/** Mentions other ways to sign in, because users who removed their number must not register again. */
export const NO_ACCOUNT_OF_PHONE = '没有账号绑定这个手机号。已有账号请用工号和密码登录，第一次用请先注册'
const byName = (db: Database, username: string) => db.first('account', { username })

/** Opens a session for the device that sent the request, and returns its token with the user. */
export function signInReply({ db, body, headers }: ApiRequest, account: Account) {
  // What the client says about its device wins; the user agent only fills in a missing name or
  // platform. Client values are cut to 200 characters.
  const userAgent = headers.get('user-agent') ?? ''
  const device = {
    device_id: plainText(body.device_id).slice(0, 200),
    device_name: plainText(body.device_name).slice(0, 200) || deviceName(userAgent),
    platform: plainText(body.platform).slice(0, 200) || devicePlatform(userAgent),
  }
  return {
    token: openSession(db, account.id, device),
    user: describeUser(db, account),
  } satisfies Pick<SignInReply, 'token' | 'user'>
}

/** A first sign-in, with the request that caused it. */
interface Arrival {
  /**
   * Identifies the request, so that a repetition can be matched to the account in user_id.
   */
  write_digest: string
  user_id: number
}
const ARRIVAL_MINUTES = 60

/**
 * Wraps the handler of a first sign-in. A request that is repeated because its response was lost signs in to
 * the same account, instead of creating another.
 */
export const repeatableSignIn =
  (handler: Handler): Handler =>
  (request) => {
    const { db, writeKey, writeDigest } = request
    // Without a write key a repetition can't be recognised, so the handler simply runs.
    if (!writeKey) return handler(request)
    const earlier = db.first('arrival', { write_digest: writeDigest })
    // An arrival counts for 60 minutes. After that, or if its account is gone, the request is
    // handled as a new one.
    const known = earlier && earlier.created_at > minutesFromNow(-ARRIVAL_MINUTES)
    const account = known && db.get('account', earlier.user_id)
    if (account) return signInReply(request, account)
    const reply = handler(request) as Partial<ReturnType<typeof signInReply>>
    // Stored only once the handler has returned a user. A refused registration leaves no arrival,
    // so the user can correct the input and try again.
    if (reply.user) db.insert('arrival', { write_digest: writeDigest, user_id: reply.user.id })
    return reply
  }

/** The user who referred this person, by a typed code or a link for which the phone number was verified. */
function referrerOf(db: Database, code: string, phone?: string | null) {
  // A code that belongs to an account takes precedence over a verified phone number. An empty or
  // unknown code falls through to the number.
  const referrer = code && db.first('account', { share_code: code.toUpperCase() })
  if (referrer || !phone) return referrer || undefined
  // Only the last invitation found for the number counts; if it has expired, earlier ones aren't
  // tried.
  const invited = db.find('invited_phone', { phone }).at(-1)
  return invited && invited.expires_at > now() ? { id: invited.user_id } : undefined
}

/** A phone number that was verified through a friend's link, before its owner registers. */
interface InvitedPhone {
  phone: string
  user_id: number
  expires_at: string
}
const INVITED_DAYS = 30

/** Creates an account, with a generated name if `fields` contains none. */
export function newAccount(db: Database, fields: Partial<AccountFields>, referralCode = '') {
  // The share code also serves as the ending of a generated name.
  const code = newShareCode(db)
  const username = fields.username ?? `工友${code}`
  // The order of the spreads matters: the given fields replace defaults such as the nickname, but
  // referred_by comes last, so it is always the result of the lookup here.
  return db.insert('account', {
    ...NEW_ACCOUNT,
    username,
    nickname: username,
    share_code: code,
    ...fields,
    referred_by: referrerOf(db, referralCode, fields.phone)?.id ?? null,
  })
}

/** Checks what every registration needs: an unused phone number, its SMS code, and a password. */
function checkedCredentials({ db, body }: ApiRequest, checker: SecretChecker) {
  // The formats are checked before the SMS code, and whether the number is taken only after it.
  // That way, only someone who has the code for a number learns that it is registered.
  const phone = phoneNumber(body.phone)
  const password = registrationPassword(body.password)
  checker.checkSmsCode(db, phone, 'register', body.sms_code)
  if (accountByPhone(db, phone)) refuse('该手机号已注册，请直接登录')
  return { phone, password: hashPassword(password) }
}

/** Registers a boss together with a new factory. */
function registerFactory(request: ApiRequest, checker: SecretChecker) {
  const { db, body } = request
  const name = text(body.name, 'word') || refuse('请输入姓名')
  const credentials = checkedCredentials(request, checker)
  type AboutFactory = Required<Omit<NewFactoryAccount, 'name' | 'phone' | 'password' | 'sms_code'>>
  // The form's factory_name and contact_phone are taken out because the factory row calls them
  // name and phone. They fall back to a name made from the boss's and to the boss's own number.
  // Since the type is Required, a field added to the form's model must be handled here before this
  // compiles.
  const { factory_name, contact_phone, ...about }: AboutFactory = {
    factory_name: text(body.factory_name, 'partner') || `${name}的工厂`,
    industry: text(body.industry, 'partner'),
    scale: text(body.scale, 'partner'),
    address: text(body.address),
    contact_phone: text(body.contact_phone, 'word') || credentials.phone,
  }
  // The factory has to exist before the account, whose membership refers to its id.
  const factory = insertFactory(db, {
    ...about,
    name: factory_name,
    phone: contact_phone,
    contact_person: name,
  })
  const membership = { factory_id: factory.id, factory_role: 'boss' as const, joined_at: now() }
  return signInReply(request, newAccount(db, { username: name, ...credentials, ...membership }))
}

/** Registers a worker. With a factory's invitation code, the worker joins it. */
function register(request: ApiRequest, checker: SecretChecker) {
  const { db, body } = request
  const username = text(body.username, 'word') || refuse('请输入显示名')
  // Checked before the credentials, so a taken name is refused without looking at the SMS code.
  if (byName(db, username)) refuse('该显示名已被使用')
  // A blank rate is stored as null, meaning not given, rather than as zero.
  const rate = (value: unknown) => (text(value) ? wageRate(value) : null)
  const fields: AllFields<NewAccount, 'sms_code' | 'invite_code' | 'referral_code'> = {
    username,
    ...checkedCredentials(request, checker),
    salary_type: salaryType(body.salary_type, 'piece'),
    daily_salary: rate(body.daily_salary),
    monthly_salary: rate(body.monthly_salary),
  }
  // The account is created before the invitation code is looked at, because admitMember needs its
  // id.
  const account = newAccount(db, fields, text(body.referral_code))
  if (!text(body.invite_code)) return signInReply(request, account)
  // The reply is built from the account that admitMember returns, not from the one created above,
  // which has no factory yet.
  return signInReply(
    request,
    admitMember(request, account.id, invitingFactory(db, checker, text(body.phone), body.invite_code).id),
  )
}

/** Endpoints for registration and for signing in, except through WeChat, WeCom or Apple. */
export function addSignInRoutes(api: Api, checker: SecretChecker) {
  const open = { open: true }

  // Builds a password handler from a way to find the account and the name of the body field that
  // was typed. The search may find nothing, so checkPassword has to refuse a missing account: the
  // line after it relies on having one.
  const withPassword =
    (find: (request: ApiRequest) => Account | undefined, typed: string): Handler =>
    (request) => {
      const account = find(request)
      checker.checkPassword(account, request.body.password, text(request.body[typed]))
      return signInReply(request, account!)
    }
  api.post(
    '/independent/login-by-id',
    withPassword(({ db, body }) => {
      const id = text(body.id)
      // The same field takes a phone number or an account number. Eleven digits starting with 1
      // are looked up as a phone number, and anything else, such as 42, as an account id. Text
      // that isn't a number becomes 0.
      return /^1\d{10}$/.test(id) ? accountByPhone(db, id) : db.get('account', number(id) || 0)
    }, 'id'),
    open,
  )
  api.post(
    '/independent/login-by-phone',
    withPassword(({ db, body }) => accountByPhone(db, text(body.phone)), 'phone'),
    open,
  )
  api.post(
    '/independent/login',
    withPassword(({ db, body }) => byName(db, text(body.username)), 'username'),
    open,
  )
  api.post(
    '/independent/login-by-sms',
    (request) => {
      const phone = phoneNumber(request.body.phone)
      // The code is checked first, so the reply that no account has this number goes only to
      // someone who received a code on it.
      checker.checkSmsCode(request.db, phone, 'login', request.body.code)
      return signInReply(request, accountByPhone(request.db, phone) ?? refuse(NO_ACCOUNT_OF_PHONE))
    },
    open,
  )
  api.post(
    '/independent/send-sms',
    ({ db, body }) => sendSmsCode(db, phoneNumber(body.phone), body.purpose),
    open,
  )
  // Both registrations are wrapped because they create accounts; the sign-ins above only look one
  // up and can be repeated as they are.
  api.post(
    '/independent/register',
    repeatableSignIn((request) => register(request, checker)),
    open,
  )
  api.post(
    '/factory/register',
    repeatableSignIn((request) => registerFactory(request, checker)),
    open,
  )
  api.post(
    '/independent/invite/verify-phone',
    ({ db, body }) => {
      const phone = phoneNumber(body.phone)
      const code = text(body.ref).toUpperCase()
      // The friend is looked up before the SMS code is checked, so a bad link is reported first.
      // An empty code is refused without a search.
      const friend =
        (code && db.first('account', { share_code: code })) || refuse('邀请链接无效，请让好友重新分享')
      checker.checkSmsCode(db, phone, 'invite_binding', body.sms_code)
      // 30 days are 43,200 minutes. The same time is stored and returned, so the client sees the
      // limit that referrerOf applies.
      const expires = minutesFromNow(INVITED_DAYS * 24 * 60)
      db.insert('invited_phone', { phone, user_id: friend.id, expires_at: expires })
      return { verified: true, expires_at: expires }
    },
    open,
  )
  // A blank name is reported as not available.
  api.get(
    '/independent/check-username',
    ({ db, query }) => ({ available: Boolean(text(query.username)) && !byName(db, text(query.username)) }),
    open,
  )
  // Open, so that a client without a session gets an answer too: signed_in is false and the user
  // null.
  api.get(
    '/independent/auth-status',
    ({ db, account }) => ({ signed_in: Boolean(account), user: account ? describeUser(db, account) : null }),
    open,
  )

  api.get(
    '/independent/auth-capabilities',
    () => ({ sms_mode: smsMode(), wechat: offersWechat(), apple: offersApple() }),
    open,
  )
  api.get('/independent/wechat-app/status', () => ({ enabled: offersWechat() }), open)
  api.get('/independent/wechat-oa/status', () => ({ enabled: offersWechat() }), open)
  api.get('/independent/apple-app/status', () => ({ enabled: offersApple() }), open)
  // A mini-program passes its session to the page it opens, by a ticket that can be used once.
  const tickets = oneTimeTickets<number>()
  // Issuing a ticket needs a signed-in user, while exchanging it is open, since the opened page
  // has no session yet.
  api.post('/independent/mp-session/create', ({ user }) => ({ ticket: tickets.issue(user.id) }))
  api.post(
    '/independent/mp-session/exchange',
    (request) => {
      const userId = tickets.redeem(request.body.ticket)
      // A ticket that can't be redeemed and an account that no longer exists lead to the same
      // refusal.
      const account = userId && request.db.get('account', userId)
      return signInReply(request, account || refuse('登录凭证已失效，请重新登录'))
    },
    open,
  )
}
