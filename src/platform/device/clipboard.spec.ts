/*
 * Runs `copyText` with the clipboard API working, absent or refusing, and checks its selection
 * fallback.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { copyText } from './clipboard'

afterEach(() => void vi.unstubAllGlobals())

it.each([
  ['the clipboard API', { writeText: async () => undefined }, false, true],
  ['a selection on plain http', undefined, true, true],
  ['a selection after a refusal', { writeText: () => Promise.reject(new Error('denied')) }, true, true],
  ['nothing', undefined, false, false],
])('copies through %s and returns whether it worked', async (_, clipboard, selectionWorks, copied) => {
  vi.stubGlobal('navigator', { clipboard })
  // Succeeds only while a textarea with this exact text is in the page, so the field must be
  // filled and attached before the copy command.
  document.execCommand = () => selectionWorks && document.querySelector('textarea')?.value === '13800000001'
  expect(await copyText('13800000001')).toBe(copied)
  expect(document.querySelector('textarea')).toBeNull()
})
