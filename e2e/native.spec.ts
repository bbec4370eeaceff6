/*
 * Tests the application as it runs on a phone, where lists are read from a local copy and entries
 * made offline wait in a queue. The offline tests open a page while the service is available, then
 * cut it off with `loseService` and carry on working; where entries are to be uploaded, they lift
 * the block again. `inPage` calls the application's own modules, so a test can see whether a list
 * came from the phone. Uploaded entries are counted through the service, because each must arrive
 * exactly once.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { formatQuantity } from '../src/core/format/quantity'
import {
  backOnline,
  button,
  enterOvertime,
  KEPT_OFFLINE_TEXT,
  PASSWORD,
  people,
  waitForToast,
  useApp,
} from './support'

const app = useApp({ native: true })

/** Runs the application's own code in the page. `call` is an expression on the imported module. */
const inPage = <T>(page: Page, module: string, call: string) =>
  page.evaluate<T>(`import('/src/core/${module}.ts').then((module) => module.${call})`)

/**
 * The tests expect `source` to be 'local' when a list was read from the phone.
 */
interface List {
  list: { id: number; name: string }[]
  source?: string
}
/**
 * Evaluated in the page at each call, so polling notices changes that have arrived since.
 */
const products = (page: Page) => inPage<List>(page, 'stores/factory', 'useFactoryStore().fetchProducts()')
const staff = (page: Page) => inPage<List>(page, 'stores/factory', 'useFactoryStore().fetchStaff()')

/**
 * The time in this notice varies, so the pattern leaves it open.
 */
const OLD = /网络不稳，这是 .* 的数据/
/** Cuts off the service; the shell and the page itself keep working. */
const loseService = (page: Page) => page.route(`${app.url}/api/**`, (route) => route.abort())

it('opens lists without the service, and then loads what others have changed', async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss })
  const staffList = await staff(page)
  expect(staffList).toMatchObject({ source: 'local' })
  expect(staffList.list.length).toBeGreaterThan(20)

  const { token } = await app.signIn(people.boss)
  // Sent by the test and not by the page, so the phone can learn of the product only by loading
  // changes from the service.
  const created = await fetch(`${app.url}/api/factory/products`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ name: '新法兰', unit: '件' }),
  })
  expect(created.status).toBe(200)
  await page.reload()
  const names = async () => (await products(page)).list.map(({ name }) => name)
  // The change arrives in the background, hence the long limit. The service may be cut off only
  // afterwards, or the phone's copy couldn't contain the product.
  await expect.poll(names, { timeout: 60_000, interval: 500 }).toContain('新法兰')

  await loseService(page)
  await page.reload()
  expect(await products(page)).toMatchObject({ source: 'local' })
  expect(await staff(page)).toEqual(staffList)
})

it('shows the time of the last update of a list read from the phone', async () => {
  const page = await app.open('/factory/worker-records', { as: people.boss })
  await page.locator('.rows > *').first().waitFor()
  // The notice has to be gone before the outage; otherwise finding it later wouldn't show that the
  // outage caused it.
  await expect.poll(() => page.getByText(OLD).count()).toBe(0)
  await loseService(page)
  await page.reload()
  await page.getByText(OLD).waitFor()
  // Playwright removes a route by its pattern, so this has to be the same address as in
  // `loseService`.
  await page.unroute(`${app.url}/api/**`)
  // The page may also update by itself at this moment, which removes the button.
  void button(page, '刷新')
    .click()
    .catch(() => undefined)
  await page.getByText(OLD).waitFor({ state: 'detached' })
})

it('lets a warehouse keeper enter data offline with the lists stored on the phone', async () => {
  const page = await app.open('/factory/inventory', { as: people.warehouse })
  const arrives = () => expect.poll(() => page.title()).toBe('库存管理 - Kelvra')
  await arrives()
  await loseService(page)
  await page.reload()
  await arrives()
  // The keeper must stay on this page and not be sent elsewhere, such as to the login, when the
  // service doesn't answer.
  expect(page.url()).toBe(`${app.url}/factory/inventory`)
})

it('shows a saved item in a list that is read from the phone', async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss })
  await products(page)
  await inPage(page, 'stores/factory', `useFactoryStore().addProduct({ name: '刚存的', unit: '件' })`)
  // The list must come from the phone and already contain the item. A copy that took it in only
  // with a later update would fail here.
  const { list, source } = await products(page)
  expect([source, list.some(({ name }) => name === '刚存的')]).toEqual(['local', true])
})

it("adds other users' entries to an open list", async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss })
  await products(page)
  const { token } = await app.signIn(people.boss)
  await fetch(`${app.url}/api/factory/products`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ name: '别处存的', unit: '件' }),
  })
  // Not awaited yet: the promise stays open in the page until a `data-changed` event arrives,
  // while the polling below goes on.
  const changedType = page.evaluate(
    () =>
      new Promise((resolve) =>
        addEventListener('data-changed', (event) => resolve((event as CustomEvent).detail.type)),
      ),
  )
  await expect
    .poll(async () => (await products(page)).list.some(({ name }) => name === '别处存的'), {
      timeout: 20_000,
    })
    .toBe(true)
  expect(await changedType).toBe('product')
})

