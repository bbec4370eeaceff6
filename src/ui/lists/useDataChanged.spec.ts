import { createApp, h } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { emitDataChanged } from '@/core/events'
import { connectPageTurns, useDataChanged } from './useDataChanged'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function screen(reload: () => void) {
  const app = createApp({
    setup: () => (useDataChanged(['purchase', 'inventory'], reload), () => h('div')),
  })
  app.mount(document.createElement('div'))
  return app
}

it('a change of several kinds reloads a screen once, and one that is being left not at all', async () => {
  const [stays, leaves] = [vi.fn(), vi.fn()]
  const [staying, leaving] = [screen(stays), screen(leaves)]
  let arrive: (value?: unknown) => void = () => undefined
  const slowLine = new Promise((resolve) => (arrive = resolve))
  connectPageTurns(() => slowLine)
  for (const type of ['purchase', 'inventory', 'staff'] as const) emitDataChanged(type)
  await vi.advanceTimersByTimeAsync(3500)
  expect(stays).not.toHaveBeenCalled()
  leaving.unmount()
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  expect([stays.mock.calls.length, leaves.mock.calls.length]).toEqual([1, 0])

  emitDataChanged('inventory')
  await vi.advanceTimersByTimeAsync(100)
  expect(stays).toHaveBeenCalledTimes(2)
  staying.unmount()
})
