/*
 * Drives the app in a browser whose API requests are aborted, so that an entry stays queued on the
 * device, and then checks what becomes of it. Where the entry is sent in the end, the order is the
 * same: load the page while requests still work, block them, submit the form, wait for the bar or
 * toast that says the entry is kept, unblock, and call backOnline. Changes made meanwhile by the
 * boss, and the final checks of what was booked, go through app.request instead of the page. The
 * last two tests never unblock, since they are about the questions asked while an entry is still
 * unsent.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { shiftClock } from '../scripts/clock.mjs'
import { monthOf, todayIsoDate } from '../src/core/format/dates'
import {
  backOnline,
  button,
  enterOvertime,
  KEPT_OFFLINE_TEXT,
  PASSWORD,
  people,
  waitForToast,
  useApp,
  writeUrlPattern,
} from './support'

const app = useApp()

/**
 * The text may be just a part of the bar's message. The locator is evaluated anew at each use, so
 * it can wait for the bar to appear as well as to go away.
 */
const bar = (page: Page, text: string) => page.getByRole('status').filter({ hasText: text })

interface Person {
  id: number
  name: string
  group_id: number
  factory_role: string
}

it('pays all members of a queued team report, though its product was stopped and the team changed meanwhile', async () => {
  const { group_id } = await app.request<Person>(people.factoryWorker, '/factory/groups/leader-check')
  const { user } = await app.signIn(people.factoryWorker)
  const { list: staff } = await app.request<{ list: Person[] }>(people.boss, '/factory/staff?pageSize=100')
  const team = staff.filter((person) => person.group_id === group_id)
  // The signed-in user is left out because he sends the report himself. The cast holds only for a
  // team of at least three; with fewer, reading an id below throws.
  const [moved, dismissed] = team.filter(({ id }) => id !== user.id) as [Person, Person]
  const productsPath = `/factory/groups/${group_id}/bound-products`
  const [product] = (
    await app.request<{ list: { id: number; name: string }[] }>(people.factoryWorker, productsPath)
  ).list

  const page = await app.open('/factory/worker-home', { as: people.factoryWorker })
  await button(page, /^更多功能/).click()
  await button(page, '👥 集体上报').click()
  // The form has to count the same team as the API before anyone leaves it, or the comparison at
  // the end would mean nothing.
  await page.getByText(`共 ${team.length} 人将同步同一数量`).waitFor()
  await button(page, /^产品/).click()
  await button(page, product!.name).click()
  // An unusual quantity, by which the records of this report are found again among the day's
  // others.
  await page.getByLabel('总数量').fill('4321')
  // The form has loaded how this factory pays for defective output.
  await page.waitForLoadState('networkidle')
  // Blocks the page's whole API, not just the report. Set any earlier, it would also abort what
  // the form still has to load.
  await page.route('**/api/**', (route) => route.abort())
  await button(page, '提交集体上报').click()
  await bar(page, '待同步').waitFor()

  // The block belongs to the page, so these requests reach the server while the report waits: the
  // product is stopped, one member changes teams and another leaves.
  await app.request(people.boss, `/factory/products/${product!.id}`, { status: 'inactive' }, 'PUT')
  // People without a group are skipped, because their group_id could not serve as the target of a
  // transfer.
  const otherTeam = staff.find((person) => person.group_id && person.group_id !== group_id)!.group_id
  await app.request(people.boss, `/factory/staff/${moved.id}/transfer`, { toGroupId: otherTeam })
  await app.request(people.boss, '/exits', { user_id: dismissed.id, type: 'exit' })

  // The block has to go before backOnline, or the new attempt would be aborted too.
  await page.unroute('**/api/**')
  await backOnline(page)
  await waitForToast(page, '已入账')
  const { list } = await app.request<{ list: { user_id: number; quantity: number }[] }>(
    people.boss,
    `/factory/records?work_date=${todayIsoDate()}&pageSize=200`,
  )
  // One record per member is expected: a missing member or one paid twice makes the lists differ.
  // Without a comparator, sort() orders ids as text, 10 before 9, which does no harm as both lists
  // are sorted alike.
  const paid = list.filter(({ quantity }) => quantity === 4321).map(({ user_id }) => user_id)
  expect(paid.sort()).toEqual(team.map(({ id }) => id).sort())
})

