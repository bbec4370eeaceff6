/*
 * Checks with fake timers when a change in the data leads to a reload. Small apps call
 * `useDataChanged` in their setup, and emitted changes reach them through the event module. The
 * navigation function is state of the module under test, so each test connects its own.
 */
import { createApp, h, KeepAlive, nextTick, ref } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { emitDataChanged } from '@/core/events'
import { connectNavigation, useDataChanged } from './useDataChanged'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function screen(reload: () => unknown) {
  const app = createApp({
    setup: () => (useDataChanged(['purchase', 'inventory'], reload), () => h('div')),
  })
  app.mount(document.createElement('div'))
  return app
}

it('reloads a screen once for several changes, and not while it is being left', async () => {
  const [stays, leaves] = [vi.fn(), vi.fn()]
  const [staying, leaving] = [screen(stays), screen(leaves)]
  let arrive: (value?: unknown) => void = () => undefined
  const slowLine = new Promise((resolve) => (arrive = resolve))
  connectNavigation(() => slowLine)
  for (const type of ['purchase', 'inventory', 'staff'] as const) emitDataChanged(type)
  // The 50 ms for settling are long over, so only the open navigation still holds the reload back.
  await vi.advanceTimersByTimeAsync(3500)
  expect(stays).not.toHaveBeenCalled()
  leaving.unmount()
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  expect([stays.mock.calls.length, leaves.mock.calls.length]).toEqual([1, 0])

  // A second reload shows that the first run has reset `isDue`; otherwise this change would be
  // dropped.
  emitDataChanged('inventory')
  await vi.advanceTimersByTimeAsync(100)
  expect(stays).toHaveBeenCalledTimes(2)
  staying.unmount()
})

it('reloads an inactive tab when it is opened again, but only after a change', async () => {
  connectNavigation(async () => undefined)
  const reload = vi.fn()
  const tab = { setup: () => (useDataChanged(['purchase'], reload), () => h('div')) }
  const isOpen = ref(true)
  const app = createApp({ render: () => h(KeepAlive, () => (isOpen.value ? h(tab) : undefined)) })
  app.mount(document.createElement('div'))
  // Opens or closes the tab. The 100 ms exceed the settling time, so a reload that is due has
  // happened afterwards.
  const turn = async () => {
    isOpen.value = !isOpen.value
    await nextTick()
    await vi.advanceTimersByTimeAsync(100)
  }
  await turn()
  emitDataChanged('purchase')
  await vi.advanceTimersByTimeAsync(100)
  expect(reload).not.toHaveBeenCalled()
  await turn()
  expect(reload).toHaveBeenCalledOnce()
  // Closed and opened without a change: `hasMissedChange` was reset on the last opening, so the
  // count stays at one.
  await turn()
  await turn()
  expect(reload).toHaveBeenCalledOnce()
  app.unmount()
})
