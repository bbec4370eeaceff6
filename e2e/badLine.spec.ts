/*
 * Tests how the app behaves on slow, broken or intercepted connections. Requests from the browser
 * pass through `onTheWay`, which a test replaces to delay, drop or answer them, while `setOffline`
 * cuts the connection in the browser itself. Tests about cached figures allow the service worker
 * and must wait until it controls the page before they disturb anything. Held requests are
 * collected as functions, so that a test decides when they arrive or fail. What counts is the
 * outcome for the user: figures are current, marked as old or absent, and saved entries aren't
 * reported as failed.
 */
import type { Page } from 'playwright-core'
import type { Connect } from 'vite'
import { beforeEach, expect, it } from 'vitest'
import {
  button,
  enterOvertime,
  people,
  signOut,
  waitForToast,
  unreadToasts,
  useApp,
  writeUrlPattern,
} from './support'

/** Handles requests between the phone and the service. At first, it passes them all on. */
let onTheWay: Connect.NextHandleFunction
// Runs before each test, so a handler that drops or holds requests doesn't carry over into the
// next one.
beforeEach(() => {
  onTheWay = (_request, _response, next) => next()
})

/**
 * The extra function looks up `onTheWay` at each request. Passing the variable itself would hand
 * over its current value, which is still undefined here, and later replacements would have no
 * effect.
 */
const app = useApp({ onTheWay: (...exchange) => onTheWay(...exchange) })
/** Allows the service worker, and with it the page cache. */
const context = { serviceWorkers: 'allow' } as const

/**
 * Requests made before the worker controls the page bypass it, so tests that need cached figures
 * load the page again after this.
 */
const waitForPageCache = (page: Page) =>
  page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')

/**
 * Takes the first amount after the label, such as "1,234.50", and gives undefined when there is
 * none. Callers use that to tell missing wages from a wage of 0.
 */
const wagesToday = async (page: Page) =>
  /今日工资[^¥]*¥([\d,.]+)/.exec(await page.getByRole('main').innerText())?.[1]

it('shows wages including the latest record when each response takes four seconds', async () => {
  const page = await app.open('/help', { as: people.worker, context })
  await waitForPageCache(page)
  // Delays just the data. Scripts and pages pass at once, so the wait is for the figures and not
  // for the application.
  onTheWay = ({ url }, _response, next) => void setTimeout(next, url?.startsWith('/api/') ? 4000 : 0)
  await page.goto(`${app.url}/home`)
  await expect.poll(() => wagesToday(page)).toBeDefined()
  // `Number` can't read a thousands separator. One is removed, which is enough below a million.
  const before = Number((await wagesToday(page))!.replace(',', ''))
  await enterOvertime(page)
  // While no wage is shown, the value is NaN, which is close to nothing, so polling continues
  // until the new sum appears.
  await expect.poll(async () => Number((await wagesToday(page))?.replace(',', ''))).toBeCloseTo(before + 88.8)
})

it('keeps the application and the last known wages behind a Wi-Fi login page', async () => {
  const page = await app.open('/home', { as: people.worker, context })
  await waitForPageCache(page)
  // Waits until the network is quiet, so the figures have arrived through the worker before they
  // are remembered.
  await page.reload({ waitUntil: 'networkidle' })
  const lastKnown = await wagesToday(page)

  // Answers each request with a successful HTML page, data requests included, as a Wi-Fi login
  // does. Nothing in the response marks it as an error.
  onTheWay = (_request, response) => {
    response.setHeader('Content-Type', 'text/html')
    response.end('<h1>Log in to this Wi-Fi</h1>')
  }
  await page.reload()
  await page.getByText('Log in to this Wi-Fi').waitFor()
  // Without a connection, the page must come from the cache. If the login page had been stored in
  // place of the application or its data, it would show up now.
  await page.context().setOffline(true)
  await page.reload()
  await expect.poll(() => wagesToday(page)).toBe(lastKnown)
})

