import { createHash, randomBytes, randomInt, scryptSync, timingSafeEqual } from 'node:crypto'
import type { UserInfo } from '../src/core/model/user'
import { minutesFromNow, now, today } from './clock'
import type { Database, Row, AllFields } from './database'
import {
  changePayTerms,
  ensurePayTerms,
  NO_PAY_AGREED,
  payTermsOf,
  payTermsIn,
  type PayTerms,
} from './payTerms'
import { operatorPhone, SMS_OFF, smsMode } from './settings'

declare module './database' {
  interface Kinds {
    account: AccountFields
    session: SessionFields
    identity: IdentityFields
    sign_in: SignIn
  }
}

export type FactoryRole =
  | 'boss'
  | 'manager'
  | 'director'
  | 'admin'
  | 'finance'
  | 'inspector'
  | 'warehouse'
  | 'supervisor'
  | 'leader'
  | 'worker'

/** A right given in person: a bare key holds everywhere, a record only within one warehouse or team. */
export type Grant = string | { key: string; scope_type: string | null; scope_id: number | null }

/** What a factory keeps of its member; gone when the person leaves. */
interface MemberFields {
  group_id?: number | null
  joined_at?: string | null
  trade_id?: number | null
  skill_level?: string | null
  custom_role_id?: number | null
  can_retro_record?: boolean
  /** The teams this manager is in charge of; none: the whole factory. */
  scope_group_ids?: number[]
  /** Keys of the role that this person does not get. */
  withheld?: string[]
}

export interface AccountFields extends MemberFields, PayTerms {
  /** A member's terms for work of his own; the account's are then the factory's, and nobody sets those for himself. */
  own_pay?: PayTerms
  username: string
  nickname: string
  phone: string | null
  /** Salt and digest, see `hashPassword`; null: the account has no password. */
  password: string | null
  need_change_password: boolean
  /** The factory that opened this account for its worker may set its password and phone, as long as he is there. */
  opened_by?: number | null
  /** Came in through another maker's sign-in, and has to name a phone number before anything else. */
  must_bind_phone: boolean
  factory_id: number | null
  factory_role: FactoryRole | null
  /** What this person may do beyond the role. */
  permissions: Grant[]
  share_code: string
  /** Who invited this person. */
  referred_by?: number | null
  /** The trade, as the work file names it. */
  work_type?: string
  skill_tags: string[]
  id_changed_count: number
  /** What the person's book starts from. */
  initial_balance_cents: number
}
export type Account = Row<AccountFields>

export interface SessionFields {
  user_id: number
  token_hash: string
  expires_at: string
  last_seen_at: string
  device_id: string
  device_name: string
  platform: string
  revoked_at: string | null
}

/** When somebody signed in last; sessions end, and are forgotten then. */
interface SignIn {
  user_id: number
  signed_in_at: string
}

const SESSION_DAYS = 30

