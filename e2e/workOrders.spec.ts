/*
 * Follows work orders between a boss and workers: issuing, accepting, reporting and writing off,
 * also while requests fail. The pages do what is being tested, while the API prepares data and
 * reads orders, wages and stock for comparison. Tests share one app, so they compare with values
 * read beforehand or look for the orders they made. Each test has to turn on work orders before it
 * opens a page.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { currentSalaryMonth } from '../src/core/format/salaryMonth'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()
const PRODUCT = '加厚角码 30×30'
const PRICE = 0.5

interface Order {
  id: number
  status: string
  shortfall_quantity: number
  close_reason?: string
}
/**
 * Accepts several statuses separated by commas, and no status for all orders. It reads a single
 * page of up to 100, so comparing lengths works only below that number.
 */
const orders = async (status = '') =>
  (
    await app.request<{ list: Order[] }>(
      people.boss,
      `/factory/dispatch-orders?pageSize=100&status=${status}`,
    )
  ).list

async function enableOrders() {
  const updates = { production_mode: 'dispatch', dispatch_enabled: '1' }
  await app.request(people.boss, '/factory/config', { updates }, 'PUT')
}
/** A second worker who makes the same product. */
async function colleague() {
  const { list } = await app.request<{ list: { phone: string; factory_role: string; nickname: string }[] }>(
    people.boss,
    '/factory/staff?pageSize=100',
  )
  // Takes the first worker other than the one used by default, so that the two have separate
  // sessions and wages.
  return list.find(({ phone, factory_role }) => factory_role === 'worker' && phone !== people.factoryWorker)!
}
/**
 * Signs in with the worker's own phone, because this endpoint reports the wage of whoever asks.
 */
const wageOf = async (phone: string) =>
  (await app.request<{ actual: number }>(phone, `/salary/my-salary?month=${currentSalaryMonth()}`)).actual
/**
 * Adds up all entries with the product's name, and gives 0 if there are none.
 */
async function stock() {
  const { list } = await app.request<{ list: { item_name: string; quantity: number }[] }>(
    people.boss,
    '/factory/inventory',
  )
  return list
    .filter(({ item_name }) => item_name === PRODUCT)
    .reduce((sum, { quantity }) => sum + quantity, 0)
}

/**
 * Issues an order through the dialog. Without a worker, the assignee is left unset, and both
 * workers in the first test see the order. Tests that expect no answer from the server pass the
 * message shown instead. Waiting for the dialog to go keeps it from covering the next click.
 */
async function issue(page: Page, quantity: string, worker?: string, message = '工单创建成功') {
  await button(page, '新建工单').click()
  await button(page, /^产品/).click()
  await button(page, new RegExp(`^${PRODUCT}`)).click()
  await page.getByLabel('数量').fill(quantity)
  await page.getByLabel('工价').fill(String(PRICE))
  if (worker) {
    await button(page, /^指派人/).click()
    await button(page, new RegExp(`^${worker}`)).click()
  }
  await button(page, '创建工单').click()
  await page.getByText(message).last().waitFor()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}
/**
 * Relies on the list showing the latest order first. The locator is evaluated again at each use,
 * so it moves on to a newer card when one appears.
 */
const newest = (page: Page) => page.getByRole('article', { name: PRODUCT }).first()
/**
 * An accepted order is under the tab for work in progress, so this switches there first. The order
 * must have been accepted before.
 */
const reportOutput = async (page: Page, quantity: string) => {
  await page.getByRole('tab', { name: '进行中' }).click()
  await newest(page).getByRole('textbox').fill(quantity)
  await newest(page).getByRole('button', { name: '报工' }).click()
  await page.getByRole('dialog', { name: '确认报工' }).getByRole('button', { name: '确定' }).click()
  await waitForToast(page, '报工成功')
}

