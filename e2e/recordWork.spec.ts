/*
 * Drives the work entry form in a browser and compares what the page shows with what the service
 * has booked. The tests about kept entries fill in the form through `enter`, with the connection,
 * the response or the session disturbed before it is submitted. They then bring about the event
 * that should send the entry, such as a reload or a new sign-in, while `accepted` already waits
 * for the message. The count from `app.countEntries()` shows whether an entry was lost or booked
 * twice.
 */
import type { Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import { shortDayText, todayIsoDate } from '../src/core/format/dates'
import {
  SERVICE_BUSY_TEXT,
  button,
  waitForClosedOverlay,
  KEPT_OFFLINE_TEXT,
  loseResponse,
  PASSWORD,
  people,
  waitForToast,
  useApp,
} from './support'

/**
 * The pattern has to match the whole address, so a list request such as `records?pageSize=20`
 * doesn't match it. Otherwise such a request could use up a route that is limited to one time, and
 * the entry would go through undisturbed.
 */
const RECORDS = '**/api/independent/records'

const app = useApp()

const sheet = (page: Page) => page.getByRole('dialog', { name: /^记录/ })
/** Waits for a message that is shown for two seconds. Call it before the step that triggers it. */
const accepted = (page: Page) => waitForToast(page, '已入账')

interface Today {
  today_count: number
  today_amount: string
}
const today = () => app.request<Today>(people.worker, '/independent/stats')

async function choose(page: Page, field: RegExp, option: string) {
  await button(page, field).click()
  await button(page, option).click()
}

/** The kinds of pay tested here, with functions that fill in the form. */
const ways = {
  // Each function returns the submit button without clicking it, so that a test can cut the
  // connection or end the session between typing and sending. Here 20 pieces at 2.60 come to
  // ¥52.00, the amount that the tests look for.
  async piece(page: Page) {
    await choose(page, /^产品/, '轴套精车')
    await page.getByLabel('数量').fill('20')
    return button(page, '记工')
  },
  async daily(page: Page) {
    await page.getByRole('tab', { name: '切换到日工模式' }).click()
    await page.getByLabel('金额(元)').fill('300')
    return button(page, '记工')
  },
  async overtime(page: Page) {
    await page.getByRole('tab', { name: '切换到月薪模式' }).click()
    await choose(page, /^类型/, '加班')
    // The brackets in this label are full-width, those in `daily` are not. Each label has to be
    // copied as it is, or the field isn't found.
    await page.getByLabel('金额（元）').fill('88.8')
    return button(page, '登记考勤')
  },
}

async function enter(page: Page, way: keyof typeof ways) {
  await button(page, '记 工').click()
  return ways[way](page)
}

/** Ends the session in the service while the user is typing. */
async function expireSignIn(page: Page) {
  // The token is read from the page, but the request is sent from the test's own process. The page
  // therefore keeps its token and learns of the ended session only from the answer to a later
  // request.
  const token = await page.evaluate(() => localStorage.getItem('token'))
  const headers = { authorization: `Bearer ${token}` }
  await fetch(`${app.url}/api/independent/logout`, { method: 'POST', headers })
}

async function signInAgain(page: Page) {
  await page.getByLabel('工号 / 手机号').fill(people.worker)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  await button(page, '登 录').click()
}

it.each([390, 1280])(
  "adds 20 pieces to today's figures at once, and books them once after a double tap, at %i px",
  async (width) => {
    const before = await today()
    const page = await app.open('/home', { as: people.worker, width })
    const book = await enter(page, 'piece')
    await sheet(page).getByText('¥52.00元').waitFor()
    await book.dblclick()
    await sheet(page).waitFor({ state: 'hidden' })

    await page.getByText(`今日已记 ${before.today_count + 1} 笔`).waitFor()
    // The service gives the amount as text with two decimals, so the sum is turned back into such
    // text: from "100.00" it becomes "152.00". A number would fail the comparison below.
    const wage = (Number(before.today_amount) + 52).toFixed(2)
    expect(await page.locator('main').textContent()).toContain(`¥${wage}元`)
    expect(await today()).toMatchObject({ today_count: before.today_count + 1, today_amount: wage })
  },
)

it('suggests the last product on a new phone, so that a record only needs a quantity', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.evaluate(() => localStorage.removeItem('lastUsedProductId'))
  // On a weak signal, the products are loaded after that.
  const known = page.waitForResponse('**/api/independent/records?pageSize=20')
  // Holds the product list back until the records have arrived, so the suggestion has to cope with
  // this order. The wait for the records starts before the reload and can't miss them.
  await page.route('**/api/independent/products', (route) => known.then(() => route.continue()))
  await page.reload()
  await button(page, '记 工').click()
  await button(page, /^产品.*¥/).waitFor()
  // The keys go to whatever has the focus, so this passes only if the quantity field has it
  // without a tap.
  await page.keyboard.type('5')
  expect(await page.getByLabel('数量').inputValue()).toBe('5')
  await button(page, '记工').click()
  // The question about sharing doesn't get in the way.
  const question = page.getByRole('dialog', { name: '报工成功' })
  await question.waitFor()
  await button(page, '记 工').click()
  await question.waitFor({ state: 'detached' })
  await page.keyboard.type('7')
  expect(await page.getByLabel('数量').inputValue()).toBe('7')
})

