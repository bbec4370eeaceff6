import { afterAll, afterEach, beforeAll, type beforeEach, vi } from 'vitest'
import type { Fields } from './database'
import { createService } from './app'
import type { SmsPurpose } from './secrets'
import { demoPassword, demoSmsCode } from './settings'

interface ServiceResponse {
  status: number
  code: number | string
  message: string
  // Each test knows the type of its data.
  data: ReturnType<typeof JSON.parse>
}

/** The headers of a request. `entered_at` is no header, but the time at which a queued entry was made. */
type RequestHeaders = Record<string, string>

/**
 * Copies of the demonstration data, by the minute in which they were created. Opening a copy is much faster
 * than creating the data.
 */
const demonstrations = new Map<number, Buffer>()

function copyDemonstration() {
  const minute = Math.floor(Date.now() / 60_000)
  let copy = demonstrations.get(minute)
  if (!copy) {
    const first = createService({ file: ':memory:' })
    demonstrations.set(minute, (copy = first.copy()))
    first.close()
  }
  return copy
}

/**
 * Creates a temporary service for tests, by default with the demonstration data. `file` can be the path or the
 * content of another database. Tests send requests as a browser would:
 *
 *     await request('POST', '/memos', { content: '…' })
 */
export function createTestService(file: string | Buffer = copyDemonstration()) {
  const service = createService({ file })

  async function request(
    method: string,
    path: string,
    body?: Fields,
    { entered_at = '', ...headers }: RequestHeaders = {},
  ) {
    const query = entered_at && `${path.includes('?') ? '&' : '?'}entered_at=${entered_at}`
    const response = await service.fetch(
      new Request(`http://localhost/api${path}${query}`, {
        method,
        headers: { 'content-type': 'application/json', ...headers },
        body: body && JSON.stringify(body),
      }),
    )
    return { status: response.status, ...((await response.json()) as Omit<ServiceResponse, 'status'>) }
  }

  /** The passwords that users chose instead of their initial ones. */
  const chosenPasswords = new Map<string, string>()
  /**
   * Signs in, and returns a function that sends requests as this user. A person whom a factory has just added
   * chooses a password first.
   */
  async function as(
    phone: string,
    password = chosenPasswords.get(phone) ?? demoPassword(),
  ): Promise<TestRequest> {
    const { data } = await request('POST', '/independent/login-by-id', { id: phone, password })
    const authorization = `Bearer ${data.token as string}`
    const authorized = (method: string, path: string, body?: Fields, headers: RequestHeaders = {}) =>
      request(method, path, body, { authorization, ...headers })
    if (!data.user.need_change_password) return authorized
    const chosen = `${password}own`
    await authorized('POST', '/independent/change-password', { old_password: password, new_password: chosen })
    chosenPasswords.set(phone, chosen)
    return as(phone)
  }

  /** Requests an SMS code, and returns it. */
  async function smsCode(phone: string, purpose: SmsPurpose) {
    await request('POST', '/independent/send-sms', { phone, purpose })
    return demoSmsCode()
  }

  return {
    request,
    fetch: service.fetch,
    endpoints: service.endpoints,
    as,
    smsCode,
    copy: service.copy,
    close: service.close,
  }
}

export type TestRequest = (
  method: string,
  path: string,
  body?: Fields,
  headers?: RequestHeaders,
) => Promise<ServiceResponse>

/** Returns the data of a successful response; otherwise throws its message. */
export async function dataOf(response: ReturnType<TestRequest>) {
  const { message, data } = await response
  if (message !== 'ok') throw new Error(message)
  return data
}

/** Sets the clock to a time such as "2027-03-01 08:00", and stops it. Timers still run. */
export const setClock = (moment: string) =>
  vi.useFakeTimers({ now: new Date(moment.replace(' ', 'T')), toFake: ['Date'] })

type SetupHook = typeof beforeAll | typeof beforeEach