it('marks a queued entry as sent in all windows, and shows it there', async () => {
  // Must run before the entry is made, since the function it returns is expected to give 1
  // afterwards.
  const booked = await app.countEntries()
  const first = await app.open('/home', { as: people.worker })
  // Both windows belong to one context and so share their storage. Windows from two contexts would
  // know nothing of each other's queue.
  const context = first.context()
  const second = await context.newPage()
  await second.goto(`${app.url}/records`)
  // The second window has to show its records before the entry exists, so that what it shows later
  // is an update and not its first load.
  await second.getByText('搬砖').or(second.locator('article')).first().waitFor()
  const address = writeUrlPattern('/independent/records')
  // Set on the context, the block holds for both windows, and neither can send the entry. It
  // aborts just POST; the list at the same address can still be read.
  await context.route(address, (route) =>
    route.request().method() === 'POST' ? route.abort() : route.fallback(),
  )
  await enterOvertime(first)
  await bar(first, '待同步').waitFor()
  await bar(second, '待同步').waitFor()

  await context.unroute(address)
  await backOnline(first)
  // The second window is neither reloaded nor told to go online. It has to learn from the first
  // one that the entry was sent.
  await bar(second, '待同步').waitFor({ state: 'detached' })
  await second.getByText('88.80').first().waitFor()
  expect(await booked()).toBe(1)
})

it('books two payments of 450 and 150 for 600 owed when the first one was queued', async () => {
  const post = <T>(path: string, body: object = {}) =>
    app.request<T>(people.worker, `/independent/${path}`, body)
  const site = '西岸工地'
  const { id: place_id } = await post<{ id: number }>('places', { kind: 'project', name: site })
  // Two records of 300 yuan make the 600 owed. A payment of 450 thus settles one record and half
  // of the other, and 150 remains.
  for (const amount_cents of [30_000, 30_000])
    await post('records', {
      settlement_mode: 'daily',
      input_mode: 'direct',
      amount_cents,
      place_id,
      work_date: todayIsoDate(),
    })
  const page = await app.open('/payments', { as: people.worker })
  // The amount owed is part of the site's label, so choosing the site also checks it. If the form
  // has a site already, the choice is skipped and `owed` goes unused.
  async function collect(yuan: string, owed: string) {
    await button(page, /^登记收款（/).click()
    const choose = button(page, '工地/工厂：请选择工地/工厂')
    if (await choose.isVisible()) {
      await choose.click()
      await button(page, `${site}，未结 ${owed}元`).click()
    }
    await page.getByLabel('收款金额(元)').fill(yuan)
    // The form and the question after it both have a button 确认收款, so each click is limited to its
    // own dialog.
    await page.getByRole('dialog', { name: '登记收款' }).getByRole('button', { name: '确认收款' }).click()
    await page.getByRole('dialog', { name: '确认收款' }).getByRole('button', { name: '确认收款' }).click()
  }
  // Aborts one request and then expires: the payment of 450 is queued, while the later one of 150
  // gets through without an unroute.
  await page.route('**/api/independent/payments', (route) => route.abort(), { times: 1 })
  await collect('450', '¥600.00')
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  const waiting = page.getByRole('article').filter({ hasText: '450.00' }).filter({ hasText: '待同步' })
  await waiting.waitFor()
  // The server still has 600 owed at this point. If the site must be chosen again, its label has
  // to count the queued payment already: 600 - 450 = 150.
  await collect('150', '¥150.00')
  await waitForToast(page, '收款登记成功')
  await backOnline(page)
  await waiting.waitFor({ state: 'detached' })
  // An empty list means that both records are settled in full, though the payments arrived in
  // reverse order.
  const owed = `/independent/payments/unpaid?month=${monthOf()}&place_id=${place_id}`
  expect((await app.request<{ records: object[] }>(people.worker, owed)).records).toEqual([])
})

