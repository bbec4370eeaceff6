/*
 * Opens a page ten minutes before January ends, moves the clock into February, and checks that the
 * default month follows while a chosen one stays.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, type WritableComputedRef } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { emitDataChanged } from '@/core/events'
import { useAddressMonth } from './useAddressMonth'

afterEach(() => vi.useRealTimers())

it.each([
  ['the current month', '/', '2027-02'],
  ['a chosen month', '/?month=2026-11', '2026-11'],
])('a page opened in January with %s (%s) shows %s in February', async (_, address, after) => {
  vi.useFakeTimers({ now: new Date(2027, 0, 31, 23, 50) })
  let month!: WritableComputedRef<string>
  const page = { setup: () => ((month = useAddressMonth()), () => null) }
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: page }] })
  // The address must be settled before mounting, since `useAddressValue` reads path and query
  // during setup.
  await router.push(address)
  const app = createApp(page).use(router)
  app.mount(document.createElement('div'))
  vi.setSystemTime(new Date(2027, 1, 1, 7))
  // Moving the clock runs nothing by itself; this event makes the page read the month again.
  emitDataChanged('time')
  await vi.advanceTimersByTimeAsync(100)
  expect(month.value).toBe(after)
  app.unmount()
})