describe.each(['piece', 'daily', 'overtime'] as const)(
  'a %s entry is kept and booked exactly once',
  (way) => {
    it('when the connection is lost before it is sent, and the page is closed', async () => {
      const booked = await app.countEntries()
      const page = await app.open('/home', { as: people.worker })
      const book = await enter(page, way)
      await page.context().setOffline(true)
      await book.click()
      await waitForToast(page, KEPT_OFFLINE_TEXT)
      await sheet(page).waitFor({ state: 'hidden' })
      expect(await booked()).toBe(0)

      const newPage = await page.context().newPage()
      // Both pages belong to one context and share its storage and its offline state. The first
      // page is closed before the connection returns, so only the new one can send the kept entry.
      await page.close()
      await newPage.context().setOffline(false)
      await Promise.all([accepted(newPage), newPage.goto(`${app.url}/home`)])
      expect(await booked()).toBe(1)
    })

    it('when the response is lost, and the next entry is a new one', async () => {
      const booked = await app.countEntries()
      const page = await app.open('/home', { as: people.worker })
      await loseResponse(page, RECORDS)
      await (await enter(page, way)).click()
      await waitForToast(page, KEPT_OFFLINE_TEXT)
      // The service has booked the entry, although the page reports it as kept. Sending it again
      // must therefore not add another.
      expect(await booked()).toBe(1)

      // The same values are entered a second time. A final count of 3 would mean that the first
      // entry was booked again, and 1 that the second was taken for a repetition.
      await (await enter(page, way)).click()
      await sheet(page).waitFor({ state: 'hidden' })
      await waitForClosedOverlay(page)
      await Promise.all([accepted(page), page.reload()])
      expect(await booked()).toBe(2)
    })

    it('when the session expires while typing', async () => {
      const booked = await app.countEntries()
      const page = await app.open('/home', { as: people.worker })
      const book = await enter(page, way)
      // The entry itself must be the request that finds the session expired.
      await page.waitForLoadState('networkidle')
      await expireSignIn(page)
      await book.click()
      // `commit` doesn't wait for the page to load, so the wait for the short message starts in
      // time.
      await page.waitForURL('**/login', { waitUntil: 'commit' })
      await waitForToast(page, '登录已过期，请重新登录')
      expect(await booked()).toBe(0)

      await Promise.all([accepted(page), signInAgain(page)])
      expect(await booked()).toBe(1)
    })
  },
)

it('keeps a typed entry when another request finds the session expired', async () => {
  const booked = await app.countEntries()
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const page = await app.open('/home', {
    as: people.worker,
    // This request is held until the session has ended, so that it finds the expired session
    // before the entry is sent. The page then only warns, and the form stays open for `book`.
    before: (page) => page.route('**/share/status', (route) => released.then(() => route.continue())),
  })
  const book = await enter(page, 'piece')
  await expireSignIn(page)
  release()
  await waitForToast(page, '登录已过期，填好保存后请重新登录')
  await book.click()
  await page.waitForURL('**/login', { waitUntil: 'commit' })
  await waitForToast(page, '登录已过期，请重新登录')
  await Promise.all([accepted(page), signInAgain(page)])
  expect(await booked()).toBe(1)
})

it('shows weighed work in kilograms from the price to the monthly report', async () => {
  const page = await app.open('/product-manage', { as: people.worker })
  await button(page, '新增').click()
  await page.getByLabel('产品名').fill('碎布')
  await page.getByLabel('单价(元)').fill('2.4')
  await page.getByRole('tab', { name: '按重量' }).click()
  await button(page, '保存').click()
  await page.getByText('单价 ¥2.40/kg · 重量计件').waitFor()
  const { list } = await app.request<{ list: { id: number; product_name: string }[] }>(
    people.worker,
    '/independent/products',
  )
  const { id: product_id } = list.find(({ product_name }) => product_name === '碎布')!
  const weighed = { product_id, gross_weight: 14.35, tare_weight: 2, work_date: todayIsoDate() }
  await app.request(people.worker, '/independent/records', weighed)
  await page.goto(`${app.url}/reports`)
  await page.getByText('12.35kg · ¥2.40元/kg').waitFor()
})

it("asks to sign in again for changes that can't be queued", async () => {
  const page = await app.open('/product-manage', { as: people.worker })
  await button(page, '新增').click()
  await page.getByLabel('产品名').fill('新轴套')
  await page.getByLabel('单价(元)').fill('2.6')
  await expireSignIn(page)
  await button(page, '保存').click()
  await page.waitForURL('**/login', { waitUntil: 'commit' })
})

