/*
 * Plays purchases, sales, returns and payments in the browser and checks after each step that
 * stock, debts and accounts in the service agree. The helpers at the top read these figures as the
 * boss, outside the browser, so they work whatever state the page is in. Tests take the figures
 * before the journey and compare differences, with money in whole cents. The journeys with lost
 * responses and offline entries show that nothing is booked twice or left out.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import {
  button,
  waitForClosedOverlay,
  KEPT_OFFLINE_TEXT,
  loseResponse,
  people,
  waitForToast,
  useApp,
} from './support'

const app = useApp()

interface Rows<Row> {
  list: Row[]
  total: number
}
interface Deal {
  id: number
  product_name: string
  quantity: number
  total: number
}
const read = <T>(path: string) => app.request<T>(people.boss, path)
/**
 * Takes the first row, so it relies on the service listing the latest deal first, and on there
 * being one.
 */
const newest = async (path: string) => (await read<Rows<Deal>>(path)).list[0]!
/**
 * Uses the total that the service reports, not the length of the list, which may be only a part.
 */
const count = async (path: string) => (await read<Rows<Deal>>(path)).total

/**
 * Adds up the goods of all warehouses. Without any row the stock is 0, not an error.
 */
async function stockOf(name: string) {
  const { list } = await read<Rows<{ item_name: string; quantity: number }>>('/factory/inventory')
  return list.reduce((sum, row) => (row.item_name === name ? sum + row.quantity : sum), 0)
}
/**
 * What customers still owe, and below it what is still due to suppliers, both in yuan.
 */
const owed = async () =>
  (await read<{ unpaid_amount: number }>('/factory/sales-receivables/statistics')).unpaid_amount
const due = async () =>
  (await read<{ unpaid_amount: number }>('/factory/purchase-payables/statistics')).unpaid_amount
/**
 * Rounding is needed for exact comparisons: 0.29 * 100 gives 28.999999999999996 in floating point,
 * and `fen` makes it 29.
 */
const fen = (yuan: number) => Math.round(yuan * 100)

interface Statement {
  revenueCents: number
  cogsCents: number
  endingCashCents: number
}
/** This month's income and expenses in the accounts, the cash, and the number of vouchers. */
async function accounts() {
  // The Swedish format is year-month-day, so the first seven characters are a period such as
  // 2030-04.
  const period = new Date().toLocaleDateString('sv').slice(0, 7)
  const report = (name: string) => read<Statement>(`/factory/finance/reports/${name}?period=${period}`)
  const { revenueCents, cogsCents } = await report('income-statement')
  const { endingCashCents } = await report('cash-flow')
  const vouchers = await read<object[]>(`/factory/finance/vouchers?period=${period}&status=posted`)
  // The expected arrays below depend on this order: revenue, costs, cash, vouchers.
  return [revenueCents, cogsCents, endingCashCents, vouchers.length]
}

/**
 * `field` is a pattern for the start of the label, because the button's name goes on after it, for
 * example with the current choice. The option itself must match `name` exactly.
 */
async function choose(page: Page, field: RegExp, name: string) {
  await page.getByRole('button', { name: field }).click()
  await button(page, name).click()
}

/**
 * Buys rivets at 0.03 yuan on credit. The caller waits for the outcome.
 */
async function buy(page: Page, quantity: string) {
  await button(page, '录入采购').click()
  await choose(page, /^原材料/, '铆钉')
  await choose(page, /^供货商/, '鑫源钢材')
  await page.getByLabel('数量', { exact: true }).fill(quantity)
  await page.getByLabel('单价').fill('0.03')
  await page.getByRole('tab', { name: '赊账' }).click()
  await button(page, '确认录入').click()
}

