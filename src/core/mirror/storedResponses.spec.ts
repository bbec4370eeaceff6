import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HttpResult } from '../http/client'
import { testWorld } from '../outbox/testWorld'
import type * as Kept from './storedResponses'

const ADDRESS = '/api/independent/records?month=2027-01'
const response = (data: unknown): HttpResult => ({ status: 200, data: { code: 0, data } })
const lost = async (): Promise<HttpResult> => ({ status: 0, lost: 'Failed to fetch' })

let world: ReturnType<typeof testWorld>
let answerOrCopy: typeof Kept.responseOrCopy
let ask: (reply: () => Promise<HttpResult>, address?: string) => Promise<HttpResult>
beforeEach(async () => {
  world = testWorld({ native: true })
  world.signIn('7')
  await world.openPage()
  ;({ responseOrCopy: answerOrCopy } = await import('./storedResponses'))
  ask = (reply, address = ADDRESS) =>
    answerOrCopy({ method: 'GET', address, token: localStorage.getItem('token') ?? '' }, reply)
})
afterEach(() => {
  vi.useRealTimers()
  world.end()
})
const dataOf = ({ data }: HttpResult) => (data as { data: unknown }).data
const settle = () => new Promise((resolve) => setTimeout(resolve, 50))

it.each([
  ['no response arrives', lost],
  ['a Wi-Fi portal responds', async () => ({ status: 200, data: undefined })],
  ['the service is down', async () => ({ status: 503, data: { code: 503 } })],
])('returns the last response with its time when %s', async (_, reply) => {
  await ask(async () => response('wages'))
  await settle()
  const copy = await ask(reply)
  expect(dataOf(copy)).toBe('wages')
  expect(Number(copy.headers?.get('X-Kept-Copy'))).toBeGreaterThan(0)
  // Another request has no copy, and a refusal is returned as it is.
  expect(await ask(lost, `${ADDRESS}&page=2`)).toMatchObject({ status: 0 })
  expect(await ask(async () => ({ status: 403, data: { code: 403 } }))).toMatchObject({ status: 403 })
})

it('shows the copy after three seconds, and the late response without another wait', async () => {
  await ask(async () => response('old'))
  await settle()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let arrive: (late: HttpResult) => void = () => undefined
  const shown = ask(() => new Promise<HttpResult>((resolve) => (arrive = resolve)))
  await vi.advanceTimersByTimeAsync(3000)
  expect(dataOf(await shown)).toBe('old')
  const told = new Promise((resolve) => window.addEventListener('late-answer', resolve, { once: true }))
  arrive(response('new'))
  await told
  expect(dataOf(await ask(lost))).toBe('new')
})

it('discards a late response that was requested before the last write', async () => {
  await ask(async () => response('before'))
  await settle()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let arrive: (late: HttpResult) => void = () => undefined
  const shown = ask(() => new Promise<HttpResult>((resolve) => (arrive = resolve)))
  await vi.advanceTimersByTimeAsync(3000)
  expect(dataOf(await shown)).toBe('before')
  await answerOrCopy({ method: 'POST', address: '/api/independent/records', token: 'x' }, async () =>
    response({}),
  )
  const told = new Promise((resolve) => window.addEventListener('late-answer', resolve, { once: true }))
  arrive(response('before'))
  await told
  expect(dataOf(await ask(async () => response('booked')))).toBe('booked')
})

it('deletes the copy when the user may no longer see the data', async () => {
  await ask(async () => response('wages of others'))
  await settle()
  await ask(async () => ({ status: 403, data: { code: 403 } }))
  await settle()
  expect(await ask(lost)).toMatchObject({ status: 0 })
})

it('keeps copies from other users', async () => {
  await ask(async () => response('wages'))
  await settle()
  world.signIn('8')
  expect(await ask(lost)).toMatchObject({ status: 0 })
})
