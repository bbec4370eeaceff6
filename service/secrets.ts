import { validatePassword } from '../src/core/model/passwordRule'
import { type Account, passwordMatches } from './accounts'
import type { Database } from './database'
import { text } from './fields'
import { refuse } from './refusal'
import { demoSmsCode, SMS_OFF, smsMode } from './settings'

declare module './database' {
  interface Kinds {
    sms_code: SmsCodeFields
  }
}

const MAX_WRONG_TRIES = 10
const BLOCKED_MS = 10 * 60_000

/** The purposes of SMS codes. A code is valid for only one of them. */
const SMS_PURPOSES = [
  'login',
  'register',
  'reset_password',
  'set_password',
  'bind_phone',
  'change_phone_old',
  'change_phone_new',
  'wechat_bind',
  'apple_bind',
  'invite_binding',
] as const
export type SmsPurpose = (typeof SMS_PURPOSES)[number]

const CODE_LIFE_S = 300
const CODE_PAUSE_S = 60

interface SmsCodeFields {
  phone: string
  purpose: SmsPurpose
  /** In milliseconds since 1970. */
  sent_at: number
}

/**
 * Simulates sending an SMS code for one purpose. Refuses a second one within a minute, and all while SMS are
 * off.
 */
export function sendSmsCode(db: Database, phone: string, asked: unknown) {
  const purpose = SMS_PURPOSES.find((known) => known === asked) ?? refuse('验证码用途不正确')
  if (smsMode() === SMS_OFF) refuse('短信服务暂不可用，请稍后再试')
  const before = db.first('sms_code', { phone, purpose })
  const pause = Math.ceil(((before?.sent_at ?? 0) - Date.now()) / 1000) + CODE_PAUSE_S
  if (pause > 0) refuse(`验证码已发送，${pause} 秒后可重新获取`, 429)
  if (before) db.remove('sms_code', before.id)
  db.insert('sms_code', { phone, purpose, sent_at: Date.now() })
  return { sent: true, expires_in: CODE_LIFE_S }
}

/**
 * Checks passwords, SMS codes and invitation codes. After ten wrong ones for the same person, it refuses all
 * for ten minutes. The count is kept in memory, because a refusal undoes everything that its request stored.
 */
export class SecretChecker {
  private readonly wrong = new Map<string, { tries: number; until: number }>()

  /** Refuses with `refusal` if `fits` returns false, and counts this for `who`. */
  check(who: string, fits: () => boolean, refusal: string) {
    const before = this.wrong.get(who)
    const current =
      before && before.until > Date.now() ? before : { tries: 0, until: Date.now() + BLOCKED_MS }
    if (current.tries >= MAX_WRONG_TRIES) refuse('尝试次数过多，请 10 分钟后再试', 429)
    if (fits()) return void this.wrong.delete(who)
    this.wrong.set(who, { ...current, tries: current.tries + 1 })
    refuse(refusal)
  }

  /** Refuses a wrong password or a missing account. Without an account, tries are counted for `who`. */
  checkPassword(account: Account | undefined, typed: unknown, who: string, refusal = '账号或密码不正确') {
    this.check(
      `password ${account?.id ?? who}`,
      () => passwordMatches(String(typed ?? ''), account?.password ?? null),
      refusal,
    )
  }

  /** A code stays valid until it expires, so that a request can be repeated if its response was lost. */
  checkSmsCode(db: Database, phone: string, purpose: SmsPurpose, typed: unknown) {
    const sent = db.first('sms_code', { phone, purpose })
    const holds = sent && sent.sent_at + CODE_LIFE_S * 1000 > Date.now()
    this.check(
      `sms ${phone}`,
      () => Boolean(holds) && text(typed) === demoSmsCode(),
      '验证码错误或已过期，请核对或重新获取',
    )
  }
}

/** Returns a mobile phone number of 11 digits, or refuses the value. */
export function phoneNumber(value: unknown) {
  const phone = text(value)
  return /^1\d{10}$/.test(phone) ? phone : refuse('请输入正确的11位手机号')
}

/** Returns a new password, or refuses it if it breaks a rule. */
export function newPassword(value: unknown) {
  const { valid, message } = validatePassword(value)
  return valid ? String(value) : refuse(message)
}

/** Like `newPassword`, for the registration form, whose rule is less strict. */
export function registrationPassword(value: unknown) {
  const password = typeof value === 'string' ? value : ''
  if (password.length < 8) refuse('密码长度不能少于8位')
  if (!/[a-z]/i.test(password) || !/\d/.test(password)) refuse('密码必须包含字母和数字')
  return password
}
