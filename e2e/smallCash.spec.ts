/*
 * Follows one meal expense through creation, a correction made offline and deletion, and checks
 * that the month's total, budget, category share and account balance move together. `figures`
 * reads these from the service, and `after` derives the expected values from those read at the
 * start. Comparisons are therefore relative to the existing data, whatever it holds.
 */
import { expect, it } from 'vitest'
import { monthOf } from '../src/core/format/dates'
import { yuanText } from '../src/core/format/money'
import type { BookkeepingCategory } from '../src/core/model/bookkeeping'
import type { BookkeepingAccount, BookkeepingBudget, BookkeepingTotals } from '../src/core/model/books/cash'
import { button, KEPT_OFFLINE_TEXT, people, waitForToast, useApp } from './support'

const app = useApp()
const request = <T>(path: string, body?: object) => app.request<T>(people.boss, `/bookkeeping/${path}`, body)

/** All figures that include the amount spent on meals, and the account that paid it. */
async function figures() {
  const month = monthOf()
  const [totals, budgets, accounts, shares] = await Promise.all([
    request<BookkeepingTotals>(`stats?period=month&date=${month}`),
    request<BookkeepingBudget[]>('budgets'),
    request<BookkeepingAccount[]>('accounts'),
    request<{ name: string; total: number }[]>(`stats/category?period=month&date=${month}`),
  ])
  // A category nobody has spent on may be missing from the shares and counts as 0. The budget for
  // 餐饮 and a first account must exist, or this throws.
  return {
    month: Number(totals.expense),
    budget: Number(budgets.find(({ category_name }) => category_name === '餐饮')!.spent),
    share: shares.find(({ name }) => name === '餐饮')?.total ?? 0,
    purse: Number(accounts[0]!.current_balance),
  }
}
type Figures = Awaited<ReturnType<typeof figures>>
/**
 * Spending 100 raises the first three figures by 100 and lowers the purse by 100.
 */
const after = (before: Figures, spent: number): Figures => ({
  month: before.month + spent,
  budget: before.budget + spent,
  share: before.share + spent,
  purse: before.purse - spent,
})

it('keeps all figures of the month consistent after an expense is corrected offline and deleted', async () => {
  const before = await figures()
  const categories = await request<BookkeepingCategory[]>('categories')
  // The first account pays, since `figures` reads the purse from that one.
  const [account] = await request<BookkeepingAccount[]>('accounts')
  await request('transactions', {
    type: 'expense',
    amount: 100,
    category_id: categories.find(({ name }) => name === '餐饮')!.id,
    account_id: account!.id,
    note: '请客户吃饭',
  })
  expect(await figures()).toEqual(after(before, 100))

  const page = await app.open('/factory/bookkeeping/records', { as: people.boss })
  // Locators are evaluated anew at each use. This one goes by the note, not the amount, so it
  // still finds the row after the correction.
  const row = button(page, '查看餐饮流水详情').filter({ hasText: '请客户吃饭' })
  await row.click()
  await button(page, '编辑').click()
  const form = page.getByRole('dialog', { name: '编辑交易' })
  // A refused amount must leave the dialog open, as the next round and the real correction use the
  // same form.
  for (const invalid of ['', '0', '-3']) {
    await form.getByLabel('金额').fill(invalid)
    await form.getByRole('button', { name: '保存修改' }).click()
    await form.locator('[data-faulty="请输入有效金额"]').waitFor()
  }
  await page.context().setOffline(true)
  await form.getByLabel('金额').fill('120.5')
  await form.getByRole('button', { name: '保存修改' }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The row has to show the new amount while it still waits for its upload.
  await row.filter({ hasText: '待上传' }).filter({ hasText: '-¥120.50元' }).click()
  const details = page.getByRole('dialog', { name: '支出详情' })
  await details.getByText('120.50').waitFor()
  await page.context().setOffline(false)
  await row.filter({ hasText: '待上传' }).waitFor({ state: 'hidden' })
  // `hidden` is also fulfilled when the row is gone altogether, so its presence is checked
  // separately.
  await row.filter({ hasText: '-¥120.50元' }).waitFor()
  await details.getByText('120.50').waitFor()
  await page.goBack()
  // The correction replaces the first amount: the difference to the start is 120.5, not 220.5.
  expect(await figures()).toEqual(after(before, 120.5))
  await page
    .getByRole('region', { name: '合计' })
    .getByText(yuanText(before.month + 120.5))
    .waitFor()

  await page.goto(`${app.url}/factory/bookkeeping/stats`)
  await page
    .getByRole('region', { name: '合计' })
    .getByText(yuanText(before.month + 120.5))
    .waitFor()
  await page
    .getByRole('region', { name: '分类占比' })
    .getByRole('button', { name: `餐饮 ${yuanText(before.share + 120.5)}` })
    .waitFor()
  await page
    .getByRole('region', { name: '预算进度' })
    .getByText(yuanText(before.budget + 120.5))
    .waitFor()

  await page.goBack()
  await row.click()
  await button(page, '删除').click()
  await page.getByRole('dialog', { name: '确认删除' }).getByRole('button', { name: '删除' }).click()
  await waitForToast(page, '已删除')
  await row.waitFor({ state: 'hidden' })
  // Deleting must take back the corrected amount, which brings the figures to their starting
  // values.
  expect(await figures()).toEqual(before)
})