it('updates wages and stock when two workers report on an order that is closed early', async () => {
  await enableOrders()
  const other = await colleague()
  // At night, the day's first report also earns an allowance.
  const [product] = (
    await app.request<{ list: { id: number; name: string }[] }>(people.boss, '/worker/products')
  ).list.filter(({ name }) => name === PRODUCT)
  const workers = [people.factoryWorker, other.phone]
  for (const phone of workers)
    await app.request(phone, '/factory/records', { product_id: product!.id, quantity: 1 })
  // Read after both workers' first reports, so that the allowance and the single pieces are
  // already included and only the reports on orders make a difference.
  const [wages, stockBefore] = [await Promise.all(workers.map(wageOf)), await stock()]

  const boss = await app.open('/factory/dispatch', { as: people.boss, width: 1280 })
  await issue(boss, '100')
  const first = await app.open('/factory/worker-dispatch', { as: people.factoryWorker })
  const second = await app.open('/factory/worker-dispatch', { as: other.phone })
  // The second page has to show the order while it is still free. Otherwise there would be no
  // outdated card to click.
  await newest(second).waitFor()
  await newest(first).getByRole('button', { name: '接单' }).click()
  await waitForToast(first, '接单成功')
  // The second worker is told that the order is taken, and gets one of his own.
  await newest(second).getByRole('button', { name: '接单' }).click()
  await second.getByText('工单已由其他人接单').first().waitFor()
  await second.getByText('已拒绝').waitFor({ state: 'detached' })
  const [acceptedOrder] = await orders('accepted')
  // Opens a link to the first worker's order as the second worker, who must get an explanation
  // instead of the order.
  await second.goto(`${app.url}/factory/worker-dispatch?order_id=${acceptedOrder!.id}&status=accepted`)
  await waitForToast(second, '这张工单不在你的工单里，请核对')
  await issue(boss, '50', other.nickname)
  await second.goto(`${app.url}/factory/worker-dispatch`)
  await newest(second).getByRole('button', { name: '接单' }).click()
  await waitForToast(second, '接单成功')
  await reportOutput(first, '60')
  await reportOutput(second, '20')

  await boss.reload()
  // Finds the first order by its quantity, because the order for 50 issued later has the same
  // product name.
  const card = boss.getByRole('article', { name: PRODUCT }).filter({ hasText: '100' }).first()
  await card.getByRole('button', { name: '平账' }).click()
  // 100 ordered less 60 reported leaves 40. The 20 pieces belong to the other order.
  await boss.getByText('欠产 40 件将一笔勾销').waitFor()
  // Confirming without a reason must be refused, and the dialog stays open for the reason.
  await button(boss, '确定').click()
  await boss.getByText('请填写平账原因').first().waitFor()
  await boss.getByLabel('平账原因').fill('客户取消剩余订单')
  await loseResponse(boss, '**/short-close')
  await button(boss, '确定').click()
  await boss.getByText('没收到回音').waitFor()
  // The same dialog is confirmed again after the lost response, and this has to end in success
  // although the server may already have closed the order.
  await button(boss, '确定').click()
  await waitForToast(boss, '平账完成')
  await card.getByText('已平账欠产').waitFor()

  // With a price of 0.5, the 60 pieces add 30 and the 20 pieces add 10. The 40 pieces written off
  // are paid to nobody. closeTo allows for rounding in sums of decimal fractions.
  expect(await Promise.all(workers.map(wageOf))).toEqual([
    expect.closeTo(wages[0]! + 60 * PRICE, 2),
    expect.closeTo(wages[1]! + 20 * PRICE, 2),
  ])
  // 60 and 20 pieces arrived in stock. Writing off the shortfall adds nothing.
  expect(await stock()).toBe(stockBefore + 80)
})

