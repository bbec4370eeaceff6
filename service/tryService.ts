import type { Fields } from './database'
import { createService } from './app'
import type { SmsPurpose } from './secrets'
import { demoPassword, demoSmsCode } from './settings'

interface Answer {
  status: number
  code: number | string
  message: string
  // Each test knows the shape it asked for.
  data: ReturnType<typeof JSON.parse>
}

/** A throw-away service for tests, asked the way a browser would: `ask('POST', '/memos', { content: '…' })`. */
export function tryService(file: string | Buffer = ':memory:') {
  const service = createService({ file })

  async function request(method: string, path: string, body?: Fields, headers: Record<string, string> = {}) {
    const response = await service.fetch(
      new Request(`http://localhost/api${path}`, {
        method,
        headers: { 'content-type': 'application/json', ...headers },
        body: body && JSON.stringify(body),
      }),
    )
    return { status: response.status, ...((await response.json()) as Omit<Answer, 'status'>) }
  }

  /** Signs in and answers a way to ask as that person. Whoever the factory has just added chooses a password first. */
  async function as(phone: string, password = demoPassword()): Promise<AskAs> {
    const { data } = await request('POST', '/independent/login-by-id', { id: phone, password })
    const authorization = `Bearer ${data.token as string}`
    const ask = (method: string, path: string, body?: Fields, headers: Record<string, string> = {}) =>
      request(method, path, body, { authorization, ...headers })
    if (!data.user.need_change_password) return ask
    const own = `${password}own`
    await ask('POST', '/independent/change-password', { old_password: password, new_password: own })
    return as(phone, own)
  }

  /** Has a code sent to the phone and reads it there. */
  async function smsCode(phone: string, purpose: SmsPurpose) {
    await request('POST', '/independent/send-sms', { phone, purpose })
    return demoSmsCode()
  }

  return { request, fetch: service.fetch, as, smsCode, copy: service.copy, close: service.close }
}
export type AskAs = (
  method: string,
  path: string,
  body?: Fields,
  headers?: Record<string, string>,
) => Promise<Answer>
