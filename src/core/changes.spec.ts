/*
 * Checks that an accepted write raises the right events and drops the right cached responses.
 * Requests go through the real API modules to a stubbed `fetch`, while one listener, registered
 * for the whole run, collects event types in `changed`. The last test unsubscribes that listener,
 * so tests that expect events must come before it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { factoryApi } from './api/factory'
import { independentApi } from './api/independent'
import { staffApi } from './api/factory/people'
import { onDataChanged } from './events'
import { connectClient } from './http/client'
import { clearGetCache } from './http/getCache'
import { flushOutbox } from './outbox/outbox'

const changed: string[] = []
const response = '{"code":0,"data":{"id":1}}'
/**
 * Builds a new `Response` for each call, because a body can be read only once.
 */
const fetchMock = vi.fn<(address: string) => Promise<Response>>(async () => new Response(response))
const stop = onDataChanged((type) => changed.push(type))

beforeEach(() => {
  vi.stubGlobal('fetch', fetchMock)
  localStorage.clear()
})
afterEach(() => {
  changed.length = 0
  fetchMock.mockClear()
  clearGetCache()
})

// An empty list in `CHANGED_AT` keeps a preview from inheriting the `record` and `payment` of its
// parent address.
it.each<[string, () => Promise<unknown>, string[]]>([
  ['a piece of work', () => independentApi.createRecord({} as never), ['record']],
  ['a payment', () => independentApi.createPayment({} as never), ['record', 'payment']],
  ['a preview of a payment', () => independentApi.previewPayment({} as never), []],
  ['an edited colleague', () => factoryApi.updateStaff(7, { name: 'N' }), ['staff']],
  ['a team’s products', () => staffApi.setGroupProducts(7, [1]), ['staff', 'product']],
  [
    'a tier’s prices, which the catalogue shows',
    () => factoryApi.updateFactoryTierPrices(3, 2, { prices: [] }),
    ['salary', 'product'],
  ],
  ['a list', () => factoryApi.records(), []],
  ['a list by ids', () => factoryApi.staffBatchGet([1]), []],
])('raises one event for each kind of data that is changed by %s', async (_, sendRequest, types) => {
  await sendRequest()
  // The order counts too: events follow the order of the kinds in `CHANGED_AT`.
  expect(changed).toEqual(types)
})

it('announces a write and drops cached responses only when the service has accepted it', async () => {
  const read = () => Promise.all([factoryApi.dashboard(), factoryApi.products(), factoryApi.staff()])
  const submit = () => factoryApi.submitRecord({} as never)
  connectClient({ session: { token: () => 'T', expire: vi.fn() }, notify: vi.fn() })
  localStorage.token = 'T'
  await read()
  // Only the next request fails, so the later `flushOutbox` gets the normal response and delivers
  // the stored write.
  fetchMock.mockRejectedValueOnce(new Error('offline'))
  await expect(submit()).rejects.toThrow()
  expect(changed).toEqual([])
  await flushOutbox()
  expect(changed).toEqual(['record', 'inventory'])
  // Forgets the earlier requests, so that only those of the second `read` are counted.
  fetchMock.mockClear()
  await read()
  // `record` makes the products outdated, and any change the dashboard. The staff list is missing
  // here because it still comes from the cache.
  expect(fetchMock.mock.calls.map(([url]) => url.split('?')[0])).toEqual([
    '/api/factory/dashboard',
    '/api/factory/products',
  ])
  stop()
})
