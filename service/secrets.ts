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
 * Simulates sending an SMS code for one purpose. Refuses a second one for the same phone and purpose within a
 * minute, and every request while SMS are switched off.
 */
export function sendSmsCode(db: Database, phone: string, requestedPurpose: unknown) {
  const purpose = SMS_PURPOSES.find((known) => known === requestedPurpose) ?? refuse('验证码用途不正确')
  if (smsMode() === SMS_OFF) refuse('短信服务暂不可用，请稍后再试')
  const before = db.first('sms_code', { phone, purpose })
  const pause = Math.ceil(((before?.sent_at ?? 0) - Date.now()) / 1000) + CODE_PAUSE_S
  if (pause > 0) refuse(`验证码已发送，${pause} 秒后可重新获取`, 429)
  if (before) db.remove('sms_code', before.id)
  db.insert('sms_code', { phone, purpose, sent_at: Date.now() })
  return { sent: true, expires_in: CODE_LIFE_S }
}

/**
 * Checks passwords, SMS codes and invitation codes. After ten wrong ones for the same account, phone number
 * or user, it refuses all for ten minutes.
 */
export class SecretChecker {
  /** In memory and not in the database, because a refusal rolls back what its request stored. */
  private readonly wrong = new Map<string, { tries: number; until: number }>()

  /**
   * Refuses with the message `refusal` if `isCorrect` returns false. After ten failures with the same `key`,
   * all attempts are refused for a while.
   */
  check(key: string, isCorrect: () => boolean, refusal: string) {
    const before = this.wrong.get(key)
    const current =
      before && before.until > Date.now() ? before : { tries: 0, until: Date.now() + BLOCKED_MS }
    if (current.tries >= MAX_WRONG_TRIES) refuse('尝试次数过多，请 10 分钟后再试', 429)
    if (isCorrect()) return void this.wrong.delete(key)
    this.wrong.set(key, { ...current, tries: current.tries + 1 })
    refuse(refusal)
  }

  /** Refuses a wrong password. Without an account, it refuses too, and counts the attempts by `typedName`. */
  checkPassword(
    account: Account | undefined,
    typed: unknown,
    typedName: string,
    refusal = '账号或密码不正确',
  ) {
    this.check(
      `password ${account?.id ?? typedName}`,
      () => passwordMatches(String(typed ?? ''), account?.password ?? null),
      refusal,
    )
  }

  /**
   * Refuses a wrong or expired code. A correct one can be used again until it expires, because requests are
   * repeated if their response was lost.
   */
  checkSmsCode(db: Database, phone: string, purpose: SmsPurpose, typed: unknown) {
    const sent = db.first('sms_code', { phone, purpose })
    const isValid = sent && sent.sent_at + CODE_LIFE_S * 1000 > Date.now()
    this.check(
      `sms ${phone}`,
      () => Boolean(isValid) && text(typed) === demoSmsCode(),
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

/** Like `newPassword`, but for the registration form, which also accepts long and common passwords. */
export function registrationPassword(value: unknown) {
  const password = typeof value === 'string' ? value : ''
  if (password.length < 8) refuse('密码长度不能少于8位')
  if (!/[a-z]/i.test(password) || !/\d/.test(password)) refuse('密码必须包含字母和数字')
  return password
}
