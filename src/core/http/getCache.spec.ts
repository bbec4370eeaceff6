/*
 * Reads through the cache with a `load` that returns its own call count, so each result tells
 * which request produced it. Fake timers age the entries, and the cache is emptied after each test
 * because it is shared by the module.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { cachedRead, clearGetCache, dropCachedKind } from './getCache'

const load = vi.fn(async () => load.mock.calls.length)
const dashboard = () => cachedRead('dashboard', 'home', load)
const staff = (query: object) => cachedRead('staff', JSON.stringify(query), load)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
  clearGetCache()
})

it('requests data again after a minute, staff after five', async () => {
  await dashboard()
  await staff({})
  vi.advanceTimersByTime(59_000)
  await dashboard()
  expect(load).toHaveBeenCalledTimes(2)
  // Now 59 + 2 = 61 s have passed, too long for the dashboard but not for staff; 240 s more make
  // 301 s.
  vi.advanceTimersByTime(2000)
  await dashboard()
  await staff({})
  expect(load).toHaveBeenCalledTimes(3)
  vi.advanceTimersByTime(240_000)
  await staff({})
  expect(load).toHaveBeenCalledTimes(4)
})

it('drops all queries of a kind, and caches no error', async () => {
  await staff({})
  await staff({ page: 1 })
  await dashboard()
  dropCachedKind('staff')
  // Both staff queries load again as 4 and 5, while the dashboard keeps its 3.
  expect([await staff({}), await staff({ page: 1 }), await dashboard()]).toEqual([4, 5, 3])
  dropCachedKind('dashboard')
  load.mockRejectedValueOnce(new Error('offline'))
  await expect(dashboard()).rejects.toThrow('offline')
  expect(await dashboard()).toBe(7)
})

it('does not cache a copy from this device', async () => {
  load.mockResolvedValueOnce({ degraded: true } as never)
  await dashboard()
  expect(await dashboard()).toBe(2)
})

it('does not cache a response that was requested before a write', async () => {
  let response: (value: number) => void = () => undefined
  load.mockReturnValueOnce(new Promise((resolve) => (response = resolve)))
  const early = dashboard()
  // The request is still open here, so its late response may lack the write: the caller gets it,
  // but the next read loads again.
  dropCachedKind('dashboard')
  response(100)
  expect(await early).toBe(100)
  expect(await dashboard()).toBe(2)
})