it('keeps stock and debts exact after each purchase, sale, return and payment', async () => {
  const rivets = await stockOf('铆钉')
  const dueBefore = fen(await due())
  const booksBefore = await accounts()
  // Returns how far each figure has moved since the start of the test, so the expected values add
  // up from step to step.
  const booked = async () => (await accounts()).map((figure, at) => figure - booksBefore[at]!)
  const purchases = await app.open('/factory/purchases', { as: people.boss })
  await buy(purchases, '1001')
  await waitForToast(purchases, '录入成功')
  expect(await stockOf('铆钉')).toBe(rivets + 1001)
  expect(fen(await due())).toBe(dueBefore + 3003)
  // 1001 × 0.03 is 30.03 yuan. It counts as a cost at once, but no cash has moved because the
  // purchase is on credit.
  expect(await booked()).toEqual([0, 3003, 0, 1])

  const name = '加厚角码 30×30'
  const [goods, owedBefore] = [await stockOf(name), fen(await owed())]
  const page = await app.open('/factory/sales', { as: people.boss })
  await button(page, '录入销售').click()
  await page.getByLabel('品名').fill(name)
  await page.getByLabel('数量', { exact: true }).fill('7')
  await choose(page, /^客户/, '东升家具厂')
  await page.getByLabel('单价').fill('0.335')
  // Nobody clicks this tab: choosing the customer must have selected it.
  await page.getByRole('tab', { name: '赊账', selected: true }).waitFor()
  await button(page, '确认录入').click()
  await waitForToast(page, '录入成功')
  expect(await stockOf(name)).toBe(goods - 7)
  // 7 × 0.335 is 2.345 yuan, which is rounded to 235 cents.
  expect(fen(await owed())).toBe(owedBefore + 235)
  expect(await booked()).toEqual([235, 3003, 0, 2])

  // Two equal returns count twice, but a return sent again after a lost response counts once.
  for (const [remaining, debt] of [
    [5, 168],
    [3, 101],
  ] as const) {
    // The row still shows the quantity before this return: 7 in the first round, 5 in the second.
    const row = page.locator('.row', { hasText: `${remaining + 2}个 ×` }).first()
    await row.click()
    await button(page, '退货').click()
    await page.getByLabel('退货数量').fill('2')
    await page.getByLabel('退货原因').fill('客户拒收')
    if (remaining === 3) {
      await loseResponse(page, '**/api/factory/sales/*/return')
      await button(page, '确认退货').click()
      // A return isn't queued like other entries. The page says that no answer came, and the user
      // has to confirm again; that second request gets its response.
      await page.getByText('没收到回音').waitFor()
    }
    await button(page, '确认退货').click()
    await waitForToast(page, '已退货，¥0.67抵欠款，不用退钱')
    await page.getByText(`${remaining}个 × ¥0.335元`).waitFor()
    expect(await stockOf(name)).toBe(goods - remaining)
    // Each return takes off 2 × 0.335 = 0.67 yuan: 235 - 67 = 168, then 168 - 67 = 101. Revenue
    // falls by the same amount.
    expect(fen(await owed())).toBe(owedBefore + debt)
    // Each return adds one voucher. The repeated request of the second round would otherwise make
    // it 5.
    expect(await booked()).toEqual([debt, 3003, 0, remaining === 5 ? 3 : 4])
  }

  const customers = await app.open('/factory/customers?tab=debts', { as: people.boss })
  await customers.getByRole('button').filter({ hasText: '总额：¥1.01元' }).click()
  await customers.getByLabel('收款金额').fill('0.5')
  await button(customers, '确认收款').click()
  await waitForToast(customers, '收款成功')
  await customers.getByText('¥0.51元').first().waitFor()
  expect(fen(await owed())).toBe(owedBefore + 51)
  // A receipt moves cash and adds a voucher, but leaves revenue alone: it was counted with the
  // sale.
  expect(await booked()).toEqual([101, 3003, 50, 5])

  await loseResponse(customers, '**/api/factory/sales-receivables/*/receive')
  await customers.getByLabel('收款金额').fill('0.51')
  await button(customers, '确认收款').click()
  await waitForToast(customers, KEPT_OFFLINE_TEXT)
  // A queued amount can't be entered a second time.
  await customers.getByLabel('收款金额').waitFor({ state: 'detached' })
  // The service booked the receipt before its response was lost, so the debt is settled while the
  // page still has the entry in its queue.
  expect(fen(await owed())).toBe(owedBefore)
  expect(await booked()).toEqual([101, 3003, 101, 6])
  await customers.reload()
  await customers.getByText('总额：¥1.01元').waitFor()
  const { id } = await newest('/factory/sales')
  // The receipts are the 0.50 and the 0.51. A third would be the queued one, booked again after
  // the reload.
  expect(await count(`/factory/sales-receivables/${id}/receipts`)).toBe(2)
  // The receipt that was sent again has no second voucher.
  expect(await booked()).toEqual([101, 3003, 101, 6])

  // A deletion that is refused at once isn't queued, or it would block the payment of wages.
  const sales = await app.open('/factory/sales', { as: people.boss })
  // The first row is the sale from above, which now has receipts and therefore can't be deleted.
  await sales.locator('.row').first().click()
  await button(sales, '删除').click()
  await sales.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await waitForToast(sales, '单据已有收付款，不能冲销')
  await sales.getByText('查看未入账').waitFor({ state: 'detached' })

  // The boss finds the purchase behind the year's costs, with a link to its page.
  const year = await app.open('/factory/boss-finance', { as: people.boss })
  await button(year, '看来源：年成本费用').click()
  await year
    .getByRole('button', { name: /^查看来源 采购 铆钉/ })
    .filter({ hasText: '30.03' })
    .click()
  await year.getByText('1,001个 ×').waitFor()
})

