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

/** A right granted to a person: a key alone applies everywhere, a record only in one warehouse or team. */
export type Grant = string | { key: string; scope_type: string | null; scope_id: number | null }

/** A member's data in the factory, deleted when the person leaves. */
interface MemberFields {
  group_id?: number | null
  joined_at?: string | null
  trade_id?: number | null
  skill_level?: string | null
  custom_role_id?: number | null
  can_retro_record?: boolean
  /** The teams that this manager is responsible for; empty or missing means the whole factory. */
  scope_group_ids?: number[]
  /** Rights of the role that this person doesn't get. */
  withheld?: string[]
}

export interface AccountFields extends MemberFields, PayTerms {
  /**
   * A factory member's pay terms for work outside the factory. The account's other pay fields are then the
   * factory's terms, which members can't change themselves.
   */
  own_pay?: PayTerms
  username: string
  nickname: string
  phone: string | null
  /** Salt and digest, see `hashPassword`; null for an account without a password. */
  password: string | null
  need_change_password: boolean
  /**
   * The factory that created this account for its worker. As long as he works there, it may set his password
   * and phone number.
   */
  opened_by?: number | null
  /** The account was created by signing in with WeChat or Apple, and needs a phone number first. */
  must_bind_phone: boolean
  factory_id: number | null
  factory_role: FactoryRole | null
  /** Rights in addition to those of the role. */
  permissions: Grant[]
  share_code: string
  /** Id of the user who invited this one. */
  referred_by?: number | null
  /** The trade, as named in the user's profile. */
  work_type?: string
  skill_tags: string[]
  id_changed_count: number
  /** The opening balance of the user's personal ledger. */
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

/** A user's latest sign-in. It's stored separately, because sessions are deleted. */
interface SignIn {
  user_id: number
  signed_in_at: string
}

const SESSION_DAYS = 30

/** The salt and digest of a password, as stored: "salt:digest". */
export function hashPassword(password: string) {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32).toString('hex')}`
}

/** Whether the password is correct; false if none is stored. */
export function passwordMatches(password: string, stored: string | null) {
  const [salt, digest] = stored?.split(':') ?? []
  if (!salt || !digest) return false
  return timingSafeEqual(scryptSync(password, Buffer.from(salt, 'hex'), 32), Buffer.from(digest, 'hex'))
}

/** Returns an unused code of six digits, which are easy to read aloud and to type. */
export function newShareCode(db: Database): string {
  const code = String(randomInt(100_000, 1_000_000))
  return db.first('account', { share_code: code }) ? newShareCode(db) : code
}

/**
 * Changes an account and returns it. Use this instead of `db.change`, because it also stores changed pay
 * terms with their first day, so that earlier days keep theirs.
 */
export function changeAccount(db: Database, id: number, fields: Partial<AccountFields>) {
  const before = db.get('account', id)!
  const after = db.change('account', id, fields)
  changePayTerms(db, { user_id: id, factory_id: null }, ownPayTerms(before), ownPayTerms(after))
  const [formerOwner, presentOwner] = [before, after].map(({ factory_id }) => ({ user_id: id, factory_id }))
  if (formerOwner!.factory_id && before.factory_id !== after.factory_id)
    ensurePayTerms(db, formerOwner!, before)
  if (after.factory_id) {
    const termsBefore =
      before.factory_id === after.factory_id ? before : payTermsOf(db, presentOwner!, after)(today())
    changePayTerms(db, presentOwner!, termsBefore, after, after.joined_at?.slice(0, 10))
  }
  return after
}

/** The pay terms for a person's own work, outside factories. */
export const ownPayTerms = (account: AccountFields): PayTerms =>
  payTermsIn(account.own_pay ?? (account.factory_id ? NO_PAY_AGREED : account))

/** The pay fields of a new factory member: no wage is agreed yet, and `own_pay` keeps the personal terms. */
export const payFieldsOnJoining = (account: AccountFields) => ({
  ...NO_PAY_AGREED,
  own_pay: ownPayTerms(account),
})
/** The pay fields of a person who leaves a factory: the personal terms apply again. */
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
 * Whether the account belongs to the platform's operator, who is identified by the configured phone number.
 * An account created by a factory doesn't as long as its worker is there, because the factory can change the
 * phone number.
 */
export const isOperator = ({ phone, opened_by }: AccountFields) => phone === operatorPhone() && !opened_by

function storeSignInTime(db: Database, user_id: number) {
  const last = db.first('sign_in', { user_id })
  if (last) db.change('sign_in', last.id, { signed_in_at: now() })
  else db.insert('sign_in', { user_id, signed_in_at: now() })
}

const digestOf = (token: string) => createHash('sha256').update(token).digest('hex')

/** Creates a session and returns its token. The user's earlier session on the same device is deleted. */
export function openSession(db: Database, userId: number, device: Partial<SessionFields> = {}) {
  const token = randomBytes(32).toString('base64url')
  const sameDevice = { user_id: userId, device_id: device.device_id, revoked_at: null }
  if (device.device_id) for (const { id } of db.find('session', sameDevice)) db.remove('session', id)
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
  storeSignInTime(db, userId)
  return token
}

/**
 * The session of a token; undefined if it's unknown, expired or revoked. Also updates the time of last use.
 */
export function sessionOf(db: Database, token: string) {
  const session = db.first('session', { token_hash: digestOf(token) })
  if (!session || session.revoked_at || session.expires_at <= now()) return undefined
  // "Last active" is shown in minutes, so it's updated at most once a minute.
  if (session.last_seen_at > minutesFromNow(-1)) return session
  return db.change('session', session.id, { last_seen_at: now() })
}

const revoke = (db: Database, { id }: Row<SessionFields>) => db.change('session', id, { revoked_at: now() })

/** Signs the account out on all devices, except for the session `exceptId`. */
export function revokeSessions(db: Database, userId: number, exceptId?: number) {
  for (const session of db.find('session', { user_id: userId, revoked_at: null }))
    if (session.id !== exceptId) revoke(db, session)
}

const factoryNameOf = (db: Database, account: Account) =>
  account.factory_id ? ((db.get('factory', account.factory_id)?.name as string | undefined) ?? '') : ''

/** A WeChat or Apple identity that is linked to an account. */
export interface IdentityFields {
  maker: 'wechat' | 'apple'
  subject: string
  user_id: number
}

export const wechatOf = (db: Database, userId: number) =>
  db.first('identity', { maker: 'wechat', user_id: userId })

/** A phone number isn't required while SMS are off, because the user couldn't verify it. */
const requiresPhone = ({ phone, must_bind_phone }: Account) =>
  must_bind_phone && !phone && smsMode() !== SMS_OFF

/** The user's data for the client. Empty fields are included, because the client merges them into its own. */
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
    // For the user's own work. Other endpoints send the wage that a factory pays.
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
