/*
 * Checks what workers see of their pay, and that work is booked once even if the response gets
 * lost. The tests act in the page as a worker, and send requests of their own to set up data or to
 * read what the service has booked. Amounts are compared with figures read before the action, so
 * the tests don't depend on what was earned earlier. Failures are simulated by routes on the page,
 * which have to be in place before the step that sends the request.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { monthAfter, monthOf, yearAndMonth } from '../src/core/format/dates'
import { yuanText } from '../src/core/format/money'
import { currentSalaryMonth } from '../src/core/format/salaryMonth'
import { backOnline, button, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()
const PRICE = 1.5

const firstProduct = async () =>
  (await app.request<{ list: { id: number; name: string }[] }>(people.boss, '/worker/products')).list[0]!

/** Enables work orders in the factory, and creates one that any worker can accept. */
async function giveOrder(target_quantity: number) {
  const updates = { production_mode: 'dispatch', dispatch_enabled: '1' }
  await app.request(people.boss, '/factory/config', { updates }, 'PUT')
  const product = await firstProduct()
  const order = { product_id: product.id, target_quantity, unit_price: PRICE }
  const { id } = await app.request<{ id: number }>(people.boss, '/factory/dispatch-orders', order)
  return { id, name: product.name }
}

interface Figures {
  today: number
  month: number
  boss: number
}
/**
 * Reads the same earnings from three places: the worker's day, the worker's salary month and the
 * boss's dashboard. A report that reaches only some of them shows up as a difference.
 */
async function figures(): Promise<Figures> {
  const [today, month, boss] = await Promise.all([
    app.request<{ total_amount: number }>(people.factoryWorker, '/factory/records/today'),
    app.request<{ actual: number }>(people.factoryWorker, `/salary/my-salary?month=${currentSalaryMonth()}`),
    app.request<{ today_value: number }>(people.boss, '/factory/dashboard'),
  ])
  return { today: today.total_amount, month: month.actual, boss: boss.today_value }
}
/**
 * Expects all three figures to have risen by the same amount. `closeTo` with 2 digits tolerates
 * less than half a cent, since sums of decimal fractions are rarely exact. The casts only let the
 * matchers stand where numbers are declared.
 */
const plus = (before: Figures, yuan: number) => ({
  today: expect.closeTo(before.today + yuan, 2) as number,
  month: expect.closeTo(before.month + yuan, 2) as number,
  boss: expect.closeTo(before.boss + yuan, 2) as number,
})

/**
 * The locator is looked up anew at each use, so it follows the list as it changes. Actions on it
 * fail if more than one element is marked as current.
 */
const card = (page: Page) => page.locator('[aria-current="true"]')
/**
 * Returns once the dialog is confirmed, not when the report is booked, so callers have to wait for
 * a visible result themselves.
 */
async function report(page: Page, quantity: string) {
  await card(page).getByRole('textbox').fill(quantity)
  await card(page).getByRole('button', { name: '报工' }).click()
  await page.getByRole('dialog', { name: '确认报工' }).getByRole('button', { name: '确定' }).click()
}

it('pays an order once that was done in two parts with a lost response', async () => {
  // At night, the first report also earns an allowance.
  const { id: product_id } = await firstProduct()
  await app.request(people.factoryWorker, '/factory/records', { product_id, quantity: 1 })
  // Read after the extra report, so that its wage is part of the starting point and only the
  // order's pieces count from here on.
  const before = await figures()
  const { id } = await giveOrder(50)
  const page = await app.open(`/factory/worker-dispatch?order_id=${id}&status=pending`, {
    as: people.factoryWorker,
  })
  await waitForToast(page, '已帮你找到这张工单')
  await card(page).getByRole('button', { name: '接单' }).click()
  await card(page).waitFor({ state: 'detached' })

  await page.getByRole('tab', { name: '进行中' }).click()
  // Only the response goes missing: the page takes the report for unsent, while the figures below
  // already include its 20 × 1.50 = 30.00 yuan.
  await loseResponse(page, `**/dispatch-orders/${id}/complete`)
  await report(page, '20')
  await waitForToast(page, '已离线保存，网络恢复后自动上传')
  await card(page).getByText('20个').waitFor()
  expect(await figures()).toEqual(plus(before, 20 * PRICE))
  // After a reload of the tab, the reported pieces must not be offered again.
  await page.getByRole('tab', { name: '已完成' }).click()
  await page.getByRole('tab', { name: '进行中' }).click()
  await card(page).getByText('20个').waitFor()

  // One piece more than the 50 − 20 = 30 that are left. `report` can't be used here, because it
  // would wait for a confirmation dialog, and this entry is refused with a message instead.
  await card(page).getByRole('textbox').fill('31')
  await card(page).getByRole('button', { name: '报工' }).click()
  await waitForToast(page, '完成数量超过未完成的 30个')
  await report(page, '30')
  await card(page).waitFor({ state: 'detached' })
  await page.getByRole('tab', { name: '已完成' }).click()
  await card(page).getByText('已完成', { exact: true }).first().waitFor()
  // The whole order is worth 50 × 1.50 = 75.00 yuan. If the first 20 pieces were booked a second
  // time on resending, the rise would be 105.00. Polling allows for an upload that is still under
  // way.
  await expect.poll(figures).toEqual(plus(before, 50 * PRICE))

  const { today, month } = await figures()
  await page.goto(`${app.url}/factory/worker-home`)
  const wages = page.getByRole('region', { name: '我的工资' })
  await wages.getByText(today.toFixed(2)).waitFor()
  await wages.getByText(yuanText(month)).first().waitFor()
  await button(page, '本月工资和出勤，查看工资明细').click()
  await page.getByRole('region', { name: '本月扣款与实发' }).getByText(yuanText(month)).first().waitFor()
})

