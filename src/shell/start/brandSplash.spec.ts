import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { installNativeShell } from '@/platform/hosts/standInShell'
import { safeStorage } from '@/platform/device/storage'
import BrandSplash from './BrandSplash.vue'
import { slideOfDay, useBrandSplash } from './brandSplash'

/**
 * Must equal the `storageName` in brandSplash.ts, which isn't exported.
 */
const KEY = 'brand_splash_v1'

function start(at: string, storage = safeStorage(() => localStorage)) {
  let splash!: ReturnType<typeof useBrandSplash>
  const app = createApp({
    setup: () => ((splash = useBrandSplash({ storage, now: () => new Date(at) })), () => null),
  })
  app.mount(document.createElement('div'))
  splash.tryShow()
  // Read before unmounting, because `onUnmounted` runs `dismiss`, which sets `visible` to false.
  const shown = splash.visible.value
  app.unmount()
  return shown
}

// A stored count goes on only if it is a number and its day is today. Otherwise counting restarts
// at 0, so the text "3" becomes 1. With 3 stored for today, 3 < 3 fails and nothing is written.
it.each([
  ['nothing', '', true, 1],
  ['no JSON', '{day', true, 1],
  ['a count that is no number', '{"day":"2026-12-20","count":"3"}', true, 1],
  ['two showings today', '{"day":"2026-12-20","count":2}', true, 3],
  ['three showings today', '{"day":"2026-12-20","count":3}', false, 3],
  ['three showings on another day', '{"day":"2026-12-21","count":3}', true, 1],
])('is shown at most three times a day, with %s stored', (_, stored, shown, count) => {
  localStorage.setItem(KEY, stored)
  expect(start('2026-12-20T00:00:30')).toBe(shown)
  expect(JSON.parse(localStorage.getItem(KEY)!)).toEqual({ day: '2026-12-20', count })
})

it('is not shown when its count cannot be stored', () => {
  const forbidden = safeStorage(() => {
    throw new Error('denied')
  })
  expect(start('2026-12-20T08:00:00', forbidden)).toBe(false)
})

it('changes its slide every day', () => {
  // Days since 1970 modulo three slides: 2026-12-19 is day 20806, which gives index 1, followed by
  // 2, 0 and 1 again.
  const days = ['2026-12-19', '2026-12-20', '2026-12-21', '2026-12-22']
  const [a, b, c, again] = days.map((day) => slideOfDay(day).main)
  expect([a, b]).toEqual(['浪再高，稳住舵', '一步一步，踏浪而上'])
  expect(new Set([a, b, c]).size).toBe(3)
  expect(again).toBe(a)
})

it('colours the phone’s status bar while it is shown', async () => {
  const setStyle = vi.fn()
  const setBackgroundColor = vi.fn()
  const removeShell = installNativeShell({
    StatusBar: { setOverlaysWebView: () => undefined, setStyle, setBackgroundColor },
  })
  localStorage.removeItem(KEY)
  const app = createApp(BrandSplash)
  app.mount(document.createElement('div'))
  await vi.waitFor(() => expect(setBackgroundColor).toHaveBeenLastCalledWith({ color: '#062B52' }))
  document.querySelector<HTMLElement>('[aria-label="跳过品牌页"]')!.click()
  await vi.waitFor(() => expect(setBackgroundColor).toHaveBeenLastCalledWith({ color: '#FFFFFF' }))
  expect(setStyle.mock.calls).toEqual([[{ style: 'DARK' }], [{ style: 'LIGHT' }]])
  app.unmount()
  removeShell()
})
