/*
 * End-to-end tests of the factory dashboard: pending tasks, and output that the boss enters for a
 * worker. A shared helper fills in the form and leaves the submission to the test, which then
 * counts the matching records over the API. Quantities such as 137 or 246 are unusual on purpose,
 * since they are what identifies a test's record. Several tests make requests fail, to check that
 * an entry isn't lost or doubled and that a failure isn't shown as an empty day. The last one
 * visits the pages offered to a user without access to the dashboard.
 */
import { expect, it } from 'vitest'
import type { Page } from 'playwright-core'
import {
  SERVICE_BUSY_TEXT,
  button,
  waitForClosedOverlay,
  people,
  waitForToast,
  useApp,
  writeUrlPattern,
} from './support'

const app = useApp()

/** A worker who can't sign in, so that no other test data is created for him. */
const WORKER = '王大勇'
/**
 * Counts WORKER's records with exactly this quantity, among at most 500 returned. A test that
 * expects 0 or 1 therefore needs a quantity that no other record of this worker has.
 */
const recordsOf = async (quantity: number) => {
  const { list } = await app.request<{ list: { user_name: string; quantity: number }[] }>(
    people.boss,
    '/factory/records?pageSize=500',
  )
  return list.filter((record) => record.user_name === WORKER && record.quantity === quantity).length
}

/**
 * Leaves unit and grade untouched and doesn't submit. The product is the first one whose name
 * starts with 加厚角码, so the unit test below depends on that product being counted in 个.
 */
async function fillIn(page: Page, quantity: string, worker = WORKER) {
  await button(page, /^选择员工/).click()
  await page.getByPlaceholder('搜索姓名或手机号').fill(worker)
  await button(page, worker).click()
  await button(page, /^产品：/).click()
  await button(page, /^加厚角码/)
    .first()
    .click()
  await page.getByLabel('数量').fill(quantity)
}

it("shows pending tasks, and books a worker's output once while the service fails", async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss, width: 1280 })
  await page.getByRole('link', { name: /种物料库存不足，去采购$/ }).click()
  await page.waitForURL('**/factory/purchases')
  await page.goBack()

  // Only POST is answered with 503. Reading from the same address still works, so the page can go
  // on loading its lists.
  await page.route(writeUrlPattern('/factory/records'), (route) =>
    route.request().method() === 'POST'
      ? route.fulfill({ status: 503, json: { code: 503, message: '服务繁忙' } })
      : route.continue(),
  )
  await button(page, '代填产量').click()
  await fillIn(page, '137')
  await button(page, '提交产量').click()
  await waitForToast(page, SERVICE_BUSY_TEXT)
  // The form closes although nothing is booked yet, so the entry now exists only in the browser.
  await page.getByRole('dialog', { name: '代填产量' }).waitFor({ state: 'hidden' })
  expect(await recordsOf(137)).toBe(0)

  await page.unroute(writeUrlPattern('/factory/records'))
  await waitForClosedOverlay(page)
  // Nothing is entered again after the service recovers, so the record that appears must come from
  // the kept entry, and it must be there once.
  await page.reload()
  await page.getByRole('cell', { name: '137 个' }).waitFor()
  expect(await recordsOf(137)).toBe(1)
})

it('keeps a half-filled form when the window is resized, and loads nothing again', async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss, width: 1280 })
  await button(page, '代填产量').click()
  await fillIn(page, '246')
  let summaries = 0
  // Added after the page has loaded and the form is filled in, so it counts only requests made
  // during the resizing.
  page.on('request', (request) => void (request.url().includes('/api/factory/dashboard') && summaries++))
  for (const width of [390, 1280]) {
    await page.setViewportSize({ width, height: 860 })
    // Each layout has its own label. Seeing it proves that the switch is done before the quantity
    // is read, once for the narrow layout and once for the way back.
    await page.getByText(width === 390 ? '今日工资' : '今日总产量', { exact: true }).waitFor()
    expect(await page.getByLabel('数量').inputValue()).toBe('246')
  }
  expect(summaries).toBe(0)
  await button(page, '提交产量').click()
  await waitForToast(page, '录入成功')
  // The day's list includes the new record by itself.
  await page.getByRole('cell', { name: '246 个' }).waitFor()
})