it.each([390, 1280])("saves a month's payslip as a file, at %i px", async (width) => {
  const page = await app.open('/factory/worker-salary', {
    as: people.factoryWorker,
    width,
    // Phones of 2020 lack these functions.
    before: (page) => page.addInitScript('delete Blob.prototype.text; delete Blob.prototype.arrayBuffer'),
  })
  await button(page, '工资条').click()
  // Starts listening before the click and is awaited only after it: awaiting it here would block
  // the click that causes the download.
  const saved = page.waitForEvent('download')
  await button(page, /^下载2\d+年\d+月工资条$/)
    .first()
    .click()
  // Reading as latin1 turns each byte into one character, so the binary file can be searched as
  // text for its signature and its font's name.
  const file = await saved
  expect(file.suggestedFilename()).toMatch(/^工资条-\d{4}-\d{2}-\d+\.pdf$/)
  const content = await readFile(await file.path(), 'latin1')
  expect(content.startsWith('%PDF-')).toBe(true)
  expect(content).toContain('NotoSansSC')
  await waitForToast(page, '工资条已保存，可在「下载」')
})

it('shows a former worker the unpaid wages and payslips', async () => {
  const { user } = await app.signIn(people.factoryWorker)
  // The boss ends the employment first; the worker then reads the past wages with the same
  // account.
  await app.request(people.boss, '/exits', { user_id: user.id })
  const { list } = await app.request<{ list: { actual: number; deduction: number; paid: boolean }[] }>(
    people.factoryWorker,
    '/salary/past',
  )
  // Adds up what remains after deductions, for unpaid months only: 100 less 10 unpaid, next to a
  // paid 200, gives 90.
  const owed = list.filter(({ paid }) => !paid).reduce((sum, row) => sum + row.actual - row.deduction, 0)
  // Without an amount owed, the text expected below would prove nothing.
  expect(owed).toBeGreaterThan(0)

  const page = await app.open('/profile', { as: people.factoryWorker })
  await page.getByRole('link', { name: '离职工厂的工资和工资条' }).click()
  await page.getByText(`还没发 ${yuanText(owed).replace('元', '')}`).waitFor()
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    button(page, /^下载.*工资条$/)
      .first()
      .click(),
  ])
  expect((await readFile(await file.path(), 'latin1')).startsWith('%PDF-')).toBe(true)
})

it.each([390, 1280])('shows the pay of an earlier month, at %i px', async (width) => {
  // Exactly twelve months back is the same month of the year before, such as March 2025 in March
  // 2026. So only the year has to be picked in the dialog.
  const before = monthAfter(monthOf(), -12)
  const { year, month } = yearAndMonth(before)
  const page = await app.open('/factory/worker-salary', { as: people.factoryWorker, width })
  await button(page, /选择月份$/).click()
  const picker = page.getByRole('dialog', { name: '选择月份' })
  await picker.getByText(`${year}年`, { exact: true }).click()
  // Set up before the confirmation, as a request sent earlier than the wait would be missed.
  const monthRequested = page.waitForRequest((request) => request.url().includes(`month=${before}`))
  await picker.getByText('确认', { exact: true }).click()
  await monthRequested
  await button(page, `${year}年${month}月，选择月份`).waitFor()
})