/** Opens a page whose figures were cached while there was a connection. */
async function openCached(path: string) {
  const page = await app.open(path, { as: people.worker, context })
  await waitForPageCache(page)
  // The first load may have bypassed the worker. This one goes through it and fills the cache.
  await page.reload({ waitUntil: 'networkidle' })
  return page
}
const OLD = /网络不稳，这是 .* 的数据/

it.each([
  ['the ledger', '/records'],
  ['the bill', '/bill'],
  ['the home page', '/home'],
])('marks the figures of %s as old until the connection is back', async (_, path) => {
  const page = await openCached(path)
  await expect.poll(() => page.getByText(OLD).count()).toBe(0)
  await page.context().setOffline(true)
  await page.reload()
  await page.getByText(OLD).waitFor()
  await page.context().setOffline(false)
  // There is no reload here: the page has to notice the connection and replace the figures by
  // itself.
  await page.getByText(OLD).waitFor({ state: 'detached' })
})

it('replaces old figures when the late response arrives', async () => {
  const page = await openCached('/records')
  // Saved directly at the service, so the page's cache doesn't know of it. The Swedish locale
  // writes dates as year-month-day, and the time zone makes it the day in China. 27_150 cents are
  // the 271.50 looked for below.
  await app.request(people.worker, '/independent/records', {
    work_date: new Date().toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' }),
    settlement_mode: 'daily',
    input_mode: 'direct',
    amount_cents: 27_150,
  })
  let respond = () => {}
  const isAnswered = new Promise<void>((resolve) => (respond = resolve))
  onTheWay = ({ url }, _response, next) =>
    void (url?.startsWith('/api/') ? isAnswered.then(() => next()) : next())
  await page.reload()
  await page.getByText(OLD).waitFor()
  // While the response is held, the old figures are shown with their mark and without the new
  // record.
  expect(await page.getByText('271.50').count()).toBe(0)
  respond()
  await page.getByText('271.50').first().waitFor()
  expect(await page.getByText(OLD).count()).toBe(0)
})

it("doesn't show yesterday's wage as today's without a connection", async () => {
  const page = await openCached('/home')
  expect(await wagesToday(page)).toBeDefined()
  await page.context().setOffline(true)
  // Moves the clock of the page by a day but not that of the service. The cached wage then belongs
  // to yesterday.
  await page.clock.setFixedTime(Date.now() + 24 * 3600_000)
  await page.reload()
  await page.getByText('网络不稳，工资数据加载失败').waitFor()
  expect(await wagesToday(page)).toBeUndefined()
})

it('discards figures that arrive after signing out', async () => {
  const page = await app.open('/help', { as: people.worker, context })
  await waitForPageCache(page)
  const delayedResponses: Array<() => Promise<unknown>> = []
  onTheWay = ({ url }, response, next) => {
    if (!url?.includes('/stats')) return next()
    // Listens for the end of the response before letting the request go on, so that it can't be
    // missed. Nothing is sent until the stored function is called.
    delayedResponses.push(() => new Promise((resolve) => (response.on('finish', resolve), next())))
  }
  await page.goto(`${app.url}/home`)
  await page.getByRole('navigation').getByText('我的', { exact: true }).click()
  await signOut(page)
  await page.getByLabel('工号 / 手机号').waitFor()
  // If no figures had been requested before signing out, none could arrive late, and the test
  // would prove nothing.
  expect(delayedResponses).not.toHaveLength(0)
  await Promise.all(delayedResponses.map((respond) => respond()))

  // Once this file is cached, so are all earlier ones.
  const isStored = () =>
    page.evaluate(async () => {
      await fetch('/manifest-boss.json')
      return Boolean(await caches.match('/manifest-boss.json'))
    })
  await expect.poll(isStored).toBe(true)
  // Looks just at the caches for data. Returning the addresses rather than a count lets a failure
  // show what was left behind.
  const cachedUrls = await page.evaluate(async () => {
    const names = (await caches.keys()).filter((name) => name.startsWith('tlx-api-'))
    const stores = await Promise.all(names.map((name) => caches.open(name)))
    return (await Promise.all(stores.map((store) => store.keys()))).flat().map(({ url }) => url)
  })
  expect(cachedUrls).toEqual([])
})

