/*
 * Tests a worker's private bookkeeping: sorting and editing categories, and entering expenses with
 * and without a connection. Expenses are followed from the entry sheet through the list of pending
 * entries to the ledger, the monthly bill and the annual report. Sums are compared with those read
 * from the service beforehand, so expenses that already exist don't disturb them.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { monthOf } from '../src/core/format/dates'
import { yuanText } from '../src/core/format/money'
import type { BookkeepingCategory, BookkeepingMonth } from '../src/core/model/bookkeeping'
import type { AnnualIncome } from '../src/core/model/independentReports'
import { button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

/**
 * Expense categories in the order in which the service returns them, which is what sorting has to
 * change.
 */
const categoryNames = async () =>
  (await app.request<BookkeepingCategory[]>(people.worker, '/bookkeeping/categories'))
    .filter(({ type }) => type === 'expense')
    .map(({ name }) => name)

/** Rests on a category briefly, then drags it. */
async function drag(page: Page, name: string, by: number) {
  const box = (await page.getByRole('listitem').filter({ hasText: name }).boundingBox())!
  const finger = await page.context().newCDPSession(page)
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: at === undefined ? [] : [{ x, y: at }] })
  await touch('touchStart', y)
  await new Promise((resolve) => setTimeout(resolve, 300))
  for (const part of [0.25, 0.5, 0.75, 1]) await touch('touchMove', y + by * part)
  await touch('touchEnd')
}

it('sorts categories by dragging, without opening them', async () => {
  const [first, second, third] = await categoryNames()
  const page = await app.open('/bookkeeping-categories', { as: people.worker })
  await page.getByRole('listitem').first().waitFor()
  await drag(page, first!, 150)
  // The first category moves behind the next two: A, B, C becomes B, C, A. Saving may take a
  // moment after the finger is lifted, so the service is asked repeatedly.
  await expect.poll(async () => (await categoryNames()).slice(0, 3)).toEqual([second, third, first])
  expect(await page.getByRole('listitem').nth(2).textContent()).toContain(first)
  // Lifting the finger after dragging must not count as a tap, which would open the category.
  expect(await page.getByRole('dialog').count()).toBe(0)
})

it('adds and deletes own categories, and changes only the look of presets', async () => {
  const page = await app.open('/bookkeeping-categories', { as: people.worker })
  await button(page, '添加分类').click()
  const sheet = page.getByRole('dialog', { name: '添加分类' })
  await sheet.getByLabel('分类名称').fill('买菜')
  await button(page, '🥗').click()
  await sheet.getByRole('button', { name: '添加', exact: true }).click()
  await waitForToast(page, '添加成功')
  expect(await categoryNames()).toContain('买菜')

  await page.getByRole('listitem').filter({ hasText: '餐饮' }).getByRole('button').first().click()
  // A preset can be opened, but its name is locked, and there is no button to delete it.
  expect(await page.getByLabel('分类名称').isDisabled()).toBe(true)
  await button(page, '取消').click()
  expect(await button(page, '删除：餐饮').count()).toBe(0)

  await button(page, '删除：买菜').click()
  await page.getByRole('dialog', { name: '确认删除' }).getByRole('button', { name: '删除' }).click()
  await waitForToast(page, '删除成功')
  expect(await categoryNames()).not.toContain('买菜')
})

