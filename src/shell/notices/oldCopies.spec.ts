/*
 * Checks how the list of due memos and the notice popup treat data that is an old copy, or that
 * arrives too late. Each test replaces the global `fetch`, so the answers pass through the real
 * HTTP client, and only a response header tells a copy from the service's own answer. The stub has
 * to be in place before the popup is mounted.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { learnServiceTime } from '@/core/clock'
import { connectClient } from '@/core/http/client'
import { useUserStore } from '@/core/stores/user'
import { listDueMemos } from './dueMemos'
import PlatformNoticePopup from './PlatformNoticePopup.vue'

afterEach(() => vi.unstubAllGlobals())

const memos = [{ id: 1, title: '还工具', is_done: 0, remind_at: '2024-05-06 09:00' }]
const notices = [1, 2, 3].map((id) => ({ id, title: `公告${id}`, content: '' }))

/** Responds to all requests with this data, as the service or as an old copy. */
function respondWith(data: unknown, isCopy: boolean) {
  const headers = isCopy ? { 'X-Kept-Copy': '1' } : undefined
  const fetched = vi.fn(async (_url: string) => Response.json({ code: 0, data }, { headers }))
  vi.stubGlobal('fetch', fetched)
  return fetched
}

it.each([[memos], [{ list: memos, total: 1 }]])('shows no due memos from an old copy: %j', async (data) => {
  respondWith(data, true)
  expect(await listDueMemos()).toEqual([])
  // The same memo has to appear without the header. This proves that the list was empty because of
  // the copy, not because of the data.
  respondWith(data, false)
  expect(await listDueMemos()).toEqual(memos)
})

it('reminds of a memo at the service’s time if the device’s clock is wrong', async () => {
  respondWith(memos, false)
  // One minute before the reminder time, so the memo isn't due yet, although the device's clock is
  // long past it.
  learnServiceTime(String(Date.parse('2024-05-06T08:59')))
  expect(await listDueMemos()).toEqual([])
  learnServiceTime(String(Date.now()))
  expect(await listDueMemos()).toEqual(memos)
})

async function showNotices() {
  connectClient({ session: { token: () => 'T', expire: () => undefined }, notify: () => undefined })
  const app = createApp(PlatformNoticePopup)
  app.runWithContext(() => useUserStore().setToken('T'))
  app.mount(document.createElement('div'))
  // Notices appear after a short delay.
  await new Promise((resolve) => setTimeout(resolve, 400))
  // The mount element is never attached, so `dialog` searches the whole document, anew on each
  // call. A popup left mounted could be found by the next check.
  return { dialog: () => document.querySelector<HTMLElement>('[role=dialog]'), end: () => app.unmount() }
}

it('shows no notices from an old copy, and acknowledges only one after a double tap', async () => {
  respondWith({ list: notices }, true)
  const before = await showNotices()
  expect(before.dialog()).toBeNull()
  before.end()

  const fetched = respondWith({ list: notices }, false)
  const { dialog, end } = await showNotices()
  expect(dialog()?.textContent).toContain('公告1')
  const confirmButton = dialog()!.querySelector<HTMLElement>('footer button')!
  confirmButton.click()
  // Follows in the same tick, before the first tap can have been answered. If it counted, a second
  // `/read` request would be recorded.
  confirmButton.click()
  await vi.waitFor(() => expect(dialog()?.textContent).toContain('公告2'))
  expect(fetched.mock.calls.map(([url]) => url).filter((url) => url.endsWith('/read'))).toEqual([
    '/api/platform-notices/1/read',
  ])
  end()
})

it('shows no notices that arrive after the user has signed out', async () => {
  let sendResponse = () => {}
  const responseSent = new Promise<void>((resolve) => (sendResponse = resolve))
  vi.stubGlobal('fetch', async () => {
    await responseSent
    return Response.json({ code: 0, data: notices })
  })
  const { dialog, end } = await showNotices()
  useUserStore().setToken('')
  sendResponse()
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(dialog()).toBeNull()
  end()
})
