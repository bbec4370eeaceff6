/*
 * Answers the page's requests with refusals made up in `page.route` and checks what the user still
 * has afterwards. An advance stays open, a queued entry outlives maintenance, and a record stays
 * in the list. Another test counts the status checks to make sure that a refused request isn't
 * repeated without end.
 */
import { expect, it } from 'vitest'
import {
  SERVICE_BUSY_TEXT,
  button,
  waitForClosedOverlay,
  enterOvertime,
  PASSWORD,
  people,
  waitForToast,
  useApp,
  writeUrlPattern,
} from './support'

const app = useApp()

it('keeps an advance open when the service refuses its approval in any form', async () => {
  await app.request(people.factoryWorker, '/factory/borrowing-requests', { amount: 300, note: '修三轮车' })
  const page = await app.open('/factory/borrowing', { as: people.boss })
  const approve = page
    .getByRole('article')
    .filter({ hasText: '修三轮车' })
    .getByRole('button', { name: '通过' })
  const reason = '超过本月可借额度，不能批准'
  // The same reason arrives as `msg`, inside a `detail` list, and with status 200 and only the
  // code 1001 marking a refusal. Each must show it and leave the approval out of the upload queue.
  for (const response of [
    { status: 409, json: { msg: reason } },
    { status: 422, json: { detail: [{ loc: ['body', 'amount'], msg: reason }] } },
    { status: 200, json: { code: 1001, message: reason } },
  ]) {
    await page.route('**/borrowing-requests/*/approve', (route) => route.fulfill(response), { times: 1 })
    await approve.click()
    await button(page, '确定').click()
    await waitForToast(page, reason)
    await approve.waitFor()
    expect(await page.getByText('待上传').count()).toBe(0)
  }
})

it("doesn't repeat requests endlessly while a new password is required", async () => {
  const page = await app.open('/login')
  const checks: string[] = []
  await page.route('**/api/**', (route) => {
    const url = route.request().url()
    if (/\/(login|auth-capabilities)/.test(url)) return route.fallback()
    if (url.endsWith('/auth-status')) checks.push(url)
    return route.fulfill({ status: 403, json: { code: 403, message: '请先修改默认密码' } })
  })
  await page.getByLabel('工号 / 手机号').fill(people.worker)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  await button(page, '登 录').click()
  // `networkidle` comes only after a pause without requests, so a loop would fail here already;
  // the count below allows one check.
  await page.waitForURL('**/home', { waitUntil: 'networkidle' })
  await page.getByText('请先修改默认密码').first().waitFor()
  expect(checks).toHaveLength(1)
})

it('keeps an entry during maintenance, however often the application is opened', async () => {
  const booked = await app.countEntries()
  const page = await app.open('/home', { as: people.worker })
  await page.getByText('今日工资').waitFor()
  const maintenance = { status: 503, json: { code: 503, message: '服务维护中，预计10点恢复' } }
  await page.route('**/api/**', (route) => route.fulfill(maintenance))
  await enterOvertime(page)
  await waitForToast(page, SERVICE_BUSY_TEXT)
  await waitForClosedOverlay(page)
  // Each of the seven openings sends the entry and gets 503. The wait starts before the reload, as
  // the request can go out while the page loads.
  for (let start = 0; start < 7; start++) {
    const sent = page.waitForResponse(writeUrlPattern('/independent/records'))
    await page.reload()
    await sent
    await page.getByText('服务维护中，预计10点恢复，工资数据加载失败').waitFor()
  }
  await page.unroute('**/api/**')
  await page.reload()
  await waitForToast(page, '已入账')
  expect(await booked()).toBe(1)
})

it('keeps a record in the list when the service refuses to delete it', async () => {
  const page = await app.open('/records', { as: people.worker })
  await page.route(writeUrlPattern('/independent/records/*'), (route) =>
    route.fulfill({ status: 404, json: { code: 404, message: '已结算的记录不能删除' } }),
  )
  const remove = page.getByRole('button', { name: '删除这条记录：铸件打磨' })
  await remove.first().waitFor()
  const before = await remove.count()
  await remove.first().click()
  await button(page, '确认删除').click()
  await waitForToast(page, '已结算的记录不能删除')
  // Polls because the row may be gone for a moment before the refusal brings it back.
  await expect.poll(() => remove.count()).toBe(before)
})
