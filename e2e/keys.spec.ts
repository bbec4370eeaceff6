/*
 * Operates pages by keyboard and checks where the focus lands, what it is called and whether it
 * can be seen. The tests press real keys and read document.activeElement after a step, so the
 * order of the key presses matters: each starts from where the last one left the focus.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, people, useApp } from './support'

const app = useApp()

/** The focused element, and whether the focus is visible. */
const focused = (page: Page) =>
  page.evaluate(() => {
    // When nothing has the focus, this is the body, and the name is then the text of the whole
    // page.
    const element = document.activeElement!
    const name = element.getAttribute('aria-label') ?? element.textContent!.trim()
    return { name, role: element.getAttribute('role'), ring: getComputedStyle(element).outlineStyle }
  })

/**
 * Compares the role attribute as written, so a plain button without one never matches. The limit
 * turns a lost focus into a clear error instead of an endless loop.
 */
async function tabTo(page: Page, role: string) {
  for (let stops = 0; stops < 10; stops++) {
    await page.keyboard.press('Tab')
    const stop = await focused(page)
    if (stop.role === role) return stop
  }
  throw new Error(`No ${role} within ten stops`)
}

it('lets a user choose a day and correct an entry by keyboard', async () => {
  const page = await app.open('/home', { as: people.worker })
  await button(page, '记 工').click()
  const moment = button(page, /^记工时间/)
  await moment.focus()
  await page.keyboard.press('Enter')
  await page.getByRole('listbox', { name: '年' }).waitFor()

  const { name, ring } = await tabTo(page, 'option')
  expect(ring).toBe('solid')
  await page.keyboard.press('ArrowUp')
  // parseInt stops at the first character that is no digit: 2025年 gives 2025, and one step up must
  // select 2024年.
  await page.getByRole('option', { name: `${parseInt(name) - 1}年`, selected: true }).waitFor()
  await page.keyboard.press('Enter')
  // Enter confirms the year and leads on to the hour; the next Enter closes the picker.
  await page.getByRole('option', { name: /时$/, selected: true }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('listbox').first().waitFor({ state: 'hidden' })

  await button(page, /^产品/).click()
  await page.getByRole('button', { name: '轴套精车' }).click()
  // Sent without a quantity on purpose: the focus has to jump to the field that is wrong.
  await button(page, '记工').click()
  const quantity = page.getByRole('textbox', { name: '数量' })
  await page.locator('input:focus[aria-invalid="true"]').waitFor()
  await quantity.fill('3')
  expect(await quantity.getAttribute('aria-invalid')).toBeNull()
})

it("names a card's action before its content to screen readers", async () => {
  const page = await app.open('/factory/worker-home', { as: people.factoryWorker })
  const today = page.getByRole('button', { name: '今日产量和工资，查看产量流水' })
  // Takes the whole attribute as one id, so the card may name just one describing element.
  const description = await today.evaluate(
    (card) => document.getElementById(card.getAttribute('aria-describedby')!)!.textContent,
  )
  expect(description).toMatch(/今日工资¥[\d,.]+元/)
})

it('lets a user scroll a wide table by keyboard', async () => {
  const page = await app.open('/factory/attendance', { as: people.boss, width: 1280 })
  const table = page.getByRole('region', { name: '表格，可用方向键滚动' })
  await table.focus()
  await page.keyboard.press('End')
  // Polls because scrolling may take a few frames. The table must be taller than its region, or
  // scrollTop stays 0.
  await page.waitForFunction(() => document.activeElement!.scrollTop > 0)
})

it('offers to skip header and menu in a wide window', async () => {
  const page = await app.open('/factory/settings', { as: people.boss, width: 1280 })
  await page.getByRole('heading', { name: '工厂信息' }).waitFor()
  await page.keyboard.press('Tab')
  expect((await focused(page)).name).toBe('跳到主要内容')
  await page.keyboard.press('Tab')
  expect((await focused(page)).name).toBe('跳到菜单')
  await page.keyboard.press('Enter')
  // Following the link has to move the focus too, so that the next Tab reaches the first menu
  // entry and not the header.
  await page.keyboard.press('Tab')
  expect((await focused(page)).name).toBe('工作台')
})
