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

/** What goes along with a request: headers, and for an entry that has waited on a phone the moment of its making. */
type Told = Record<string, string>

/** A throw-away service for tests, asked the way a browser would: `ask('POST', '/memos', { content: '…' })`. */
export function tryService(file: string | Buffer = ':memory:') {
  const service = createService({ file })

  async function request(
    method: string,
    path: string,
    body?: Fields,
    { entered_at = '', ...headers }: Told = {},
  ) {
    const waited = entered_at && `${path.includes('?') ? '&' : '?'}entered_at=${entered_at}`
    const response = await service.fetch(
      new Request(`http://localhost/api${path}${waited}`, {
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
    const ask = (method: string, path: string, body?: Fields, headers: Told = {}) =>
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

  return {
    request,
    fetch: service.fetch,
    addresses: service.addresses,
    as,
    smsCode,
    copy: service.copy,
    close: service.close,
  }
}
export type AskAs = (method: string, path: string, body?: Fields, told?: Told) => Promise<Answer>

/** Says yes to the newest invitation to work in a factory. */
export async function takeUpInvitation(who: AskAs) {
  const { list } = (await who('GET', '/notifications')).data as { list: { id: number; type: string }[] }
  const { id } = list.find(({ type }) => type === 'employment_invite')!
  const { content } = (await who('GET', `/notifications/${id}`)).data as { content: string }
  const { invite_id } = JSON.parse(content) as { invite_id: number }
  return who('POST', `/factory/staff/employment-invites/${invite_id}/respond`, { decision: 'accept' })
}

/** Has a month's wages approved, as on pay day, and answers the statements. */
export async function settleMonth(boss: AskAs, month: string): Promise<Fields[]> {
  await boss('POST', '/factory/salaries/generate', { month })
  const { list } = (await boss('GET', `/factory/salaries?month=${month}&pageSize=100`)).data as {
    list: Fields[]
  }
  const { status, message } = await boss('POST', '/salary/report/approve', { ids: list.map(({ id }) => id) })
  if (status !== 200) throw new Error(message)
  return list
}
