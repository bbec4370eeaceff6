/*
 * Checks when `httpClient` accepts a response that the page requested in advance. A test puts a
 * request on `window`, then reads through the client, and the returned wage shows which source
 * answered. `fetch` is mocked throughout, and leftover requests are deleted after each test
 * because `window` is shared.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectClient, httpClient } from './client'

/** The prefetched response has wage 1; a new request returns wage 2. */
const responseWith = (wage: number) => Response.json({ code: 0, data: { wage } })
const fetched = vi.fn<typeof fetch>(async () => responseWith(2))
const page = window as { prefetchedRequests?: object }

/**
 * The defaults match a read by the connected session: same token, and no further headers, since
 * `takePrefetched` also compares their number.
 */
function prefetch({ token = 'T', age = 0, response = Promise.resolve(responseWith(1)) } = {}) {
  const headers = { 'X-Client-Platform': 'web', Authorization: `Bearer ${token}` }
  const request = { headers, response, controller: new AbortController(), sentAt: Date.now() - age }
  // Marks a rejection as handled, so the failed case causes no unhandled-rejection error. The
  // stored promise still rejects.
  response.catch(() => undefined)
  page.prefetchedRequests = { '/api/stats': request }
}
const wage = async () => (await httpClient.get<{ wage: number }>('/stats')).wage

beforeEach(() => {
  vi.stubGlobal('fetch', fetched)
  connectClient({ session: { token: () => 'T', expire: () => undefined }, notify: () => undefined })
})
afterEach(() => void delete page.prefetchedRequests)

it('uses a prefetched response once', async () => {
  prefetch()
  expect(await wage()).toBe(1)
  expect(fetched).not.toHaveBeenCalled()
  expect(await wage()).toBe(2)
})

// An age of 11,000 ms exceeds the limit of 10,000.
it.each([
  ['of another user', () => prefetch({ token: 'another' })],
  ['that is too old', () => prefetch({ age: 11_000 })],
  ['that failed', () => prefetch({ response: Promise.reject(new TypeError('Failed to fetch')) })],
  [
    'from before a write',
    async () => {
      prefetch()
      await httpClient.post('/records', {})
    },
  ],
])('ignores a prefetched response %s', async (_, prepare) => {
  await prepare()
  expect(await wage()).toBe(2)
})