it("books an offline entry for today when the phone's clock is a day ahead", async () => {
  const booked = await app.countEntries()
  const page = await app.open('/home', {
    as: people.worker,
    // The function is pasted into the script as source text, so it can use nothing from its own
    // module. It runs before the page's scripts, with one day in milliseconds: 24 × 60 × 60 ×
    // 1000.
    before: (page) => page.addInitScript(`(${shiftClock})(${86_400_000})`),
  })
  await page.getByText('今日工资').waitFor()
  await page.route('**/api/**', (route) => route.abort())
  await enterOvertime(page)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.unroute('**/api/**')
  await backOnline(page)
  await waitForToast(page, '已入账')
  expect(await booked()).toBe(1)
  const { list } = await app.request<{ list: { work_date: string; record_type: string }[] }>(
    people.worker,
    '/independent/records',
  )
  // This date comes from the test's own clock, which is not shifted. An entry dated by the phone
  // would be one day later.
  expect(list.find(({ record_type }) => record_type === 'overtime')?.work_date).toBe(todayIsoDate())
})

it('pays a worker who was dismissed while a report was queued', async () => {
  const { user } = await app.signIn(people.factoryWorker)
  const { list } = await app.request<{ list: { id: number }[] }>(people.factoryWorker, '/worker/products')
  const product = list[0]!.id
  const page = await app.open('/factory/worker-home', { as: people.factoryWorker })
  // The address fills in the form, and the toast with the quantity shows that this is done.
  // Loading needs the network, so the block is set after it and lifted again before the function
  // returns.
  const report = async (quantity: number) => {
    await page.goto(`${app.url}/factory/worker-home?report_product_id=${product}&report_quantity=${quantity}`)
    await waitForToast(page, `× ${quantity}`)
    await page.route('**/api/**', (route) => route.abort())
    await button(page, '提交报工').click()
    await waitForToast(page, KEPT_OFFLINE_TEXT)
    await page.unroute('**/api/**')
  }
  await report(4321)
  // The dismissal comes before backOnline, so the report arrives from someone who has already
  // left.
  await app.request(people.boss, '/exits', { user_id: user.id, type: 'fire' })
  await backOnline(page)
  await waitForToast(page, '已入账')
  const output = await app.request<{ list: { quantity: number; amount: number }[] }>(
    people.boss,
    `/factory/records?user_id=${user.id}&work_date=${todayIsoDate()}`,
  )
  // The product is whichever comes first, so its price is unknown here and any positive amount
  // will do. A missing record gives undefined, which fails as well.
  expect(output.list.find(({ quantity }) => quantity === 4321)?.amount).toBeGreaterThan(0)
})

/**
 * This function and the next run inside the page and can use nothing from this file. Replacing the
 * method on the prototype makes writing fail for localStorage and sessionStorage alike, while
 * reading still works.
 */
const fillStorage = () => {
  Storage.prototype.setItem = () => {
    throw new DOMException('no room', 'QuotaExceededError')
  }
}
const forbidStorage = () => {
  const get = () => {
    throw new DOMException('forbidden', 'SecurityError')
  }
  // Here the mere access to localStorage throws, even for reading.
  Object.defineProperty(window, 'localStorage', { get })
}

/**
 * Each `open` returns the worker's home page with storage already failing. The full phone fails
 * after the page has loaded; the other browser fails before any script runs, and the worker signs
 * in through the form there.
 */
