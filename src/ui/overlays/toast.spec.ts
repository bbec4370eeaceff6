/*
 * Checks which toasts survive a page load, imitated by firing `pagehide`, emptying the body and
 * importing the module anew while the session store stays.
 */
import { expect, it, vi } from 'vitest'

/** The toasts of a newly loaded page in the same tab. */
async function openPage() {
  document.body.innerHTML = ''
  vi.resetModules()
  return (await import('./toast')).toast
}
const shown = () => document.querySelector('.toast')?.textContent

it('shows a text again after a page load if it was visible for less than a second', async () => {
  vi.useFakeTimers()
  const toast = await openPage()
  toast.success('生产报工成功')
  const seen = []
  // Visible time adds up over the pages: 10 and 610 ms are under the limit of 1000, 1210 is not,
  // and the fourth page has nothing left to pass on.
  for (const ms of [10, 600, 600, 10]) {
    vi.advanceTimersByTime(ms)
    window.dispatchEvent(new Event('pagehide'))
    await openPage()
    seen.push(shown())
  }
  expect(seen).toEqual(['生产报工成功', '生产报工成功', undefined, undefined])
  vi.useRealTimers()
})

it('shows the reason for leaving on the next page, even if another text has replaced it', async () => {
  const toast = await openPage()
  toast.parting('登录已过期，请重新登录')
  // Neither call drops the text that `parting` keeps apart, and `pagehide` prefers that one.
  toast.clear()
  toast.info('已离线保存，网络恢复后自动上传')
  window.dispatchEvent(new Event('pagehide'))
  await openPage()
  expect(shown()).toBe('登录已过期，请重新登录')
})
