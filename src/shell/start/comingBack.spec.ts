/*
 * Tests with simulated time and a simulated `document.hidden` that returning to the page reloads
 * its data only after a long enough absence.
 */
import { createApp, h } from 'vue'
import { expect, it, vi } from 'vitest'
import { useDataChanged } from '@/ui/lists/useDataChanged'
import { reloadAfterAbsence } from './comingBack'

it('reloads the visible data when the user returns after hours, but not after seconds', async () => {
  // Not at midnight, when everything is reloaded anyway.
  vi.useFakeTimers({ now: new Date(2027, 0, 15, 9) })
  const isHidden = vi.spyOn(document, 'hidden', 'get')
  const reload = vi.fn()
  const app = createApp({ setup: () => (useDataChanged(['record'], reload), () => h('div')) })
  app.mount(document.createElement('div'))
  reloadAfterAbsence()
  async function awayFor(ms: number) {
    // The listener reads `document.hidden` when the event arrives, so the value must change first.
    isHidden.mockReturnValue(true)
    document.dispatchEvent(new Event('visibilitychange'))
    await vi.advanceTimersByTimeAsync(ms)
    isHidden.mockReturnValue(false)
    document.dispatchEvent(new Event('visibilitychange'))
    await vi.advanceTimersByTimeAsync(100)
  }
  await awayFor(20_000)
  expect(reload).not.toHaveBeenCalled()
  // Four hours from about 9:00 end near 13:00 on the same day, so the midnight check adds no
  // second reload.
  await awayFor(4 * 3_600_000)
  expect(reload).toHaveBeenCalledOnce()
  app.unmount()
  vi.useRealTimers()
  isHidden.mockRestore()
})
