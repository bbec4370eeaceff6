/*
 * Checks, on a fake clock and with a mocked `reload`, whether a failed import leads to a reload or
 * only to a message. Calling `loadPage` again within a test stands for the page after its reload:
 * the module forgets the failure it last handled, while the record in sessionStorage stays. The
 * storage is emptied between tests, so each starts without a record.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const stale = new TypeError('Failed to fetch dynamically imported module: /assets/Home-1a2b.js')
const reload = vi.fn()
const notice = () => document.getElementById('tlx-chunk-reload-notice')?.textContent

/** Loads the module as on a newly opened page. */
async function loadPage() {
  vi.resetModules()
  document.body.innerHTML = ''
  return import('./staleChunk')
}

beforeEach(() => {
  // The guard compares `Date.now()` with its limits of three seconds and one minute, so the clock
  // must be faked along with the timers.
  vi.useFakeTimers({ now: new Date('2026-03-01T08:00:00') })
  sessionStorage.clear()
  reload.mockClear()
})
afterEach(() => vi.useRealTimers())

it('reloads once for one failure, however often it is reported', async () => {
  const { staleChunkReloadGuard } = await loadPage()
  // The first call schedules the reload. The other two find the same error under `reason` and
  // `payload`, and return early because less than three seconds have passed.
  for (const error of [stale, { reason: stale }, { payload: stale }])
    expect(staleChunkReloadGuard(error, reload)).toBe('scheduled')
  expect(notice()).toBe('版本已更新，正在刷新…')
  vi.advanceTimersByTime(300)
  expect(reload).toHaveBeenCalledOnce()
})

it('doesn’t reload again within a minute when the failure persists', async () => {
  ;(await loadPage()).staleChunkReloadGuard(stale, reload)
  // The new page knows nothing of the earlier failure, so only the stored record, 30 seconds old,
  // can block the reload.
  vi.advanceTimersByTime(30_000)
  const { staleChunkReloadGuard, clearExpiredChunkReloadRecord } = await loadPage()
  expect(staleChunkReloadGuard(stale, reload)).toBe('blocked')
  expect(notice()).toBe('页面资源加载失败，请下拉刷新或重新打开')
  expect(clearExpiredChunkReloadRecord()).toBe(false)
  // The record is now 61 seconds old, just over the limit. The blocked failure is 31 seconds old,
  // so it no longer counts as the same one.
  vi.advanceTimersByTime(31_000)
  expect(staleChunkReloadGuard(stale, reload)).toBe('scheduled')
})

it('doesn’t reload the page without a connection', async () => {
  const { staleChunkReloadGuard } = await loadPage()
  const connection = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  expect(staleChunkReloadGuard(stale, reload)).toBe('blocked')
  expect(notice()).toBe('当前没有网络，联网后才能打开')
  // Three seconds remove the message and also end the time in which a failure counts as a repeat,
  // since 3000 is not less than 3000.
  vi.advanceTimersByTime(3000)
  expect(notice()).toBeUndefined()
  connection.mockReturnValue(true)
  expect(staleChunkReloadGuard(stale, reload)).toBe('scheduled')
  // The connection is lost between scheduling and reloading. The timer then shows the offline
  // message and deletes the record, so the next failure can be scheduled although a minute hasn't
  // passed.
  connection.mockReturnValue(false)
  vi.advanceTimersByTime(3000)
  expect(reload).not.toHaveBeenCalled()
  connection.mockRestore()
  expect(staleChunkReloadGuard(stale, reload)).toBe('scheduled')
  vi.advanceTimersByTime(300)
  expect(reload).toHaveBeenCalledOnce()
})

it('doesn’t reload the page while a form is open', async () => {
  const { staleChunkReloadGuard } = await loadPage()
  document.body.innerHTML = '<section role="dialog"><input value="20"></section>'
  expect(staleChunkReloadGuard(stale, reload)).toBe('blocked')
  vi.advanceTimersByTime(3000)
  expect([notice(), reload.mock.calls]).toEqual([undefined, []])
  // A form blocks the reload before a record is written, so nothing holds back the next failure
  // once the form is gone.
  document.body.innerHTML = ''
  expect(staleChunkReloadGuard(stale, reload)).toBe('scheduled')
})

it('treats a record of an earlier version as expired', async () => {
  sessionStorage.setItem('tlx_chunk_reload', '1')
  const { staleChunkReloadGuard, clearExpiredChunkReloadRecord } = await loadPage()
  expect(staleChunkReloadGuard(stale, reload)).toBe('scheduled')
  // Scheduling has replaced the bare count with a record of the present time, which would not be
  // expired yet.
  sessionStorage.setItem('tlx_chunk_reload', '1')
  expect(clearExpiredChunkReloadRecord()).toBe(true)
})

it('doesn’t reload when the reload can’t be recorded', async () => {
  const { staleChunkReloadGuard } = await loadPage()
  const storage = vi.spyOn(window, 'sessionStorage', 'get').mockImplementation(() => {
    throw new Error('forbidden')
  })
  expect(staleChunkReloadGuard(stale, reload)).toBe('blocked')
  storage.mockRestore()
})

it('hides only handled failures from later listeners', async () => {
  const { installStaleChunkGuard } = await loadPage()
  // The guard uses the real reload here, but the clock stands still, so its timer doesn't fire.
  const uninstall = installStaleChunkGuard()
  const laterListener = vi.fn()
  window.addEventListener('unhandledrejection', laterListener)
  const reject = (reason: unknown) => {
    // Without `cancelable`, `preventDefault` would have no effect and `defaultPrevented` would
    // stay false.
    const event = Object.assign(new Event('unhandledrejection', { cancelable: true }), { reason })
    window.dispatchEvent(event)
    return event.defaultPrevented
  }
  expect(reject(stale)).toBe(true)
  expect(laterListener).not.toHaveBeenCalled()
  expect(reject(new Error('500'))).toBe(false)
  expect(laterListener).toHaveBeenCalledOnce()
  uninstall()
  window.removeEventListener('unhandledrejection', laterListener)
})
