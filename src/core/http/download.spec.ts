/*
 * Runs `download` against a stubbed `fetch` whose body arrives in parts on fake timers, to show
 * that the limit of 30 seconds counts from the latest data and not from the start.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { download } from './download'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('loads a slow file as long as data arrives, and gives up after 30 seconds without any', async () => {
  vi.useFakeTimers()
  /** Sends a part of the file every 25 seconds. */
  const respondWith = (parts: string[], isWhole: boolean) =>
    vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => {
      const body = new ReadableStream({
        start(stream) {
          // The stub must react to the signal itself: without this, an abort would leave the body
          // open.
          signal!.addEventListener('abort', () => stream.error(new Error('aborted')))
          parts.forEach((part, index) =>
            setTimeout(() => stream.enqueue(new TextEncoder().encode(part)), 25_000 * (index + 1)),
          )
          if (isWhole) setTimeout(() => stream.close(), 25_000 * parts.length)
        },
      })
      return new Response(body)
    })
  respondWith(['日期,', '产品,', '金额'], true)
  const file = download('/factory/sales-export')
  await vi.advanceTimersByTimeAsync(75_000)
  expect(await (await file)!.text()).toBe('日期,产品,金额')

  respondWith(['日期,'], false)
  const failed = vi.fn()
  download('/factory/sales-export').catch(failed)
  // The only part arrives at 25 s, so the limit ends at 25 + 30 = 55 s, one second after this
  // check.
  await vi.advanceTimersByTimeAsync(54_000)
  expect(failed).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(failed).toHaveBeenCalledOnce()
})