// Both answers leave the entry in the queue, but the message differs. The HTML page is treated
// like a lost connection, while the JSON with code 503 is reported as a busy service.
it.each([
  ['a proxy’s page', { status: 403, body: '<h1>Forbidden</h1>' }, KEPT_OFFLINE_TEXT],
  ['a fault of the service', { status: 503, json: { code: 503, message: '服务维护中' } }, SERVICE_BUSY_TEXT],
])(
  'queues an entry after %s, and sends it after a later response, without a restart',
  async (_, response, text) => {
    const booked = await app.countEntries()
    const page = await app.open('/home', { as: people.worker })
    await page.clock.install()
    await page.route(RECORDS, (route) => route.fulfill(response), { times: 1 })
    await (await enter(page, 'piece')).click()
    await waitForToast(page, text)
    expect(await booked()).toBe(0)

    // The page's clock, installed before the entry was sent, jumps ahead without a real wait. The
    // click then gives the page a reason to contact the service, and the response has to set off
    // the queue.
    await page.clock.fastForward(31_000)
    await Promise.all([accepted(page), button(page, '查看今日记工流水').click()])
    expect(await booked()).toBe(1)
  },
)

it('sends an entry that a busy service refused when the user returns to the page', async () => {
  const booked = await app.countEntries()
  const page = await app.open('/home', { as: people.worker })
  await page.route(RECORDS, (route) => route.abort(), { times: 1 })
  await (await enter(page, 'daily')).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  const back = () => page.evaluate(() => void document.dispatchEvent(new Event('visibilitychange')))
  await Promise.all([accepted(page), back()])
  expect(await booked()).toBe(1)
})

it('lists queued entries offline, described as they were entered', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.waitForLoadState('networkidle')
  await page.context().setOffline(true)
  for (const way of ['piece', 'overtime'] as const) {
    await (await enter(page, way)).click()
    await sheet(page).waitFor({ state: 'hidden' })
  }
  await button(page, '查看未入账').click()
  const day = shortDayText(new Date())
  await page.getByText(`加班 · ${day} · ¥88.80元`).waitFor()
  await page.getByText(`计件 · ${day} · 轴套精车 20件 · ¥52.00元`).waitFor()
})

it('marks figures without the latest entry as old when the signal is weak', async () => {
  const page = await app.open('/home', { as: people.worker })
  const book = await enter(page, 'piece')
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route('**/independent/stats*', async (route) => {
    await released
    await route.continue()
  })
  await book.click()
  await sheet(page).waitFor({ state: 'hidden' })
  const updating = page.locator('.home[aria-busy="true"]')
  await updating.waitFor()
  release()
  // The locator includes `aria-busy`, so `detached` means that the mark is gone, not the page.
  await updating.waitFor({ state: 'detached' })
  await page.getByText(`今日已记 ${(await today()).today_count} 笔`).waitFor()
})

it('opens the form from its address at once, and only once', async () => {
  const page = await app.open('/user-agreement.html', { as: people.worker })
  // This handler never answers, so the form has to open without the figures. Another page is
  // opened first because the route must exist before the home page asks for them.
  await page.route('**/independent/stats*', () => undefined)
  await page.goto(`${app.url}/home?record=1`)
  await sheet(page).waitFor()
  await button(page, '关闭').click()
  await sheet(page).waitFor({ state: 'detached' })
  await page.unroute('**/independent/stats*')
  await waitForClosedOverlay(page)
  await page.reload()
  await button(page, '打开记账').click()
  await page.waitForURL('**/bookkeeping')
  await page.evaluate(() => history.back())
  await button(page, '打开记账').waitFor()
  // `count()` doesn't wait, so the button on the home page is awaited first. A form that opened
  // again from the old address would be counted here.
  expect(await sheet(page).count()).toBe(0)
})

it('closes the picker first, then the form, when going back', async () => {
  const page = await app.open('/home?record=1', { as: people.worker })
  const back = () => page.evaluate(() => history.back())
  await button(page, /^产品/).click()
  const picker = page.getByRole('dialog', { name: '选择产品' })
  await picker.waitFor()
  await back()
  await picker.waitFor({ state: 'hidden' })
  await sheet(page).waitFor()
  await back()
  await sheet(page).waitFor({ state: 'hidden' })
})

it('shows the new day on a page left open overnight', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.getByText('今日工资').waitFor()
  const figuresRequested = page.waitForRequest('**/api/independent/stats*')
  // Moves the page's clock on by one day, 86,400,000 ms. The wait for the request is already in
  // place, because the event can set it off at once.
  await page.clock.setFixedTime(Date.now() + 86_400_000)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await figuresRequested
})