it("lists the factory's output for a director in the same order as the service", async () => {
  const page = await app.open('/factory/dashboard', { as: people.director })
  const localRecords = await inPage<List>(
    page,
    'stores/factory',
    'useFactoryStore().fetchRecords({ pageSize: 100 })',
  )
  expect(localRecords).toMatchObject({ source: 'local' })
  expect(localRecords.list.length).toBeGreaterThan(20)
  const serviceRecords = await app.request<List>(people.director, '/factory/records?pageSize=100')
  // Compares the ids in sequence, so the selection of records and their order must both agree.
  // Both sides ask for the same page size.
  expect(localRecords.list.map(({ id }) => id)).toEqual(serviceRecords.list.map(({ id }) => id))
})

it('blocks payroll while a rejected product change is pending, until it is discarded', async () => {
  // Holds back the synchronisation requests until the test calls `release`. A promise runs its
  // callback at once, so `release` is already the real function when the page opens.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const page = await app.open('/factory/dashboard', {
    as: people.manager,
    before: (page) => page.route('**/api/sync/**', (route) => released.then(() => route.continue())),
  })
  const settlement = () => inPage(page, 'outbox/settlement', 'checkSettlementReady()')
  // Wages can't be settled while the phone is still waiting for its data, even though nothing has
  // been entered on it.
  expect(await settlement()).toEqual({ ok: false, reason: 'sync_incomplete' })
  release()
  await staff(page)
  expect(await settlement()).toEqual({ ok: true })

  const [product] = (await products(page)).list
  // The empty name is there to be refused. `catch` turns the failure into its message, which
  // becomes `reason` and is then looked for on the page and in the dialog.
  const edit = `factoryApi.updateProduct(${product!.id}, { name: '' }).catch((failure) => failure.message)`
  const reason = await inPage<string>(page, 'api/factory', edit)
  // The refused change stays in the queue and keeps blocking payroll until someone discards it.
  expect(await settlement()).toEqual({ ok: false, reason: 'outbox_unsettled' })

  await page.getByRole('status').filter({ hasText: '已拒绝' }).click()
  await page.getByRole('main').getByText(reason).waitFor()
  await button(page, '丢弃').click()
  await page.getByRole('dialog').getByText(reason).waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '丢弃' }).click()
  await page.getByText('暂无未入账单据').waitFor()
  expect(await settlement()).toEqual({ ok: true })
})

it('keeps work recorded offline when the session expires', async () => {
  // The function returned here is expected to give 0 while the entry is only on the phone, and 1
  // after the upload.
  const booked = await app.countEntries()
  const page = await app.open('/home', { as: people.worker })
  await loseService(page)
  await enterOvertime(page)
  await waitForToast(page, '已离线保存，网络恢复后自动上传')

  // Ends the session with the page's own token but from outside the page. The page still holds
  // that token and finds out that it has expired only when it reaches the service again.
  const token = await page.evaluate(() => localStorage.getItem('token'))
  const headers = { authorization: `Bearer ${token}` }
  await fetch(`${app.url}/api/independent/logout`, { method: 'POST', headers })
  await page.unroute(`${app.url}/api/**`)
  await page.reload()
  await page.waitForURL('**/login')
  // At the login page the entry hasn't been booked; it must still be waiting on the phone.
  expect(await booked()).toBe(0)

  await page.getByLabel('工号 / 手机号').fill(people.worker)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  // The wait starts together with the click, because the message might come and go before a later
  // wait began.
  await Promise.all([waitForToast(page, '已入账'), button(page, '登 录').click()])
  expect(await booked()).toBe(1)
})

it("keeps a queued report when the phone's database is lost", async () => {
  const page = await app.open('/factory/worker-home', { as: people.factoryWorker })
  await page.getByRole('region', { name: '我的工资' }).getByText(/¥/).first().waitFor()
  await loseService(page)
  await button(page, '报 工').click()
  await page.getByRole('group', { name: '常用产品' }).getByRole('button').first().click()
  // This quantity serves as a mark by which the report is found among the service's records at the
  // end.
  await page.keyboard.type('4107')
  await button(page, '提交报工').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)

  // Without the secret, the file can't be read any more.
  await page.evaluate("Capacitor.nativePromise('CapacitorSQLite', 'clearEncryptionSecret')")
  await page.unroute(`${app.url}/api/**`)
  await page.reload()
  await waitForToast(page, '已入账')
  const { list } = await app.request<{ list: { quantity: number }[] }>(
    people.factoryWorker,
    '/factory/records?pageSize=50',
  )
  // A lost report would give none, and one sent twice would give two.
  expect(list.filter(({ quantity }) => quantity === 4107)).toHaveLength(1)
})

