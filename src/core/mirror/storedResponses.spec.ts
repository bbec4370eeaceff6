/*
 * Checks which response a page gets when the service is slow, out of reach or refuses: the new
 * one, a stored copy or a late arrival. Each test stores a response with one request, then repeats
 * that request with another outcome. Sign-in comes first, because a response is stored only while
 * its token is still the one in local storage. The world is native, so storing isn't limited to
 * the `WORKDAY` addresses.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HttpResult } from '../http/client'
import { testWorld } from '../outbox/testWorld'
import type * as Kept from './storedResponses'

const ADDRESS = '/api/independent/records?month=2027-01'
const response = (data: unknown): HttpResult => ({ status: 200, data: { code: 0, data } })
const lost = async (): Promise<HttpResult> => ({ status: 0, networkError: 'Failed to fetch' })

let world: ReturnType<typeof testWorld>
let responseOrCopy: typeof Kept.responseOrCopy
let send: (reply: () => Promise<HttpResult>, address?: string) => Promise<HttpResult>
beforeEach(async () => {
  world = testWorld({ native: true })
  world.signIn('7')
  await world.openPage()
  ;({ responseOrCopy } = await import('./storedResponses'))
  send = (reply, address = ADDRESS) =>
    responseOrCopy({ method: 'GET', address, token: localStorage.getItem('token') ?? '' }, reply)
})
afterEach(() => {
  vi.useRealTimers()
  world.end()
})
const dataOf = ({ data }: HttpResult) => (data as { data: unknown }).data
/**
 * `responseOrCopy` doesn't wait until a copy is stored or deleted, so tests pause here before they
 * rely on either. Call it before `vi.useFakeTimers`, as a faked timeout wouldn't fire by itself.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 50))

it.each([
  ['no response arrives', lost],
  ['a Wi-Fi portal responds', async () => ({ status: 200, data: undefined })],
  ['the service is down', async () => ({ status: 503, data: { code: 503 } })],
])('returns the last response with its time when %s', async (_, reply) => {
  await send(async () => response('wages'))
  await settle()
  const copy = await send(reply)
  expect(dataOf(copy)).toBe('wages')
  expect(Number(copy.headers?.get('X-Kept-Copy'))).toBeGreaterThan(0)
  // Another request has no copy, and a refusal is returned as it is.
  expect(await send(lost, `${ADDRESS}&page=2`)).toMatchObject({ status: 0 })
  expect(await send(async () => ({ status: 403, data: { code: 403 } }))).toMatchObject({ status: 403 })
})

it('shows the copy after three seconds, and the late response without another wait', async () => {
  await send(async () => response('old'))
  await settle()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let arrive: (late: HttpResult) => void = () => undefined
  const shown = send(() => new Promise<HttpResult>((resolve) => (arrive = resolve)))
  await vi.advanceTimersByTimeAsync(3000)
  expect(dataOf(await shown)).toBe('old')
  const lateAnswer = new Promise((resolve) => window.addEventListener('late-answer', resolve, { once: true }))
  arrive(response('new'))
  await lateAnswer
  // `lost` is never called here: the late response is kept under the same token and address, and
  // is returned before anything is sent.
  expect(dataOf(await send(lost))).toBe('new')
})

it('discards a late response that was requested before the last write', async () => {
  await send(async () => response('before'))
  await settle()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let arrive: (late: HttpResult) => void = () => undefined
  const shown = send(() => new Promise<HttpResult>((resolve) => (arrive = resolve)))
  await vi.advanceTimersByTimeAsync(3000)
  expect(dataOf(await shown)).toBe('before')
  // Sets the last write later than the pending read, whose age is judged only when its response
  // arrives. The token may be any but an empty one, with which the write wouldn't be noted.
  await responseOrCopy({ method: 'POST', address: '/api/independent/records', token: 'x' }, async () =>
    response({}),
  )
  const lateAnswer = new Promise((resolve) => window.addEventListener('late-answer', resolve, { once: true }))
  arrive(response('before'))
  await lateAnswer
  // If the late 'before' had been kept, it would be returned here, and 'booked' would never be
  // requested.
  expect(dataOf(await send(async () => response('booked')))).toBe('booked')
})

it('deletes the copy when the user may no longer see the data', async () => {
  await send(async () => response('wages of others'))
  await settle()
  await send(async () => ({ status: 403, data: { code: 403 } }))
  await settle()
  expect(await send(lost)).toMatchObject({ status: 0 })
})

it('shows no copy of another user’s response', async () => {
  await send(async () => response('wages'))
  await settle()
  // Copies are stored by address alone, so what separates the users is the database, whose name
  // contains the user's id.
  world.signIn('8')
  expect(await send(lost)).toMatchObject({ status: 0 })
})