it("hides no other figures when one can't be loaded", async () => {
  const page = await app.open('/home', { as: people.factoryWorker })
  await page.route('**/api/factory/salaries?*', (route) =>
    route.fulfill({ status: 500, json: { code: 500 } }),
  )
  await page.goto(`${app.url}/factory/worker-salary`)
  const statements = page.getByRole('region', { name: '月度工资报表' })
  await statements.getByRole('alert').waitFor()
  // These figures have to appear although the statements' request was answered with an error.
  for (const figure of ['报工天数', '档位名称', '实发'])
    await page.getByText(figure, { exact: true }).waitFor()
  // Lifted before the retry, which would otherwise run into the same error.
  await page.unroute('**/api/factory/salaries?*')
  await button(page, '重试').click()
  await statements.getByText('暂无工资记录').waitFor()
})

it('shows one message instead of the wages offline, and the wages once the connection is back', async () => {
  // The page is opened as the worker while the service can still be reached; the next line cuts
  // off all its requests.
  const page = await app.open('/home', { as: people.factoryWorker })
  await page.route('**/api/**', (route) => route.abort())
  await page.goto(`${app.url}/factory/worker-salary`)
  await page.getByText('没有网络，暂时看不到工资').waitFor()
  // A single retry button for the whole page, not one for each section that failed to load.
  expect(await button(page, /重试|重新加载/).count()).toBe(1)
  await page.unroute('**/api/**')
  const paid = { paid: true, paid_at: '2026-01-05 10:00:00', net_amount: 4321 }
  const before = monthAfter(currentSalaryMonth(), -1)
  // Replaces only the statement of the previous salary month; other requests reach the service
  // again. It must be set before the connection returns, when the page loads its wages.
  await page.route(
    ({ href }) => href.endsWith(`/my-salary?month=${before}`),
    (route) => route.fulfill({ json: { code: 0, data: paid } }),
  )
  await backOnline(page)
  // Either form of the estimate will do. `first` is needed because waiting fails if several
  // elements match.
  await page
    .getByText('预估合计')
    .or(page.getByRole('region', { name: '本月预估工资' }))
    .first()
    .waitFor()
  // On pay day, users look for the previous month.
  await page.getByRole('region', { name: '已发工资' }).getByText('4,321.00').waitFor()
})

it("shows a former factory's unpaid wages next to the current ones, also after a failed start", async () => {
  const page = await app.open('/home', { as: people.factoryWorker })
  await page.route('**/api/**', (route) => route.abort())
  await page.goto(`${app.url}/my-salary`)
  await page.getByText('没有网络，暂时看不到工资').waitFor()
  await page.unroute('**/api/**')
  // An amount from a factory other than the current one. It is set up before the connection
  // returns, so that the page's recovery after the failed start has to fetch it.
  const owed = { month: '2026-01', factory_id: 99, factory_name: '老厂', actual: 100, net_amount: 100 }
  await page.route('**/salary/past', (route) => route.fulfill({ json: { code: 0, data: { list: [owed] } } }))
  await backOnline(page)
  await page.getByText('还没发 ¥100.00').waitFor()
})

it('books a shift handover once when the response is lost', async () => {
  const count = async () =>
    (await app.request<{ totalCount: number }>(people.boss, '/factory/shift-handovers/today')).totalCount
  const before = await count()
  const page = await app.open('/factory/shift-handover', { as: people.factoryWorker })
  // Submitted without a shift at first, which must be refused. The count at the end would also
  // reveal an entry booked by this attempt.
  await button(page, '提交交接').click()
  await waitForToast(page, '请选择班次')
  await page.getByRole('tab', { name: '夜班' }).click()
  await page.getByLabel('本轮产量').fill('5760')
  await page.getByLabel('备注').fill('3 号冲床有异响')
  await loseResponse(page, '**/api/factory/shift-handovers')
  await button(page, '提交交接').click()
  await waitForToast(page, '已离线保存，网络恢复后自动上传')
  // The form is emptied although no response came, so that the worker isn't led to submit the same
  // handover again.
  expect(await page.getByLabel('本轮产量').inputValue()).toBe('')
  await backOnline(page)
  await page.getByText('3 号冲床有异响').first().waitFor()
  // One more than before: a resent handover that was booked again would make it two.
  await expect.poll(count).toBe(before + 1)
})
