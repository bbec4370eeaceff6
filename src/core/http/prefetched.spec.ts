import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectClient, httpClient } from './client'

/** The prefetched response has wage 1; a new request returns wage 2. */
const answerOf = (wage: number) => Response.json({ code: 0, data: { wage } })
const fetched = vi.fn<typeof fetch>(async () => answerOf(2))
const page = window as { askedAhead?: object }

function askAhead({ token = 'T', age = 0, response = Promise.resolve(answerOf(1)) } = {}) {
  const headers = { 'X-Client-Platform': 'web', Authorization: `Bearer ${token}` }
  const question = { headers, response, patience: new AbortController(), askedAt: Date.now() - age }
  response.catch(() => undefined)
  page.askedAhead = { '/api/stats': question }
}
const wage = async () => (await httpClient.get<{ wage: number }>('/stats')).wage

beforeEach(() => {
  vi.stubGlobal('fetch', fetched)
  connectClient({ session: { token: () => 'T', expire: () => undefined }, notify: () => undefined })
})
afterEach(() => void delete page.askedAhead)

it('uses a prefetched response once', async () => {
  askAhead()
  expect(await wage()).toBe(1)
  expect(fetched).not.toHaveBeenCalled()
  expect(await wage()).toBe(2)
})

it.each([
  ['of another user', () => askAhead({ token: 'another' })],
  ['that is too old', () => askAhead({ age: 11_000 })],
  ['that failed', () => askAhead({ response: Promise.reject(new TypeError('Failed to fetch')) })],
  [
    'from before a write',
    async () => {
      askAhead()
      await httpClient.post('/records', {})
    },
  ],
])('ignores a prefetched response %s', async (_, prepare) => {
  await prepare()
  expect(await wage()).toBe(2)
})