it('lets the boss report for a worker without a team, delete a wrong record, and decide on pending requests', async () => {
  await app.request(people.boss, '/factory/staff', { name: '新来的小吴' })
  await app.request(people.factoryWorker, '/factory/borrowing-requests', { amount: 66, note: '看病' })
  const page = await app.open('/factory/dashboard', { as: people.boss })
  await button(page, '记一笔').click()
  await fillIn(page, '9999', '新来的小吴')
  await button(page, '提交产量').click()
  await waitForToast(page, '录入成功')
  await page.getByRole('link', { name: /^新来的小吴/ }).click()
  // The pattern accepts the quantity with or without a thousands separator.
  const deletion = button(page, /^删除：.* · 9,?999/)
  await deletion.focus()
  await deletion.click()
  await page.getByLabel('删除原因').fill('多打了一个 9')
  await button(page, '确认删除').click()
  await waitForToast(page, '已删除，员工将收到站内信')
  await button(page, '返回').click()

  await page.getByRole('link', { name: /笔借支等您审批，去审批$/ }).click()
  await page.getByText('¥66.00').first().waitFor()
})

it("requires a grade for defective output, and the product's own unit", async () => {
  const page = await app.open('/factory/mine', { as: people.boss, width: 390 })
  // The dashboard is opened only after this route is set, so its request for the factory settings
  // is sure to fail.
  await page.route('**/api/factory/config', (route) => route.abort())
  await page.goto(`${app.url}/factory/dashboard`)
  await button(page, '记一笔').click()
  await fillIn(page, '17')
  // While the settings are missing the form refuses to submit. Once they can load, the next
  // attempt gets further and asks for the grade.
  await button(page, '提交产量').click()
  await waitForToast(page, '工厂设置还没加载，请检查网络后重试')
  await page.unroute('**/api/factory/config')
  await button(page, '提交产量').click()
  await waitForToast(page, '请确认品质后再提交')
  await button(page, /^品质/).click()
  await button(page, '次品（50%工资）').click()

  await page.getByLabel('单位').fill('箱')
  await button(page, '提交产量').click()
  await page
    .getByText(/按「个」计量，不能按「箱」录入/)
    .first()
    .waitFor()
  // The refusal of the wrong unit must leave no record. Correcting the unit is then enough; grade
  // and quantity are kept.
  expect(await recordsOf(17)).toBe(0)
  await page.getByLabel('单位').fill('个')
  await button(page, '提交产量').click()
  await waitForToast(page, '录入成功')
  expect(await recordsOf(17)).toBe(1)
})

it('shows a failed request as an error, not as a day without tasks', async () => {
  const boss = await app.open('/factory/mine', { as: people.boss, width: 1280 })
  // Set before the dashboard is opened, so that its first request already fails.
  await boss.route('**/api/factory/dashboard*', (route) => route.abort())
  await boss.goto(`${app.url}/factory/dashboard`)
  await boss.getByText('网络不稳，待办检查失败，').waitFor()
  // count() doesn't wait, so it is asked only after the error text has appeared.
  expect(await boss.getByText('一切正常').count()).toBe(0)
  await boss.unroute('**/api/factory/dashboard*')
  await button(boss, /点此重试$/).click()
  await boss.getByText('2种物料库存不足').waitFor()
})

it('offers only accessible pages to users without access to the dashboard', async () => {
  const page = await app.open('/factory/dashboard', { as: people.inspector, width: 1280 })
  await page.getByRole('heading', { name: '工厂管理' }).waitFor()
  const pageLinks = page.locator('a[href^="/factory/"]')
  // The addresses are collected before the first visit, because leaving the page would take the
  // links away. The set drops pages that are linked more than once.
  const offered = new Set(
    await pageLinks.evaluateAll((links) => links.map((link) => link.getAttribute('href')!)),
  )
  // Also proves that the set isn't empty; with no links the loop would check nothing.
  expect(offered).toContain('/factory/quality')
  for (const address of offered) {
    await page.goto(app.url + address)
    await page.getByRole('navigation', { name: '面包屑导航' }).waitFor()
    // An unchanged path shows that the user wasn't redirected away from an offered page.
    expect(new URL(page.url()).pathname).toBe(address)
  }
})