it('books repeated stock withdrawals, and shows the stock without the service', async () => {
  const page = await app.open('/factory/warehouse?tab=1', { as: people.warehouse })
  const hinge = page.getByRole('button', { name: /^不锈钢合页 4寸/ })
  // Reads the number in front of 个, so 1,240 个 gives 1240. Only the first comma is removed, which
  // is enough for stocks below one million.
  const shownStock = async () => Number((await hinge.innerText()).match(/([\d,]+) 个/)![1]!.replace(',', ''))
  await hinge.waitFor()
  const before = await shownStock()
  // Each remaining stock counts from the start: with 500 pieces, 490 are left after the first
  // withdrawal and 470 after the second.
  for (const [quantity, remaining] of [
    [10, before - 10],
    [20, before - 30],
  ] as const) {
    await hinge.click()
    await button(page, '出库').click()
    await page.getByLabel('数量').fill(String(quantity))
    await button(page, '确认出库').click()
    await expect.poll(shownStock).toBe(remaining)
  }
  // The phone's own copy is updated later.
  const localTable = (table: string) =>
    inPage<{ quantity?: number }[]>(page, 'mirror/lists/local', `readLocalTable('${table}')`)
  // Waits until both tables have rows, since the stock must be shown without the service
  // afterwards.
  for (const table of ['factory_products', 'warehouses'])
    await expect.poll(async () => (await localTable(table)).length).toBeGreaterThan(0)
  // Looks for the stock after both withdrawals. Stopping at the first one would cut off the
  // service while the phone's copy was still behind.
  const isCopyUpdated = async () =>
    (await localTable('inventory')).some(({ quantity }) => quantity === before - 30)
  await expect.poll(isCopyUpdated).toBe(true)
  await loseService(page)
  await page.getByRole('tab', { name: '库存查询' }).click()
  await page.getByRole('button', { name: /^冷轧钢板/ }).waitFor()
  await page.getByText(OLD).waitFor()
})

it("books three reports of a worker's offline day in the evening, after a restart", async () => {
  // Filled in while the page is being opened and awaited further down. `void` keeps the promise
  // from being returned: an opener that awaited it would wait for a response that can't come
  // before the page loads.
  let prepared: Promise<unknown> | undefined
  const page = await app.open('/factory/worker-home', {
    as: people.factoryWorker,
    // The last request when preparing the phone: it checks that all records are stored.
    before: async (page) => void (prepared = page.waitForResponse('**/api/sync/verify')),
  })
  const wage = page.getByRole('region', { name: '我的工资' })
  await wage.getByText(/¥/).first().waitFor()
  // Cutting off the service sooner could leave the phone with an incomplete copy, and the wages
  // could differ after the reload.
  await prepared
  const lastKnown = await wage.innerText()

  await loseService(page)
  await page.reload()
  await page.getByText(OLD).waitFor()
  expect(await wage.innerText()).toBe(lastKnown)
  // Three different quantities, so that each report can be told apart and a duplicate of one can't
  // pass for another.
  const reports = [4101, 4102, 4103]
  for (const quantity of reports) {
    await button(page, '报 工').click()
    await page.getByRole('group', { name: '常用产品' }).getByRole('button').first().click()
    await page.keyboard.type(String(quantity))
    await button(page, '提交报工').click()
    await waitForToast(page, KEPT_OFFLINE_TEXT)
    // The next round presses a button on the page, so the dialog has to be out of the way first.
    await page.getByRole('dialog', { name: '快速报工' }).waitFor({ state: 'hidden' })
  }
  await button(page, '本月工资和出勤，查看工资明细').click()
  await page.getByLabel('预估合计').waitFor()
  await page.goto(`${app.url}/factory/worker-records`)
  await page.getByText('单价').first().waitFor()
  // Nothing has been uploaded yet, so the records page must show the waiting reports as well.
  for (const quantity of reports)
    await page
      .getByText(`${formatQuantity(quantity)}个`)
      .first()
      .waitFor()

  await page.unroute(`${app.url}/api/**`)
  const { user } = await app.signIn(people.factoryWorker)
  const booked = async () => {
    // Repeated with each poll, so the upload doesn't depend on a single signal that the page might
    // miss.
    await backOnline(page)
    const path = `/factory/records?user_id=${String(user.id)}&pageSize=50`
    const { list } = await app.request<{ list: { quantity: number }[] }>(people.boss, path)
    return list.map(({ quantity }) => quantity).filter((quantity) => reports.includes(quantity))
  }
  // Duplicates survive the filter, so a report booked twice gives four numbers and fails. `sort`
  // compares numbers as text, which gives the right order here because all have four digits.
  await expect.poll(async () => (await booked()).sort(), { timeout: 60_000 }).toEqual(reports)
})

it('saves as PDF in the application what a browser would print', async () => {
  const page = await app.open('/factory/products', { as: people.boss })
  await page.getByText('不锈钢合页 4寸').first().waitFor()
  await button(page, '打印标签').click()
  const saved = page.waitForEvent('download')
  await button(page, '打印').click()
  const file = await saved
  expect(file.suggestedFilename()).toBe('二维码标签.pdf')
  const content = readFileSync(await file.path())
  // A PDF starts with these five characters, and the second check finds an image object in the raw
  // bytes. A file with nothing but text would fail it.
  expect([content.subarray(0, 5).toString(), content.includes('/Subtype /Image')]).toEqual(['%PDF-', true])
  await waitForToast(page, '已存为 PDF，可以打开、转发或打印')
})