it.each([
  ['a worker', people.worker, '/independent/stats?today'],
  ['a factory’s worker', people.factoryWorker, '/factory/salaries/preview'],
  ['a boss', people.boss, '/factory/dashboard?'],
])('requests the figures of %s once, while the application is still loading', async (_, as, path) => {
  const requests: string[] = []
  onTheWay = ({ url = '' }, _response, next) => {
    if (url.startsWith(`/api${path}`)) requests.push(url)
    // Holds back the start script until the figures have been requested, checking every 20 ms. If
    // that script were the one to request them, the page would never start and the test would time
    // out.
    const waitForRequest = () => (requests.length ? next() : setTimeout(waitForRequest, 20))
    if (url.includes('/assets/start')) waitForRequest()
    else next()
  }
  const page = await app.open('/', { as })
  await page.getByRole('main').getByText('¥').first().waitFor()
  // A second request could follow after the amount appears, so the count waits for a quiet
  // network.
  await page.waitForLoadState('networkidle')
  expect(requests).toHaveLength(1)
})

it.each([
  ['work', people.worker, '/home', '记 工', 'HomeRecordPopup'],
  ['output', people.factoryWorker, '/factory/worker-home', '报 工', 'QuickReportSheet'],
])('says that the form for %s is loading, and then opens it by itself', async (...journey) => {
  const [, as, path, start, file] = journey
  const pendingRequests: (() => void)[] = []
  onTheWay = ({ url }, { socket }, next) => {
    // Holds the request for the form's code. The stored function cuts its connection, which the
    // browser sees as a network failure.
    if (url?.includes(file)) pendingRequests.push(() => socket?.destroy())
    else next()
  }
  const page = await app.open(path, { as })
  await button(page, start).click()
  await waitForToast(page, '正在打开，请稍等')
  await expect.poll(() => pendingRequests.length).toBeGreaterThan(0)

  // The pending requests fail, then the connection works again.
  await page.context().setOffline(true)
  // The browser is offline by now, so an immediate retry fails as well. The handler is replaced
  // before the connection returns, so that later requests pass.
  pendingRequests.forEach((lose) => lose())
  onTheWay = (_request, _response, next) => next()
  await page.context().setOffline(false)
  // The button isn't pressed again: the earlier press must still open the form.
  await page.getByLabel('数量').waitFor()
  expect(await page.getByText('正在打开，请稍等').count()).toBe(0)
})

it('asks once before signing out when the user goes back from the home page, even if the question loads late', async () => {
  const opener = await app.open('/help', { as: people.worker })
  const delayedRequests: (() => void)[] = []
  onTheWay = ({ url }, _response, next) =>
    void (url?.includes('/assets/controls') ? delayedRequests.push(next) : next())
  // Only a new window has no page to go back to.
  const opened = opener.waitForEvent('popup')
  await opener.evaluate(() => void window.open('/home'))
  const page = await opened
  await page.getByText('今日工资').click()
  // Goes back twice while the code for the question is held. Both must lead to a single question
  // once it arrives.
  await page.goBack()
  await page.goBack()
  await expect.poll(() => delayedRequests.length).toBeGreaterThan(0)
  // Replaced before the held requests are released, so requests that follow from them aren't held
  // again.
  onTheWay = (_request, _response, next) => next()
  delayedRequests.forEach((arrive) => arrive())

  const question = page.getByRole('dialog', { name: '确认退出' })
  await question.getByRole('button', { name: '取消' }).click()
  // A second question would still match and keep this from succeeding.
  await question.waitFor({ state: 'detached' })
  // Cancelling must not switch the question off: going back once more asks again.
  await page.goBack()
  await question.getByRole('button', { name: '确定' }).click()
  await page.waitForURL('**/login')
})

