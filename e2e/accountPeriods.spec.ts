/*
 * Tests payments on receivables and payables, the reminders, and the check of the accounts, in the
 * browser and at the service. Amounts are entered on the page, then read back through `items`,
 * which asks the service directly, so a figure shown too early can't pass for a booked one. The
 * focus is on lost responses: a payment sent again must count once, while a new one of the same
 * amount must count as well. The expected sums rely on each test starting from the same demo data,
 * as two of them pay the same customer.
 */
import { expect, it } from 'vitest'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

/**
 * The ledger fields used by these tests. `paid_amount` is in yuan with decimals, not in cents.
 */
interface Item {
  id: string | number
  origin: string
  counterparty: string
  description: string
  paid_amount: number
  status: string
}
const items = async (type: string) =>
  (await app.request<{ list: Item[] }>(people.finance, `/account-periods/ledger?type=${type}`)).list

it('books a payment for an overdue item once when the response is lost', async () => {
  const page = await app.open('/factory/account-period?tab=receivable&overdue=1', { as: people.finance })
  await button(page, /隔壁汽修厂/).click()
  await button(page, '收款').click()
  // Pressed with no amount entered, which must be refused before the real payment is tried.
  await button(page, '确认收款').click()
  await waitForToast(page, '请输入有效金额')
  await page.getByLabel('本次金额').fill('300.5')
  // The single `*` stands for the item's id. The service books the payment, but the page doesn't
  // learn of it and keeps it for sending again.
  await loseResponse(page, '**/api/account-periods/*/mark-paid')
  await button(page, '确认收款').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await backOnline(page)
  // The item is 1,800.00 yuan with nothing paid before, so 300.50 leaves 1,499.50. Booking the
  // repeated request as well would leave 1,199.00.
  await page.getByText('1,499.50元').first().waitFor()
  const receivable = (await items('receivable')).find(({ counterparty }) => counterparty === '隔壁汽修厂')!
  expect(receivable.paid_amount).toBe(300.5)
})

it('also books an equal payment that follows one with a lost response', async () => {
  const page = await app.open('/factory/account-period?tab=receivable&overdue=1', { as: people.finance })
  const paidAmount = async () =>
    (await items('receivable')).find(({ counterparty }) => counterparty === '隔壁汽修厂')!.paid_amount
  await button(page, /隔壁汽修厂/).click()
  const collect = async () => {
    await button(page, '收款').click()
    await page.getByLabel('本次金额').fill('100')
    await button(page, '确认收款').click()
  }
  await loseResponse(page, '**/api/account-periods/*/mark-paid')
  await collect()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The first payment is already booked, although the page treats it as waiting to be sent.
  expect(await paidAmount()).toBe(100)
  // The kept payment and this one have the same amount. Together they must give 200: matching them
  // by amount would leave 100, and booking the kept one again would give 300.
  await collect()
  await waitForToast(page, '操作成功')
  expect(await paidAmount()).toBe(200)
  // The next toast has the same text. This one has to disappear first, or it could be taken for
  // the answer to the third payment.
  await page.getByText('操作成功').waitFor({ state: 'detached' })
  await collect()
  await waitForToast(page, '操作成功')
  expect(await paidAmount()).toBe(300)
})

it('pays a purchase on its due date, cancels a wrong payment, and reminds of overdue amounts', async () => {
  // Serves as the starting point too: `paidMore` subtracts the amount paid before the test, so the
  // item may already be partly paid.
  const overdueItem = (await items('payable')).find(
    ({ origin, status }) => origin === 'trade' && status === 'overdue',
  )!
  const page = await app.open('/factory/account-period?type=payable', { as: people.finance })
  // Finds the entry by counterparty followed by description. Both become part of a pattern, so
  // special characters in them would act as such.
  await button(page, new RegExp(`${overdueItem.counterparty}.*${overdueItem.description}`))
    .first()
    .click()
  await button(page, '付款').click()
  await page.getByLabel('本次金额').fill('12.34')
  await button(page, '确认付款').click()
  await waitForToast(page, '操作成功')
  const paidMore = async () =>
    (await items('payable')).find(({ id }) => id === overdueItem.id)!.paid_amount - overdueItem.paid_amount
  // Subtracting decimal amounts can leave a tiny rounding error, which an exact comparison would
  // reject.
  expect(await paidMore()).toBeCloseTo(12.34)
  // A wrong payment can be cancelled on the same page.
  await page.locator('.row', { hasText: '¥12.34元' }).getByRole('button', { name: '撤回' }).click()
  // The button in the row and the one that confirms have the same name, so each is looked up
  // within its own container.
  await page.getByRole('dialog', { name: '撤回这笔付款' }).getByRole('button', { name: '撤回' }).click()
  await waitForToast(page, '已撤回')
  expect(await paidMore()).toBeCloseTo(0)

  const reminders = await app.open('/factory/settlement-reminders', { as: people.finance })
  await reminders.getByRole('tab', { name: '已逾期' }).click()
  await reminders.locator('.row', { hasText: overdueItem.counterparty }).first().waitFor()
  // Counting doesn't wait, so it comes after an overdue row has appeared. On a list still loading,
  // 0 would prove nothing.
  expect(await reminders.locator('.row', { hasText: '即将到期' }).count()).toBe(0)
})

it('shows the boss whether the accounts agree, or that nothing was checked without the service', async () => {
  const page = await app.open('/factory/reconcile', { as: people.boss })
  await page.getByText('未发现异常').waitFor()
  expect(await page.getByText('通过', { exact: true }).count()).toBe(5)
  // Matches the request for data but not the page's own address, so the page still loads and has
  // to deal with the failed check.
  await page.route('**/api/factory/reconcile', (route) => route.abort())
  await page.reload()
  await page.getByText('核验服务暂时不可用，请稍后重试').waitFor()
  // Not one of the five passes may remain from the earlier result, as nothing was checked this
  // time.
  expect(await page.getByText('通过', { exact: true }).count()).toBe(0)
})

it('reads null instead of a list as empty, on every page', async () => {
  const open = (path: string, address: string, data: object) =>
    app.open(path, {
      as: people.boss,
      // The route is set in `before`, ahead of the page's first request. Code 0 marks the response
      // as successful, so the null has to be handled as data, not as an error.
      before: (page) => page.route(address, (route) => route.fulfill({ json: { code: 0, data } })),
    })
  const nothingDue = { overdue: null, upcoming: null }
  const reminders = await open('/factory/settlement-reminders', '**/settlement-reminders?*', nothingDue)
  await reminders.getByText('暂无账款提醒').waitFor()
  const quality = await open('/factory/quality-dashboard', '**/quality/stats?*', { top_defects: null })
  await quality.getByText('暂无缺陷记录').waitFor()
})
