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
export function tryService(file = ':memory:') {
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

  /** Signs in and answers a way to ask as that person. */
  async function as(phone: string) {
    const { data } = await request('POST', '/independent/login-by-id', {
      id: phone,
      password: demoPassword(),
    })
    const authorization = `Bearer ${data.token as string}`
    const ask = (method: string, path: string, body?: Fields, headers: Record<string, string> = {}) =>
      request(method, path, body, { authorization, ...headers })
    return ask
  }

  /** Has a code sent to the phone and reads it there. */
  async function smsCode(phone: string, purpose: SmsPurpose) {
    await request('POST', '/independent/send-sms', { phone, purpose })
    return demoSmsCode()
  }

  return { request, as, smsCode, close: service.close }
}
export type AskAs = Awaited<ReturnType<ReturnType<typeof tryService>['as']>>
