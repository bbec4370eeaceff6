import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, people, useApp } from './support'

/** Whoever sees badly has set the browser to show no smaller print than this. */
const app = useApp({ args: ['--blink-settings=minimumFontSize=24'] })

/** Figures that are broken over two lines, or end under something else. */
const torn = (page: Page) =>
  page.evaluate(() => {
    const FIGURE = /^[-+]?¥?\d[\d,.:-]*\s?(元|万|个|天|件|千克)?$/
    const shown = [...document.querySelectorAll<HTMLElement>('main *')].filter(
      (element) => FIGURE.test(element.textContent.trim()) && !element.closest('svg, .visually-hidden'),
    )
    return shown
      .filter((element) => {
        const text = document.createRange()
        text.selectNodeContents(element)
        const parts = [...text.getClientRects()].filter(({ width }) => width > 1)
        if (!parts.length) return false
        const [top, bottom] = [
          Math.max(...parts.map((part) => part.top)),
          Math.min(...parts.map((part) => part.bottom)),
        ]
        if (top > bottom) return true
        const right = Math.max(...parts.map((part) => part.right))
        const table = element.closest('table')?.parentElement?.getBoundingClientRect()
        if (bottom > innerHeight / 2 || (table && right > table.right)) return false
        const seen = document.elementFromPoint(right - 2, (top + bottom) / 2)
        return !seen || !(seen.contains(element) || element.contains(seen))
      })
      .map((element) => element.textContent.trim())
  })

it.each([
  ['/home', people.worker, 360, '本月累计'],
  ['/borrowing', people.worker, 360, '未到期'],
  ['/factory/worker-salary', people.factoryWorker, 360, '计件收入'],
  ['/factory/attendance', people.boss, 360, '正常'],
  ['/factory/quality', people.boss, 360, '合格率'],
  ['/factory/worker-records', people.boss, 768, '金额'],
  ['/factory/warehouse', people.boss, 768, '预警库存'],
  ['/factory/equipment', people.boss, 768, '残值'],
])('%s shows each figure whole in the largest print', async (path, as, width, last) => {
  const page = await app.open(path, { as, width })
  await page.getByText(last).first().waitFor()
  await page.waitForLoadState('networkidle')
  expect(await torn(page)).toEqual([])
  expect(await page.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true)
})

it('the amount that is typed stays in sight above its keys, with categories to choose from', async () => {
  const page = await app.open('/factory/bookkeeping', { as: people.boss, width: 360 })
  const amount = page.getByRole('status').filter({ hasText: '¥' })
  const inSight = (element: Element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
  }
  expect(await button(page, '餐饮').evaluate(inSight)).toBe(true)
  await button(page, '8').click()
  await page.getByLabel('备注').scrollIntoViewIfNeeded()
  expect(await amount.textContent()).toBe('¥8')
  expect(await amount.evaluate(inSight)).toBe(true)
})
