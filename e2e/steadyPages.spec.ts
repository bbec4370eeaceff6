import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, useApp } from './support'

const app = useApp()

interface Shift extends PerformanceEntry {
  value: number
  hadRecentInput: boolean
}

/**
 * Adds up in `window.moved` how much loaded content shifts the page, as the browser's layout shift score: 1 is
 * the whole window moved by its height.
 */
async function recordShifts(page: Page) {
  await page.addInitScript(() => {
    new PerformanceObserver((shifts) => {
      for (const { value, hadRecentInput } of shifts.getEntries() as Shift[])
        if (!hadRecentInput)
          Object.assign(window, { moved: ((window as { moved?: number }).moved ?? 0) + value })
    }).observe({ type: 'layout-shift', buffered: true })
  })
  // The responses arrive one after another, as on a weak signal.
  let requestCount = 0
  await page.route('**/api/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 100 + 60 * (requestCount++ % 6)))
    await route.continue().catch(() => undefined)
  })
}

it.each([
  ['/today-salary', people.worker, 390, '查看每月报表'],
  ['/factory/worker-salary', people.factoryWorker, 390, '本月扣款与实发'],
  ['/factory/dashboard', people.boss, 1280, '今日生产记录'],
])("doesn't shift %s while it loads", async (path, as, width, last) => {
  const page = await app.open(path, { as, width, before: recordShifts })
  await page.getByText(last).or(page.getByLabel(last)).first().waitFor()
  await page.getByRole('status', { name: '加载中' }).first().waitFor({ state: 'detached' })
  await page.waitForLoadState('networkidle')
  expect(await page.evaluate(() => (window as { moved?: number }).moved ?? 0)).toBeLessThan(0.1)
})
