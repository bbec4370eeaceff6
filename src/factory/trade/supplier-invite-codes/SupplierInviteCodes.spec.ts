/*
 * Mounts the list of invite codes with a mocked API and checks tags, buttons and toasts in the
 * page. The dates of the codes are relative to the moment the module is loaded, so a test can move
 * a code between expired and valid by changing the service time alone. `open` has to come after
 * any change to the clock or the other mocks, and it resolves once all codes are shown.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { learnServiceTime } from '@/core/clock'
import { formatDateTime } from '@/core/format/dates'
import * as clipboard from '@/platform/device/clipboard'
import SupplierInviteCodes from './SupplierInviteCodes.vue'

const at = (hours: number) => `${formatDateTime(Date.now() + hours * 3_600_000)}:00`
/**
 * Covers a used code that has also expired, an expired one, a valid one, and one whose date can't
 * be read, which is expected to count as open.
 */
const CODES = [
  { id: 1, code: 'USED1', expires_at: at(-5), used_by: 7, used_at: at(-6) },
  { id: 2, code: 'LATE2', expires_at: at(-1) },
  { id: 3, code: 'OPEN3', expires_at: at(20) },
  { id: 4, code: 'OPEN4', expires_at: 'soon' },
]
let close = () => {}
afterEach(() => {
  close()
  vi.restoreAllMocks()
})

async function open() {
  vi.spyOn(factoryApi, 'supplierInviteCodes').mockResolvedValue({ list: CODES })
  const page = document.body.appendChild(document.createElement('div'))
  const app = createApp(SupplierInviteCodes)
  app.mount(page)
  // Removes the page too, since the tests look for articles and buttons by position and text.
  close = () => {
    app.unmount()
    page.remove()
  }
  await vi.waitFor(() => expect(page.querySelectorAll('article')).toHaveLength(CODES.length))
  return page
}
const tagsOn = (page: Element) =>
  [...page.querySelectorAll('article')].map((code) => code.querySelector('.tag')?.textContent)
const buttonsIn = (element: Element) =>
  [...element.querySelectorAll('button')].map(({ textContent }) => textContent.trim())
const toastText = () => document.querySelector('.toast')?.textContent

it('offers no actions for a used code, whatever its date', async () => {
  const page = await open()
  const both = ['删除', '复制']
  expect(tagsOn(page)).toEqual(['已使用', '已过期', '待使用', '待使用'])
  expect([...page.querySelectorAll('article')].map(buttonsIn)).toEqual([[], both, both, both])
})

it('shows a valid code as such on a device whose clock is ahead', async () => {
  // By service time it is three hours earlier, so LATE2, which expired an hour ago on the device,
  // is still valid for two hours.
  learnServiceTime(String(Date.now() - 3 * 3_600_000))
  expect(tagsOn(await open())).toEqual(['已使用', '待使用', '待使用', '待使用'])
  // The learned time isn't a mock, so `restoreAllMocks` doesn't reset it for the tests that
  // follow.
  learnServiceTime(String(Date.now()))
})

// If copying fails, the toast has to show the code itself.
it.each([
  [true, '已复制到剪贴板'],
  [false, '已生成：NEW5'],
])('copies a new code at once if the clipboard works: %s', async (copies, text) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(clipboard, 'copyText').mockResolvedValue(copies)
  const generated = vi
    .spyOn(factoryApi, 'generateSupplierInviteCode')
    .mockResolvedValue({ codes: [{ code: 'NEW5' }] })
  const page = await open()
  const press = [...page.querySelectorAll('button')].find((each) => each.textContent.includes('生成'))!
  press.click()
  await vi.waitFor(() => expect(toastText()).toBe(text))
  expect(generated).toHaveBeenCalledOnce()
})