it('closes the month for all open orders after showing the boss their number', async () => {
  await enableOrders()
  const [product] = (await app.request<{ list: { id: number }[] }>(people.boss, '/worker/products')).list
  for (let count = 0; count < 21; count++)
    await app.request(people.boss, '/factory/dispatch-orders', {
      product_id: product!.id,
      target_quantity: 10,
    })
  // Counted from the server, not taken as 21, because orders from other tests may be open too.
  const open = await orders('pending,accepted,in_progress')
  const boss = await app.open('/factory/dispatch', { as: people.boss })
  await boss.getByRole('article').first().waitFor()
  await button(boss, '月结平账').click()
  await boss.getByText(`将把本工厂 ${open.length} 个未完成工单全部平账`).waitFor()
  await boss.getByLabel('平账原因').fill('月底月结')
  await button(boss, '确定').click()
  await waitForToast(boss, `已结清 ${open.length} 张工单`)
  expect(await orders('pending,accepted,in_progress')).toEqual([])
  // Expects the first open order to be one of those created above: nothing was reported on them,
  // so the shortfall is the full target of 10.
  const closed = (await orders('completed')).find(({ id }) => id === open[0]!.id)
  expect(closed).toMatchObject({ shortfall_quantity: 10, close_reason: '月底月结' })
})

it('shows an order issued offline as waiting, and issues it once', async () => {
  await enableOrders()
  const before = (await orders()).length
  const boss = await app.open('/factory/dispatch', { as: people.boss })
  await boss.getByRole('article').first().waitFor()
  // Compares the path without the query, so it also matches the list. That is why the handler lets
  // everything but POST through.
  const isBlocked = (url: URL) => url.pathname.endsWith('/factory/dispatch-orders')
  await boss.route(isBlocked, (route) =>
    route.request().method() === 'POST' ? route.abort() : route.continue(),
  )
  await issue(boss, '70', undefined, KEPT_OFFLINE_TEXT)
  await boss.getByRole('region', { name: '待上传' }).getByText('计划 70').waitFor()
  // Unrouting needs the same function that was given to route. It comes before the upload is
  // triggered, or that would be aborted as well.
  await boss.unroute(isBlocked)
  await backOnline(boss)
  await boss.getByRole('region', { name: '待上传' }).waitFor({ state: 'detached' })
  await newest(boss).getByText('70', { exact: true }).first().waitFor()
  // More than one additional order would mean that the waiting one was uploaded repeatedly.
  expect((await orders()).length).toBe(before + 1)
})

it('lists an order accepted and finished offline as finished and waiting', async () => {
  await enableOrders()
  const [product] = (
    await app.request<{ list: { id: number; name: string }[] }>(people.boss, '/worker/products')
  ).list.filter(({ name }) => name === PRODUCT)
  const newOrder = { product_id: product!.id, target_quantity: 30, unit_price: PRICE }
  const { id } = await app.request<Order>(people.boss, '/factory/dispatch-orders', newOrder)
  const page = await app.open('/factory/worker-dispatch', { as: people.factoryWorker })
  await newest(page).waitFor()
  // The lists of the other tabs can't be loaded either.
  const isBlocked = (url: URL) => url.pathname.includes('/factory/dispatch-orders/')
  await page.route(isBlocked, (route) => route.abort())
  await newest(page).getByRole('button', { name: '接单' }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.getByRole('tab', { name: '进行中' }).click()
  await newest(page).getByText('待上传').waitFor()
  // Reporting the full target of 30 finishes the order, so the page has to move it to the finished
  // tab without an answer from the server.
  await newest(page).getByRole('textbox').fill('30')
  await newest(page).getByRole('button', { name: '报工' }).click()
  await page.getByRole('dialog', { name: '确认报工' }).getByRole('button', { name: '确定' }).click()
  await page.getByRole('tab', { name: '已完成' }).click()
  await newest(page).getByText('待上传').waitFor()
  await newest(page).getByText('已完成', { exact: true }).first().waitFor()
  await page.unroute(isBlocked)
  await backOnline(page)
  await newest(page).getByText('待上传').waitFor({ state: 'detached' })
  // The acceptance and the report were both waiting. The order is completed on the server only if
  // both have arrived.
  expect((await orders('completed')).some((order) => order.id === id)).toBe(true)
})
