import { type Account, passwordFits } from './accounts'
import { text } from './fields'
import { refuse } from './refusal'
import { demoSmsCode } from './settings'

const MOST_WRONG_TRIES = 10
const PAUSE_MS = 10 * 60_000

/**
 * Checks passwords and SMS codes. After ten wrong ones for the same person everything is refused for ten minutes.
 * The count is kept in memory, since a refusal undoes whatever its request has stored.
 */
export class Secrets {
  private readonly wrong = new Map<string, { tries: number; until: number }>()

  check(who: string, fits: () => boolean, refusal: string) {
    const before = this.wrong.get(who)
    const current = before && before.until > Date.now() ? before : { tries: 0, until: Date.now() + PAUSE_MS }
    if (current.tries >= MOST_WRONG_TRIES) refuse('尝试次数过多，请 10 分钟后再试', 429)
    if (fits()) return void this.wrong.delete(who)
    this.wrong.set(who, { ...current, tries: current.tries + 1 })
    refuse(refusal)
  }

  checkPassword(account: Account | undefined, typed: unknown, who: string, refusal = '账号或密码不正确') {
    this.check(
      `password ${account?.id ?? who}`,
      () => passwordFits(String(typed ?? ''), account?.password ?? null),
      refusal,
    )
  }

  checkSmsCode(phone: string, code: unknown) {
    this.check(`sms ${phone}`, () => text(code) === demoSmsCode(), '验证码错误或已过期')
  }
}

export function phoneNumber(value: unknown) {
  const phone = text(value)
  return /^1\d{10}$/.test(phone) ? phone : refuse('请输入正确的11位手机号')
}

export function newPassword(value: unknown) {
  const password = typeof value === 'string' ? value : ''
  if (password.length < 8) refuse('密码长度不能少于8位')
  if (!/[a-z]/i.test(password) || !/\d/.test(password)) refuse('密码必须包含字母和数字')
  return password
}