it('records a usual sale with customer, product and quantity, and prints only its document', async () => {
  const page = await app.open('/factory/sales', { as: people.boss, width: 1280 })
  await button(page, '录入销售').click()
  // Terms agreed with one customer don't apply to others.
  const onCredit = page.getByRole('tab', { name: '赊账', selected: true })
  // The customers alternate between credit and other terms, so each choice has to change the tab.
  // The locator is evaluated anew at each wait.
  await choose(page, /^客户/, '永昌木门')
  await onCredit.waitFor()
  await choose(page, /^客户/, '佳和门业')
  await onCredit.waitFor({ state: 'detached' })
  await choose(page, /^客户/, '东升家具厂')
  await onCredit.waitFor()
  await page.getByLabel('品名').fill('加厚角码 50×50')
  await page.getByLabel('数量', { exact: true }).fill('10')
  // No price was typed. The suggested one, 1.40, makes 14.00 for 10 pieces.
  await page.getByText('¥14.00元').waitFor()
  // The last price of one product isn't suggested for another.
  await page.getByLabel('品名').fill('旧货架')
  await page.getByText('¥14.00元').waitFor({ state: 'detached' })
  await page.getByLabel('品名').fill('加厚角码 50×50')
  await page.getByText('¥14.00元').waitFor()
  await button(page, '确认录入').click()
  await waitForToast(page, '录入成功')

  // Replaces printing by a mark on the page that the test can wait for. It must be in place before
  // the print button is clicked.
  await page.evaluate(() => (window.print = () => document.body.setAttribute('data-printed', 'yes')))
  await page
    .getByRole('row', { name: /加厚角码 50×50 东升家具厂 10个/ })
    .getByRole('button')
    .click()
  await button(page, '打印销售单').click()
  await page.locator('[data-printed]').waitFor()
  await page.emulateMedia({ media: 'print' })
  await page.getByText('合计：¥14.00元').waitFor()
  // `innerText` leaves out what the styles hide. With the print styles active, the text is
  // therefore what would appear on paper, and the page's own buttons must be missing.
  const pageText = await page.evaluate(() => document.body.innerText)
  expect(pageText).toContain('客户：东升家具厂 · 账期30天')
  expect(pageText).not.toContain('录入销售')
})

it('queues purchases and sales entered offline, and books them once', async () => {
  const [bought, sold] = [await count('/factory/purchases'), await count('/factory/sales')]
  const page = await app.open('/factory/purchases', { as: people.boss })
  await page.getByText('千克 ×').first().waitFor()
  // The form's lists are loaded before the connection is lost.
  await button(page, '录入采购').click()
  await choose(page, /^原材料/, '铆钉')
  await choose(page, /^供货商/, '鑫源钢材')
  await page.getByLabel('数量', { exact: true }).fill('40')
  await page.getByRole('tab', { name: '现款' }).click()
  // The connection is cut with the form already filled in, so only the submission happens offline.
  await page.context().setOffline(true)
  await button(page, '确认录入').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.getByRole('region', { name: '待上传' }).getByText('40个 ×').waitFor()
  // This request doesn't use the page's connection, so it shows that the purchase hasn't reached
  // the service.
  expect(await count('/factory/purchases')).toBe(bought)
  await page.context().setOffline(false)
  // The entry must leave the queue and then appear among the booked purchases, or the next line
  // could find the queued one.
  await page.getByRole('region', { name: '待上传' }).waitFor({ state: 'detached' })
  await page.getByText('40个 ×').waitFor()
  expect(await count('/factory/purchases')).toBe(bought + 1)

  await page.goto(`${app.url}/factory/sales`)
  await page.getByText('个 ×').first().waitFor()
  await button(page, '录入销售').click()
  await page.getByLabel('品名').fill('旧货架')
  await page.getByLabel('数量', { exact: true }).fill('1')
  await page.getByLabel('单价').fill('80')
  await page.getByRole('tab', { name: '现款' }).click()
  await loseResponse(page, '**/api/factory/sales')
  await button(page, '确认录入').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // Reloading has to wait until the form has left the history.
  await waitForClosedOverlay(page)
  // The queue must survive the reload. The sale, which the service already has, is then recognised
  // and not counted again.
  await page.reload()
  await page.getByText('旧货架').waitFor()
  await page.getByRole('region', { name: '待上传' }).waitFor({ state: 'detached' })
  expect(await count('/factory/sales')).toBe(sold + 1)
})

