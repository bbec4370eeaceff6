/*
 * Tests that a second run on the same day loads no pages unless `build.sourceDigest` has changed.
 */
import type { Router } from 'vue-router'
import { afterEach, expect, it, vi } from 'vitest'
import { build } from '@/platform/page/build'
import { prefetchForToday } from './prefetchForToday'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('loads the pages for the day once, and again after an update', async () => {
  vi.useFakeTimers()
  // The day is stored only if the requests count as complete. Otherwise the second run would load
  // the pages again.
  vi.stubGlobal('fetch', async () => new Response('{"code":0,"data":[]}'))
  const loadPage = vi.fn(async () => ({}))
  const router = { resolve: () => ({ matched: [{ components: { default: loadPage } }] }) }
  async function loadsWith(digest: string) {
    build.sourceDigest = digest
    loadPage.mockClear()
    // Not awaited at once, because the fake timers must run first for anything that waits on them.
    const done = prefetchForToday(router as unknown as Router)
    await vi.runAllTimersAsync()
    await done
    return loadPage.mock.calls.length > 0
  }
  expect([await loadsWith('a'), await loadsWith('a'), await loadsWith('b')]).toEqual([true, false, true])
})