/**
 * Creates the service for the tests of a file: one for all of them (`beforeAll`), or a new one for each
 * (`beforeEach`).
 *
 *     const { as } = serveTests(beforeAll)
 *     const [boss, worker] = [as('13800000002'), as('13800000003')]
 *
 * Users sign in at their first request, and again after `at` has moved the clock, because sessions end after
 * thirty days. With `moment`, such as "2027-03-01 07:00", the clock is set to it before each service is
 * created. `initialData` can return a database to start with, instead of the demonstration data.
 */
export function serveTests(
  begin: SetupHook,
  moment = '',
  initialData: () => Buffer | undefined = () => undefined,
) {
  let service: ReturnType<typeof createTestService>
  let hired = 0
  const signedIn = new Map<string, Promise<TestRequest>>()
  const as =
    (phone: string): TestRequest =>
    async (...args) => {
      const request = signedIn.get(phone) ?? service.as(phone)
      signedIn.set(phone, request)
      return (await request)(...args)
    }
  const end = begin === beforeAll ? afterAll : afterEach
  begin(() => {
    if (moment) setClock(moment)
    service = createTestService(initialData())
    hired = 0
    signedIn.clear()
  })
  end(() => {
    service.close()
    vi.useRealTimers()
  })
  return {
    service: () => service,
    as,
    at(moment: string) {
      setClock(moment)
      signedIn.clear()
    },
    /** Adds a new person to the boss's factory, who has signed in once. */
    async hire(boss: TestRequest, { name, ...wages }: Fields = {}) {
      const phone = String(13911113330 + hired++)
      const form = { name: name ?? `员工${phone}`, phone, password: demoPassword() }
      const { id } = await dataOf(boss('POST', '/factory/staff', form))
      if (Object.keys(wages).length) await dataOf(boss('PUT', `/factory/staff/${id}`, wages))
      await service.as(phone)
      return { id: Number(id), request: as(phone) }
    },
  }
}

const FOUNDER = '13911112222'

/**
 * Creates the service like `serveTests`, and in it a factory without workers or data. `hire` adds a worker:
 *
 *     const { boss, at, hire } = useTestFactory(beforeEach, '2027-03-01 07:00')
 *     const guard = await hire({ name: '老马', monthly_salary: 4800 })
 *     await dataOf(guard.request('POST', '/attendance/punch-in'))
 */
export function useTestFactory(begin: SetupHook, moment: string) {
  /** The database with the new factory. Later tests start with a copy of it. */
  let founded: Buffer | undefined
  const { as, at, hire, service } = serveTests(begin, moment, () => founded)
  const boss = as(FOUNDER)
  begin(async () => {
    if (founded) return
    const sms_code = await service().smsCode(FOUNDER, 'register')
    const form = { username: '新老板', phone: FOUNDER, password: demoPassword(), sms_code }
    await dataOf(service().request('POST', '/independent/register', form))
    await dataOf(boss('POST', '/factory/create', { factory_name: '新厂' }))
    founded = service().copy()
  })
  return { boss, at, hire: (person?: Fields) => hire(boss, person) }
}

/** Accepts the latest invitation to join a factory. */
export async function acceptInvitation(worker: TestRequest) {
  const { list } = (await worker('GET', '/notifications')).data as { list: { id: number; type: string }[] }
  const { id } = list.find(({ type }) => type === 'employment_invite')!
  const { content } = (await worker('GET', `/notifications/${id}`)).data as { content: string }
  const { invite_id } = JSON.parse(content) as { invite_id: number }
  return worker('POST', `/factory/staff/employment-invites/${invite_id}/respond`, { decision: 'accept' })
}

/** Generates and approves the wages of a month, and returns the statements as they were before approval. */
export async function settleMonth(boss: TestRequest, month: string): Promise<Fields[]> {
  await boss('POST', '/factory/salaries/generate', { month })
  const { list } = (await boss('GET', `/factory/salaries?month=${month}&pageSize=100`)).data as {
    list: Fields[]
  }
  await dataOf(boss('POST', '/salary/report/approve', { ids: list.map(({ id }) => id) }))
  return list
}