it('cancels a wrong receipt on its page, and reopens the amount', async () => {
  const sale = {
    product_name: '旧货架',
    quantity: 1,
    unit_price: 888,
    payment_mode: 'credit',
    payment_days: 30,
  }
  const { id } = await app.request<{ id: number }>(people.boss, '/factory/sales', sale)
  // Of 888, 800 are received, so 88 remain open until the receipt is cancelled.
  await app.request(people.boss, `/factory/sales-receivables/${id}/receive`, { amount: 800 })
  const page = await app.open('/factory/customers?tab=debts', { as: people.boss })
  await page.getByRole('button').filter({ hasText: '总额：¥888.00元' }).click()
  const sheet = page.getByRole('dialog', { name: /^收款记录/ })
  await sheet.getByText('¥88.00元').waitFor()
  await button(page, '撤回').click()
  // The button in the dialog has the same name as the one that opened it, so it is looked up
  // inside the dialog.
  await page.getByRole('dialog', { name: '撤回这笔收款' }).getByRole('button', { name: '撤回' }).click()
  await sheet.getByText('暂无收款记录').waitFor()
  // Asks for a second occurrence, because the sheet may show 888.00 as the total of the sale
  // anyway. The other one is the open amount.
  await sheet.getByText('¥888.00元').nth(1).waitFor()
})

it('warns about an unknown product name before a sale, and reduces the stock of the intended product', async () => {
  const name = '加厚角码 30×30'
  const before = await stockOf(name)
  const page = await app.open('/factory/sales', { as: people.boss })
  await button(page, '录入销售').click()
  await page.getByLabel('数量', { exact: true }).fill('3')
  await page.getByLabel('单价').fill('2')
  await page.getByRole('tab', { name: '现款' }).click()
  // This is only a part of the product's name, so it matches no product exactly.
  await page.getByLabel('品名').fill('厚角码')
  await page.getByText('没有叫「厚角码」的产品，只记账，不减库存。').waitFor()
  // The first confirmation doesn't book the sale yet but offers to correct the name. Only the one
  // after the correction does.
  await button(page, '确认录入').click()
  await button(page, '改品名').click()
  await page.getByRole('group', { name: '相近的产品' }).getByRole('button', { name }).click()
  await button(page, '确认录入').click()
  await waitForToast(page, '录入成功')
  // The sale counts for the product that was picked, not for the name typed first.
  expect(await stockOf(name)).toBe(before - 3)
})

it('suggests buying a material in short supply once, whichever page is reloaded', async () => {
  // The address carries the material and the quantity, from which the page opens its form already
  // filled in.
  const page = await app.open('/factory/purchases?material=铆钉&qty=7400', { as: people.boss })
  const form = page.getByRole('dialog', { name: '录入采购' })
  // The quantity is filled in after the page has loaded, and a locator can't wait for a value, so
  // it is polled.
  await expect.poll(() => form.getByLabel('数量', { exact: true }).inputValue()).toBe('7400')
  await choose(page, /^供货商/, '鑫源钢材')
  await form.getByLabel('单价').fill('0.03')
  await page.getByRole('tab', { name: '赊账' }).click()
  await button(page, '确认录入').click()
  await waitForToast(page, '录入成功')
  await waitForClosedOverlay(page)
  await page.goto(`${app.url}/factory/sales`)
  // Returns to the purchases through the history. If the old parameters were still in the address,
  // the form would open again and invite a second purchase.
  await page.goBack()
  const bought = page.getByText('7,400个 ×')
  // Waiting fails if two elements match, so this also shows that the purchase is listed only once.
  await bought.waitFor()
  await page.reload()
  await bought.waitFor()
  // The list is loaded by now, so a form that opened by itself would have had its chance to
  // appear.
  expect([new URL(page.url()).search, await form.count()]).toEqual(['', 0])
})
