// @vitest-environment happy-dom
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connectClient } from '@/core/http/client'
import { isOperator } from './accounts'
import { createService, type Service } from './app'
import { openDatabase } from './database'
import { demoPassword, operatorPhone } from './settings'
import { forgetStores } from '@/core/stores/defineStore'

type Operation = (...args: unknown[]) => Promise<unknown>

/**
 * Eager loading imports the modules while this spec loads, so before `beforeAll` has replaced
 * `fetch`. That works because the operations are called only in the test. Patterns that begin with
 * an exclamation mark leave modules out.
 */
const facades = import.meta.glob<Record<string, Operation | Record<string, Operation>>>(
  [
    '../src/core/api/**/*.ts',
    '!**/api/factory.ts',
    '!**/*.spec.ts',
    '!**/{expectedSnapshot,bookkeepingCategories}.ts',
  ],
  { eager: true },
)

/**
 * An argument that every function accepts, as an id, a list, a query or a body. As a body, it also tries to
 * make the user an operator.
 */
const sent = { name: '试', admin_role: 'super_admin' }
/**
 * The array holds a 7, so it can be iterated as a list and turns into "7" when put into a path.
 * The added properties serve functions that read ids or a snapshot from their argument.
 */
const anything = Object.assign([7], {
  receivable_id: 7,
  payable_id: 7,
  expected_snapshot: {},
  // `JSON.stringify` calls this, so a body made from the argument becomes `sent` instead of `[7]`.
  toJSON: () => sent,
})

let service: Service
let token = ''
const responses: { request: string; status: number; message: string }[] = []

/**
 * Stands in for the global `fetch` and passes the request straight to the service. The message is
 * read from a clone, because a body can be read only once and the caller still needs it.
 */
async function sendRequest(url: string, { method, headers, body }: RequestInit) {
  const answer = await service.fetch(new Request(`http://localhost${url}`, { method, headers, body }))
  const { message } = (await answer.clone().json()) as { message: string }
  responses.push({ request: `${method} ${url.split('?')[0]}`, status: answer.status, message })
  return answer
}

async function signIn() {
  token = ''
  const body = JSON.stringify({ username: '周建国', password: demoPassword() })
  const answer = await sendRequest('/api/independent/login', { method: 'POST', body })
  token = (await answer.json()).data.token
}

beforeAll(async () => {
  service = createService({ file: ':memory:' })
  forgetStores()
  vi.stubGlobal('fetch', sendRequest)
  connectClient({ session: { token: () => token, expire: () => undefined }, notify: () => undefined })
  await signIn()
})
afterAll(async () => {
  // Error reports are sent a moment later.
  await vi.dynamicImportSettled()
  service.close()
})

it('has an endpoint for every function of the API modules', async () => {
  const operations = Object.values(facades)
    .flatMap((module) => Object.entries(module))
    .flatMap(([name, exported]) =>
      Object.entries(typeof exported === 'function' ? { [name]: exported } : exported),
    )
  // Guards against patterns that match too little: with no operations, the loop below would find
  // no fault and the test would pass.
  expect(operations.length).toBeGreaterThan(350)
  const unanswered: unknown[] = []
  for (const [name, operation] of operations) {
    responses.length = 0
    await operation(anything, anything, anything).catch(() => undefined)
    if (!responses.length) unanswered.push(`${name} sent no request`)
    unanswered.push(
      ...responses.filter(({ status, message }) => status === 500 || message === '没有这个接口'),
    )
    // An operation may end the session. Without a new sign-in, the following ones would just get
    // 401, which isn't counted as a failure, and their endpoints would go untested.
    if (responses.some(({ status }) => status === 401)) await signIn()
  }
  expect(unanswered).toEqual([])

  // Every operation was offered an `admin_role` through `sent`, so a second operator here would
  // mean that some endpoint stored it.
  const operators = openDatabase(service.copy()).find('account').filter(isOperator)
  expect(operators.map(({ phone }) => phone)).toEqual([operatorPhone()])
})
