/*
 * Opens pages in narrow windows with enlarged print and measures the layout in the browser itself.
 * A search through the main area collects the texts of figures that are broken or covered, so a
 * failing test names them. Other checks cover sideways scrolling, the amount above the keypad and
 * the reach of a button.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, people, useApp } from './support'

/** The browser's minimum font size, as set by users with poor eyesight. */
const app = useApp({ args: ['--blink-settings=minimumFontSize=24'] })

/** Figures that are broken over two lines, or covered at their end. */
const unreadableFigures = (page: Page) =>
  page.evaluate(() => {
    // Matches an element whose whole text is one figure, such as ¥1,234.50, 08:30 or 12 件. Figures
    // within a sentence are not examined.
    const FIGURE = /^[-+]?¥?\d[\d,.:-]*\s?(元|万|个|天|件|千克)?$/
    const shown = [...document.querySelectorAll<HTMLElement>('main *')].filter(
      (element) => FIGURE.test(element.textContent.trim()) && !element.closest('svg, .visually-hidden'),
    )
    return shown
      .filter((element) => {
        const text = document.createRange()
        text.selectNodeContents(element)
        // A range yields a rectangle for each piece of text on each line. Slivers of up to one
        // pixel are ignored.
        const parts = [...text.getClientRects()].filter(({ width }) => width > 1)
        if (!parts.length) return false
        // The band that all pieces share: the lowest top edge and the highest bottom edge. Pieces
        // at 10–34 and 12–30 share 12–30, so they are on one line. Pieces at 10–34 and 40–64 give
        // 40 and 34, so the figure is broken.
        const [top, bottom] = [
          Math.max(...parts.map((part) => part.top)),
          Math.min(...parts.map((part) => part.bottom)),
        ]
        if (top > bottom) return true
        // Only the upper half of the window is tested for covering. Line breaks were already
        // tested for the whole page.
        if (bottom > innerHeight / 2) return false
        const table = element.closest('table')?.parentElement?.getBoundingClientRect()
        // Two pixels inside each edge, so that the point hits the figure and not its neighbour.
        const ends = [
          Math.min(...parts.map((part) => part.left)) + 2,
          Math.max(...parts.map((part) => part.right)) - 2,
        ]
        // Tables that are too wide can be scrolled.
        return ends
          .filter((end) => !table || end < table.right)
          .some((end) => {
            const topElement = document.elementFromPoint(end, (top + bottom) / 2)
            // Null means that the point is outside the window, which counts as cut off. A parent
            // or child of the element on top is fine, since both show the same text.
            return !topElement || !(topElement.contains(element) || element.contains(topElement))
          })
      })
      .map((element) => element.textContent.trim())
  })

// Each row has the path, the user, the window width and a text whose appearance tells that the
// content has arrived.
it.each([
  ['/home', people.worker, 360, '本月累计'],
  ['/borrowing', people.worker, 360, '未到期'],
  ['/factory/worker-salary', people.factoryWorker, 360, '计件收入'],
  ['/factory/worker-records', people.boss, 1024, '金额'],
])('shows all figures of %s in full in the largest print', async (path, as, width, last) => {
  const page = await app.open(path, { as, width })
  await page.getByText(last).first().waitFor()
  await page.waitForLoadState('networkidle')
  expect(await unreadableFigures(page)).toEqual([])
  expect(await page.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true)
})

it('keeps the typed amount visible above the keyboard', async () => {
  const context = { viewport: { width: 360, height: 680 } }
  const page = await app.open('/factory/bookkeeping', { as: people.boss, width: 360, context })
  await button(page, '8').click()
  await page.getByLabel('备注').scrollIntoViewIfNeeded()
  const amount = page.getByRole('status').filter({ hasText: '¥8' })
  // Asks what lies on top at the centre of the amount. Playwright's own visibility check wouldn't
  // notice another element covering it.
  const isInSight = await amount.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
  })
  expect(isInSight).toBe(true)
})

it('keeps adjacent buttons within reach in the largest print', async () => {
  const page = await app.open('/bonus-manage', { as: people.worker, width: 360 })
  await page.getByText('没有更多了').waitFor()
  const { x, width } = (await button(page, '添加奖金').boundingBox())!
  // The right edge must lie within the window: a button at 250 with a width of 120 would end at
  // 370 and fail.
  expect(x + width).toBeLessThanOrEqual(360)
})