it('adds up five expenses in ledger, bill and report, one of them entered offline', async () => {
  const month = monthOf()
  const spent = async () =>
    (await app.request<BookkeepingMonth>(people.worker, `/bookkeeping/list?month=${month}&scope=personal`))
      .month_expense
  const before = Number(await spent())
  const year = await app.request<{ income: AnnualIncome }>(
    people.worker,
    `/independent/annual?year=${month.slice(0, 4)}`,
  )
  // Converted because amounts may arrive as text, and adding 49.7 to text would append it.
  const yearBefore = Number(year.income.expense)

  const page = await app.open('/home', { as: people.worker })
  await button(page, '打开记账')
    .or(page.getByRole('link', { name: '打开记账' }))
    .click()
  const sheet = page.getByRole('dialog', { name: '记一笔' })
  // Books one expense and waits until the sheet is gone. Without a category, it relies on the one
  // that is already selected.
  const book = async (amount: string, category?: string) => {
    await button(page, '记一笔').click()
    if (category) await sheet.getByRole('button', { name: category, exact: true }).click()
    await sheet.getByLabel('金额').fill(amount)
    await sheet.getByRole('button', { name: '确认记支出' }).click()
    await sheet.waitFor({ state: 'hidden' })
  }
  await button(page, '记一笔').click()
  await sheet.getByRole('button', { name: '餐饮', exact: true }).click()
  // A category is selected, so only the amount can be at fault. The sheet has to stay open each
  // time, as the next amount is entered into it.
  for (const invalid of ['-5', '.', '0']) {
    await sheet.getByLabel('金额').fill(invalid)
    await sheet.getByRole('button', { name: '确认记支出' }).click()
    await sheet.locator('[data-faulty="请选择分类并输入金额"]').waitFor()
  }
  await sheet.getByLabel('金额').fill('12.35')
  await sheet.getByRole('button', { name: '确认记支出' }).click()
  await sheet.waitFor({ state: 'hidden' })
  // Daily expenses only need an amount, because the category is selected.
  await book('0.1')
  await book('0.2')
  await page.context().setOffline(true)
  // The sheet closes offline too, and the expense is listed as pending instead.
  await book('30', '交通')
  const pendingEntries = page.getByRole('region', { name: '待上传' })
  await pendingEntries.getByText('-¥30.00元').waitFor()
  await page.context().setOffline(false)
  await book('7.05', '餐饮')
  // The queued expense must have been sent before the sums are read, or 30 yuan would be missing.
  await pendingEntries.waitFor({ state: 'hidden' })

  // 12.35 + 0.1 + 0.2 + 30 + 7.05 = 49.7. Amounts such as 0.1 and 0.2 aren't exact in binary, so
  // the stored sum is compared with a tolerance.
  const sum = yuanText(before + 49.7)
  await page.getByRole('region', { name: '本月收支' }).getByText(sum).waitFor()
  expect(Number(await spent())).toBeCloseTo(before + 49.7, 6)
  await page.goto(`${app.url}/bill`)
  await page.getByRole('region', { name: '本月收支' }).getByText(sum).waitFor()
  await page.goto(`${app.url}/annual-report`)
  await page
    .getByText(yuanText(yearBefore + 49.7))
    .first()
    .waitFor()
})

it('shows an expense once when the response is lost, and a rejected one until it is resolved', async () => {
  const page = await app.open('/bookkeeping?write=1', { as: people.worker })
  const sheet = page.getByRole('dialog', { name: '记一笔' })
  const book = async (amount: string) => {
    await sheet.getByRole('button', { name: '餐饮', exact: true }).first().click()
    await sheet.getByLabel('金额').fill(amount)
    await sheet.getByRole('button', { name: '确认记支出' }).click()
  }
  const pendingEntries = page.getByRole('region', { name: '待上传' })
  await loseResponse(page, '**/api/bookkeeping/expense')
  await book('33.21')
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // Any reload may show the entry long before it is sent again.
  await button(page, '上一月').click()
  // Going to the previous month and back loads the month again, which may already contain the
  // expense.
  await button(page, '下一月').click()
  await page.getByText('-¥33.21元').waitFor()
  await pendingEntries.waitFor({ state: 'detached' })
  // While it is both stored and pending, the expense could appear twice. Once nothing is pending,
  // exactly one must remain.
  await expect.poll(() => page.getByText('-¥33.21元').count()).toBe(1)

  await button(page, '记一笔').click()
  await page.context().setOffline(true)
  // Offline, even this amount is accepted and waits. Its rejection comes only once the connection
  // is back, and the entry then stays in the list with the reason until it is opened and dealt
  // with.
  await book('5000000')
  await pendingEntries.getByText('有网络后自动入账').waitFor()
  await page.context().setOffline(false)
  await pendingEntries.getByText('金额太大').click()
  await page.getByText('支出 ¥5,000,000.00元').waitFor()
})