const failures: { where: string; warning: string; open: () => Promise<Page> }[] = [
  {
    where: 'on a phone that is full',
    warning: '手机存储已满，网络恢复前请不要关闭页面',
    async open() {
      const page = await app.open('/home', { as: people.worker })
      await page.getByText('今日工资').waitFor()
      await page.evaluate(fillStorage)
      return page
    },
  },
  {
    where: 'in a browser that stores nothing',
    warning: '浏览器不保存数据，网络恢复前请不要关闭页面',
    async open() {
      const before = (page: Page) => page.addInitScript(forbidStorage)
      const page = await app.open('/login', { consent: false, before })
      await button(page, '同意并继续').click()
      await page.getByLabel('工号 / 手机号').fill(people.worker)
      await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
      await button(page, '登 录').click()
      await page.getByText('今日工资').waitFor()
      return page
    },
  },
]

it.each(failures)('asks before a user leaves a queued entry behind, $where', async ({ warning, open }) => {
  const booked = await app.countEntries()
  const page = await open()
  await page.route(writeUrlPattern('/independent/records'), (route) => route.abort())
  await enterOvertime(page)
  await bar(page, warning).waitFor()

  // Counts the browser's own dialogs, such as the one before a page is left. The app's questions
  // are elements of the page and don't count. A dialog must be answered or the page hangs, and
  // dismissing it keeps the page open.
  let questions = 0
  page.on('dialog', (dialog) => {
    questions++
    void dialog.dismiss()
  })
  // The timer lets evaluate return before the reload starts; otherwise the call would be caught up
  // in the navigation.
  await page.evaluate(() => void setTimeout(() => location.reload()))
  await expect.poll(() => questions).toBe(1)
  await page.getByRole('link', { name: '我的', exact: true }).click()
  await button(page, /^退出登录/).click()
  await page.getByRole('dialog', { name: '有 1 条记录没能存到手机里' }).waitFor()
  await button(page, '先不退出').click()
  await bar(page, warning).waitFor()

  await page.unroute(writeUrlPattern('/independent/records'))
  await backOnline(page)
  await bar(page, warning).waitFor({ state: 'detached' })
  expect(await booked()).toBe(1)
  await page.reload()
  // Still one: with the entry sent, this reload asks nothing.
  expect(questions).toBe(1)
})

it('asks once before an unsent entry is left on a shared phone', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.route(writeUrlPattern('/independent/records'), (route) => route.abort())
  await enterOvertime(page)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.getByRole('link', { name: '我的', exact: true }).click()
  // The locator is kept for the end of the test, where it must find nothing.
  const question = page.getByRole('dialog', { name: '有 1 条记录还没上传' })
  await button(page, /^退出登录/).click()
  await question.getByRole('button', { name: '先不退出' }).click()
  await question.waitFor({ state: 'hidden' })

  // Signing out this device on the devices page mentions the entry in the same question.
  await page.goto(`${app.url}/devices`)
  // The page was loaded afresh, so the entry it mentions has to come from storage and not from
  // memory.
  await button(page, '退出登录').click()
  await page.getByRole('dialog', { name: '踢出设备' }).getByText('还有 1 条记录没有上传').waitFor()
  await button(page, '确定').click()
  await page.waitForURL('**/login')
  // count() doesn't wait, so it makes sense only after the login page is reached.
  expect(await question.count()).toBe(0)
})

it('warns about an unsent entry before the account is deleted', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.getByText('今日工资').waitFor()
  await page.route(writeUrlPattern('/independent/records'), (route) => route.abort())
  await enterOvertime(page)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.getByRole('link', { name: '我的', exact: true }).click()
  await button(page, '注销账号').click()
  await button(page, '确认注销').click()
  await page.getByRole('dialog', { name: '还有 1 条单据未入账' }).getByText('加班').waitFor()
  await button(page, '先不注销').click()
  // The blocked entry may be between two attempts or marked as failed; either way it has to be
  // kept.
  await bar(page, '待同步').or(bar(page, '同步失败')).waitFor()
  // The account still exists after the user declined: signing in gives a token.
  expect((await app.signIn(people.worker)).token).toBeTruthy()
})
