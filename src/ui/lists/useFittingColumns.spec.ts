/*
 * Drives `useFittingColumns` with a simulated box in which each shown column takes 100 pixels.
 * Setting a width and calling `resized` starts a measurement, and the columns then shown feed back
 * into the next `scrollWidth`.
 */
import { expect, it, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import type { DataTableColumn } from './table'
import { useFittingColumns } from './useFittingColumns'

it('hides spare columns in a narrow window, and shows them again when there is room', async () => {
  let resized = () => {}
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(callback: () => void) {
        resized = callback
      }
      observe() {}
      disconnect() {}
    },
  )
  const columns: DataTableColumn[] = [
    { key: 'name', label: '姓名' },
    { key: 'days', label: '出勤', spare: 2 },
    { key: 'bonus', label: '其他', spare: 1 },
    { key: 'pay', label: '实发' },
  ]
  const rows = shallowRef([{}])
  const box = { clientWidth: 400, scrollWidth: 400 }
  const scope = effectScope()
  const shown = scope.run(() =>
    useFittingColumns(
      () => columns,
      () => rows.value,
      shallowRef(
        Object.defineProperty(box, 'scrollWidth', {
          // `shown` is assigned only after `scope.run` returns, so a measurement during setup
          // would throw here.
          get: () => Math.max(box.clientWidth, shown.value.length * 100),
        }) as HTMLElement,
      ),
    ),
  )!
  const at = async (clientWidth: number) => {
    box.clientWidth = clientWidth
    resized()
    await nextTick()
    return shown.value.map(({ label }) => label).join(' ')
  }
  expect(await at(400)).toBe('姓名 出勤 其他 实发')
  expect(await at(300)).toBe('姓名 其他 实发')
  expect(await at(150)).toBe('姓名 实发')
  // Both columns return in one flush: 390 + 10 reaches the remembered widths 300 and then 400.
  expect(await at(390)).toBe('姓名 出勤 其他 实发')
  await at(300)
  // New rows clear the remembered widths, but four columns still need 400 of 310 pixels, so one is
  // hidden again.
  rows.value = [{}, {}]
  await nextTick()
  expect(shown.value).toHaveLength(3)
  scope.stop()
  vi.unstubAllGlobals()
})