it('shows missing figures as missing, not as 0, and loads them again on request', async () => {
  const stats = '**/api/factory/borrowing-requests/stats'
  const page = await app.open('/factory/borrowing', {
    as: people.boss,
    before: (page) => page.route(stats, (route) => route.abort()),
  })
  const sum = page.getByRole('region', { name: '待批金额' })
  await sum.getByText('数字没有加载出来').waitFor()
  // No amount at all may be shown, since ¥0 would read as a real figure.
  expect(await sum.getByText('¥').count()).toBe(0)
  await page.unroute(stats)
  await button(page, '重新加载').click()
  await sum.getByText('¥').waitFor()
})

/**
 * Like the other entry functions below, it ends with the submitting click and leaves the result to
 * the caller. Names such as 仓库 are matched by their beginning, as the rest of the button can
 * change.
 */
const receiveGoods = async (page: Page) => {
  await page.getByRole('tab', { name: '入库/出库' }).click()
  await button(page, /^仓库：/).click()
  await button(page, '原材料仓').click()
  await button(page, /^物料：/).click()
  await button(page, '磁铁').click()
  await page.getByLabel('数量').fill('50')
  await button(page, '提交').click()
}
const lend = async (page: Page) => {
  await button(page, '新增记录').click()
  await page.getByLabel('对方').fill('小李')
  await page.getByLabel('金额').fill('1500')
  await button(page, '保存').click()
}
const buy = async (page: Page) => {
  await button(page, '录入采购').click()
  await button(page, /^原材料/).click()
  await button(page, '铆钉').click()
  await button(page, /^供货商/).click()
  await button(page, '鑫源钢材').click()
  await page.getByLabel('数量', { exact: true }).fill('100')
  await page.getByLabel('单价').fill('0.03')
  await page.getByRole('tab', { name: '赊账' }).click()
  await button(page, '确认录入').click()
}
const postNotice = async (page: Page) => {
  await button(page, '发布新公告').click()
  await page.getByLabel('标题').fill('明早停电')
  await page.getByLabel('内容').fill('八点半到岗。')
  await button(page, '发布公告').click()
}

// Each row gives the account, the page, the address that is written to, the steps, the success
// message and a text found after reloading. `as const` keeps the rows as tuples, so that each
// parameter has its own type.
it.each([
  ['overtime', people.worker, '/home', '/independent/records', enterOvertime, '加班费已录入', '今日工资'],
  ['a loan', people.worker, '/borrowing', '/borrowing', lend, '新增成功', '小李'],
  [
    'stock',
    people.warehouse,
    '/factory/inventory',
    '/factory/inventory/adjust',
    receiveGoods,
    '入库成功',
    '磁铁',
  ],
  ['a purchase', people.boss, '/factory/purchases', '/factory/purchases', buy, '录入成功', '铆钉'],
  ['a notice', people.boss, '/factory/announce', '/factory/announce', postNotice, '公告发布成功', '明早停电'],
] as const)(
  'reports only the saved entry when the connection is lost right after %s',
  async (_, as, path, address, enter, successText, entryText) => {
    let isLost = false
    onTheWay = ({ url = '', method, socket }, response, next) => {
      if (isLost && url.startsWith('/api/')) return void socket.destroy()
      // The connection is lost when the response to the saved entry has been sent, not when the
      // request comes in. The page thus learns that saving worked, but what it requests next
      // fails.
      if (method === 'POST' && writeUrlPattern(address).test(url))
        response.on('finish', () => (isLost = true))
      next()
    }
    const page = await app.open(path, { as })
    // Holds the request objects, as two requests may have the same address. An empty set after at
    // least one failure means that the page has finished trying.
    const pendingRequests = new Set<object>()
    let failedCount = 0
    page.on('request', (request) => pendingRequests.add(request))
    page.on('requestfinished', (request) => pendingRequests.delete(request))
    page.on('requestfailed', (request) => (failedCount++, pendingRequests.delete(request)))
    await enter(page)
    await waitForToast(page, successText)
    // The page checks for changes.
    await expect.poll(() => failedCount > 0 && !pendingRequests.size).toBe(true)

    isLost = false
    await page.reload()
    await page.getByText(entryText).first().waitFor()
    // The failed refresh must not appear as an error, because the user could take it for a failed
    // entry and enter it twice.
    expect(unreadToasts(page).filter((text) => text !== successText)).toEqual([])
  },
)