export function hashPassword(password: string) {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32).toString('hex')}`
}

export function passwordFits(password: string, stored: string | null) {
  const [salt, digest] = stored?.split(':') ?? []
  if (!salt || !digest) return false
  return timingSafeEqual(scryptSync(password, Buffer.from(salt, 'hex'), 32), Buffer.from(digest, 'hex'))
}

/** Six digits that nobody has yet: they are read aloud, and typed on a phone's number keys. */
export function newShareCode(db: Database): string {
  const code = String(randomInt(100_000, 1_000_000))
  return db.first('account', { share_code: code }) ? newShareCode(db) : code
}

/** The one way to change an account: other terms of pay hold from today, and the former ones stay with their days. */
export function changeAccount(db: Database, id: number, fields: Partial<AccountFields>) {
  const before = db.get('account', id)!
  const after = db.change('account', id, fields)
  changePayTerms(db, { user_id: id, factory_id: null }, ownPayTerms(before), ownPayTerms(after))
  const [former, present] = [before, after].map(({ factory_id }) => ({ user_id: id, factory_id }))
  if (former!.factory_id && before.factory_id !== after.factory_id) ensurePayTerms(db, former!, before)
  if (after.factory_id) {
    const held = before.factory_id === after.factory_id ? before : payTermsOf(db, present!, after)(today())
    changePayTerms(db, present!, held, after, after.joined_at?.slice(0, 10))
  }
  return after
}

/** The terms on which somebody works for himself, in a factory or not. */
export const ownPayTerms = (account: AccountFields): PayTerms =>
  payTermsIn(account.own_pay ?? (account.factory_id ? NO_PAY_AGREED : account))

/** A factory's member starts without anything agreed, and finds his own terms again when he leaves. */
export const payFieldsOnJoining = (account: AccountFields) => ({
  ...NO_PAY_AGREED,
  own_pay: ownPayTerms(account),
})
export const payFieldsOnLeaving = (account: AccountFields) => ({
  ...ownPayTerms(account),
  own_pay: undefined,
})

export const NEW_ACCOUNT: AccountFields = {
  ...NO_PAY_AGREED,
  username: '',
  nickname: '',
  phone: null,
  password: null,
  need_change_password: false,
  must_bind_phone: false,
  factory_id: null,
  factory_role: null,
  permissions: [],
  share_code: '',
  skill_tags: [],
  id_changed_count: 0,
  initial_balance_cents: 0,
}

/**
 * The setting alone says who runs the service, and nothing that is stored. An account that a factory has opened is in that
 * factory's hands, whatever number it bears.
 */
export const isOperator = ({ phone, opened_by }: AccountFields) => phone === operatorPhone() && !opened_by

function noteSignIn(db: Database, user_id: number) {
  const last = db.first('sign_in', { user_id })
  if (last) db.change('sign_in', last.id, { signed_in_at: now() })
  else db.insert('sign_in', { user_id, signed_in_at: now() })
}

const digestOf = (token: string) => createHash('sha256').update(token).digest('hex')

export function openSession(db: Database, userId: number, device: Partial<SessionFields> = {}) {
  const token = randomBytes(32).toString('base64url')
  // Signing in anew on a device leaves its former sign-in behind.
  const former = { user_id: userId, device_id: device.device_id, revoked_at: null }
  if (device.device_id) for (const { id } of db.find('session', former)) db.remove('session', id)
  db.insert('session', {
    user_id: userId,
    token_hash: digestOf(token),
    expires_at: minutesFromNow(SESSION_DAYS * 24 * 60),
    last_seen_at: now(),
    device_id: device.device_id ?? '',
    device_name: device.device_name ?? '',
    platform: device.platform || 'web',
    revoked_at: null,
  })
  noteSignIn(db, userId)
  return token
}

export function sessionOf(db: Database, token: string) {
  const session = db.first('session', { token_hash: digestOf(token) })
  if (!session || session.revoked_at || session.expires_at <= now()) return undefined
  // "Last active" is told in minutes, so not every request needs to write it down.
  if (session.last_seen_at > minutesFromNow(-1)) return session
  return db.change('session', session.id, { last_seen_at: now() })
}

const revoke = (db: Database, { id }: Row<SessionFields>) => db.change('session', id, { revoked_at: now() })

/** Signs the account out on every device, or on all but one. */
export function revokeSessions(db: Database, userId: number, exceptId?: number) {
  for (const session of db.find('session', { user_id: userId, revoked_at: null }))
    if (session.id !== exceptId) revoke(db, session)
}

const factoryNameOf = (db: Database, account: Account) =>
  account.factory_id ? ((db.get('factory', account.factory_id)?.name as string | undefined) ?? '') : ''

/** A person of WeChat or Apple whom this service knows. */
export interface IdentityFields {
  maker: 'wechat' | 'apple'
  subject: string
  user_id: number
}

export const wechatOf = (db: Database, userId: number) =>
  db.first('identity', { maker: 'wechat', user_id: userId })

/** Without SMS nobody could bind a phone, and would be held up for good. */
const requiresPhone = ({ phone, must_bind_phone }: Account) =>
  must_bind_phone && !phone && smsMode() !== SMS_OFF

/** The record the client keeps of its user. It merges what it gets, so every field is there, also when it says no. */
export function describeUser(db: Database, account: Account) {
  return {
    id: account.id,
    user_id: account.id,
    permanent_id: String(account.id),
    phone: account.phone,
    name: account.nickname,
    nickname: account.nickname,
    username: account.username,
    role: account.factory_id ? account.factory_role : 'independent',
    admin_role: isOperator(account) ? 'super_admin' : null,
    factory_id: account.factory_id,
    factory_name: factoryNameOf(db, account),
    factory_role: account.factory_role,
    // How a factory pays its member is told there; this is for work of his own.
    salary_type: ownPayTerms(account).salary_type,
    need_change_password: account.need_change_password,
    requires_phone_bind: requiresPhone(account),
    phone_bound: Boolean(account.phone),
    has_usable_password: Boolean(account.password),
    wechat_bound: Boolean(wechatOf(db, account.id)),
    id_changed_count: account.id_changed_count,
    share_code: account.share_code,
  } satisfies AllFields<UserInfo, 'display_name' | 'avatar' | 'shareCode'>
}
