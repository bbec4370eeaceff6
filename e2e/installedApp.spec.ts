/*
 * Tests the application as it lives on a phone: kept by the service worker, opened without a
 * connection, started from the home screen, signed in by a mini-program's ticket and replaced by a
 * new release. The offline tests load a page with a connection, wait until what they need is
 * stored, cut the connection, and then use or reopen the application in the same browser context.
 * All tests share one temporary copy of the build.
 */
import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BrowserContext, Page, Route } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { addPolicy } from '../scripts/securityPolicy'
import { demoSmsCode } from '../service/settings'
import { todayIsoDate } from '../src/core/format/dates'
import { button, KEPT_OFFLINE_TEXT, PASSWORD, people, signOut, waitForToast, useApp } from './support'

const OFFLINE = '当前无网络，恢复后将自动上传'

/** A copy of the build, because one test publishes a new release. */
const outDir = mkdtempSync(join(tmpdir(), 'kelvra-installed-'))
// Needs a finished build in dist under the working directory. This runs as soon as the file is
// loaded, before the tests.
cpSync('dist', outDir, { recursive: true })
afterAll(() => rmSync(outDir, { recursive: true, force: true }))

const app = useApp({ outDir })
/** Allows the service worker, and with it the page cache. */
const context = { serviceWorkers: 'allow' } as const

/** Reloads the page, because one loaded before the service worker started isn't cached. */
async function fillPageCache(page: Page) {
  // An active worker isn't enough: only a page that has a controller sends its requests through
  // it. The reload then passes the page's files through the worker, and networkidle waits until
  // they have arrived.
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
  await page.reload({ waitUntil: 'networkidle' })
}

/** Emulated browsers report a connection again after a reload; real phones don't. */
async function loseConnection(phone: BrowserContext) {
  // The script runs in every document loaded later in this context and isn't taken back, so tests
  // that reconnect use setOffline alone.
  await phone.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: false }))
  await phone.setOffline(true)
}

async function signIn(page: Page, phone: string) {
  await page.getByLabel('工号 / 手机号').fill(phone)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  await button(page, '登 录').click()
}

const tab = (page: Page, name: string) => page.getByRole('navigation').getByText(name, { exact: true })
/**
 * Waits for the wages first, so that the amounts aren't read from an unfinished page. Returns them
 * in the order of the page, as texts such as ¥1,234.50.
 */
const figures = async (page: Page) => {
  await page.getByText('今日工资').waitFor()
  return (await page.getByRole('main').innerText()).match(/¥[\d,.]+/g)
}

it('starts offline on the last page with the last known figures, marked as old', async () => {
  const page = await app.open('/home', { as: people.worker, context })
  await fillPageCache(page)
  const lastKnown = await figures(page)
  await tab(page, '我的').click()
  await page.waitForURL('**/mine')
  // Closing the page before its requests have ended could leave it without a copy for the start
  // offline.
  await page.waitForLoadState('networkidle')
  await page.close()

  await loseConnection(page.context())
  const restarted = await page.context().newPage()
  await restarted.goto(`${app.url}/mine`)
  await restarted.getByText(OFFLINE).waitFor()
  await tab(restarted, '记工').click()
  expect(await figures(restarted)).toEqual(lastKnown)
})

interface Day {
  who: keyof typeof people
  record: (page: Page) => Promise<void>
  /** Who sees the record, and on which page. */
  seen: { by: string; at: string }
}
const days: Day[] = [
  {
    who: 'worker',
    async record(page) {
      await button(page, '记 工').click()
      await button(page, /^产品/).click()
      await button(page, '轴套精车').click()
      // An unusual quantity, by which the record is found among the others later.
      await page.getByLabel('数量').fill('4321')
      await button(page, '记工').click()
    },
    seen: { by: people.worker, at: '/independent/records' },
  },
  {
    who: 'factoryWorker',
    async record(page) {
      await button(page, '报 工').click()
      await page.getByRole('group', { name: '常用产品' }).getByRole('button').first().click()
      // No field is chosen first: picking the product must move the focus to the quantity.
      await page.keyboard.type('4321')
      await button(page, '提交报工').click()
    },
    seen: { by: people.boss, at: `/factory/records?work_date=${todayIsoDate()}&pageSize=200` },
  },
]

// Runs once for an independent worker and once for a factory worker, who report in different forms
// and whose records are read at different addresses.
it.each(days)(
  'books offline work of the $who once on a newly signed-in phone',
  async ({ who, record, seen }) => {
    const page = await app.open('/login', { context, consent: false })
    await button(page, '同意并继续').click()
    await signIn(page, people[who])
    // Matches both /home and /factory/worker-home.
    await page.waitForURL(/home/)
    await page.waitForLoadState('networkidle')

    await page.context().setOffline(true)
    // Reloading without a connection proves that the application itself was stored during the
    // first sign-in.
    await page.reload()
    await record(page)
    await waitForToast(page, KEPT_OFFLINE_TEXT)
    await page.context().setOffline(false)
    await waitForToast(page, '已入账')
    const { list } = await app.request<{ list: { quantity: number }[] }>(seen.by, seen.at)
    expect(list.filter(({ quantity }) => quantity === 4321)).toHaveLength(1)
  },
)

/** How many files of the application, of those that this page has loaded, have no copy yet. */
const countMissingCopies = (page: Page) =>
  page.evaluate(async () => {
    // The browser's own list of what the page has loaded. The start page is added by hand, as a
    // document isn't among its own resources.
    const loaded = performance.getEntriesByType('resource').map(({ name }) => name)
    const files = ['/', ...loaded.filter((address) => /\.(js|css)$/.test(address))]
    // Ignoring Vary finds a copy also if the request headers differ from those it was stored with.
    const copies = await Promise.all(files.map((file) => caches.match(file, { ignoreVary: true })))
    return copies.filter((copy) => !copy).length
  })

/** The application as it opens without a connection after this page. */
async function reopenOffline(page: Page) {
  // Not waitForFunction: it takes the promise of an async function for a result.
  await expect.poll(() => countMissingCopies(page)).toBe(0)
  await page.waitForLoadState('networkidle')
  await page.close()
  await loseConnection(page.context())
  const restarted = await page.context().newPage()
  await restarted.goto(app.url)
  return restarted
}

it('opens offline after a first visit that created an account, or none', async () => {
  const visit = () => app.open('/register', { context, consent: false })
  const [stranger, page] = [await visit(), await visit()]
  await button(stranger, '同意并继续').click()
  await button(await reopenOffline(stranger), '登 录').waitFor()

  await button(page, '同意并继续').click()
  await page.getByLabel('显示名').fill('小钱')
  await page.getByLabel('手机号').fill('13911112222')
  await button(page, '获取验证码').click()
  await waitForToast(page, '验证码已发送')
  await page.getByLabel('验证码', { exact: true }).fill(demoSmsCode())
  await page.getByLabel('密码', { exact: true }).fill('jigong2027')
  await page.getByLabel(/我已阅读并同意/).check()
  await button(page, '创建账号').click()
  await page.getByText('今日工资').waitFor()
  await page.waitForFunction(() => sessionStorage.getItem('day_ahead'))
  await page.context().setOffline(true)
  await tab(page, '账本').click()
  await page.getByText('最近流水').waitFor()
  await tab(page, '记工').click()
  // The connection is back before the application is reopened, since reopenOffline first waits for
  // missing copies.
  await page.context().setOffline(false)
  const restarted = await reopenOffline(page)
  await restarted.getByText('今日工资').waitFor()
  await restarted.getByText('小钱').waitFor()
})

it('opens offline even if the page cache started before the first page was loaded', async () => {
  const page = await app.open('/login', {
    context,
    before: (page) =>
      page.route('**/assets/sign-in*', async (route) => {
        // Holds back the sign-in files until the service worker controls the page, so that they
        // are loaded after it has started.
        await page.waitForFunction(() => navigator.serviceWorker.controller)
        await route.continue()
      }),
  })
  await button(page, '登 录').waitFor()
  await button(await reopenOffline(page), '登 录').waitFor()
})

it('offers a worker offline all pages of the day, including those not opened before', async () => {
  const page = await app.open('/factory/worker-home', { as: people.factoryWorker, context })
  // The pages below are opened for the first time without a connection, so the page must have set
  // this key before the connection is cut.
  await page.waitForFunction(() => sessionStorage.getItem('day_ahead'))
  await loseConnection(page.context())
  await tab(page, '账本').click()
  await page.getByText('最近流水').waitFor()
  await tab(page, '首页').click()
  for (const [name, content] of [
    ['打卡考勤', '迟到宽限'],
    ['借支申请', '孩子交学费'],
    ['交接班', /^共 ?\d+ ?条/],
  ] as const) {
    await button(page, name).click()
    await page.getByText(content).waitFor()
    await page.goBack()
  }
  await button(page, /^更多功能/).click()
  await button(page, '👥 集体上报').click()
  await page.getByText(/共 \d+ 人将同步同一数量/).waitFor()
})

it("lets the boss enter a worker's output offline, even for the first time", async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss, context })
  await page.waitForFunction(() => sessionStorage.getItem('day_ahead'))
  await loseConnection(page.context())
  await button(page, '记一笔').click()
  await button(page, /^选择员工/).click()
  await button(page, /^王大勇/).click()
  await button(page, /^产品：/).click()
  await button(page, /^加厚角码/)
    .first()
    .click()
  await page.getByLabel('数量').fill('8')
  await button(page, '提交产量').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
})

it('can be installed on the home screen, and opens from there as an app', async () => {
  const page = await app.open('/help', { as: people.worker, context, installable: true })
  await page.addInitScript(() => {
    // The result is read one turn later, because the application's own listeners run after this
    // one and may still prevent the prompt.
    const isPromptPrevented = new Promise((resolve) =>
      addEventListener('beforeinstallprompt', (offer) => setTimeout(() => resolve(offer.defaultPrevented))),
    )
    Object.assign(window, { isPromptPrevented })
  })
  await page.goto(`${app.url}/home`)
  // Given as text, since TypeScript doesn't know the property; evaluate waits for the promise.
  expect(await page.evaluate('isPromptPrevented')).toBe(true)
  const browser = await page.context().newCDPSession(page)
  expect(await browser.send('Page.getInstallabilityErrors')).toEqual({ installabilityErrors: [] })

  // The browser finds the application by this id, which has to agree with the one from its
  // manifest.
  const manifestId = `${app.url}/home`
  await browser.send('PWA.install', { manifestId, installUrlOrBundleUrl: page.url() })
  await browser.send('PWA.changeAppUserSettings', { manifestId, displayMode: 'standalone' })
  // Waiting starts before the launch, so that the new window can't be missed.
  const opened = page.context().waitForEvent('page')
  await browser.send('PWA.launch', { manifestId })
  const window = await opened
  expect(await window.evaluate(() => matchMedia('(display-mode: standalone)').matches)).toBe(true)
  await window.getByText('今日工资').waitFor()
  await page.context().close()
})

it('shows the next user of the phone nothing from the previous one', async () => {
  const page = await app.open('/home', { as: people.worker, context })
  await fillPageCache(page)
  const { user } = await app.signIn(people.worker)
  const name = String(user.nickname)
  // Seeing the name here gives its absence at the end a meaning.
  await page.getByText(name).waitFor()
  await tab(page, '我的').click()
  await signOut(page)

  await signIn(page, people.operator)
  await page.waitForURL('**/home')
  await page.waitForLoadState('networkidle')

  await loseConnection(page.context())
  await page.reload()
  await page.getByText(OFFLINE).waitFor()
  const storedTexts = await page.evaluate(async () => {
    const texts = [document.body.innerText, JSON.stringify({ ...localStorage, ...sessionStorage })]
    // Searches the full text of each stored response in every cache, not only what the page shows.
    for (const cache of await caches.keys()) {
      const store = await caches.open(cache)
      for (const response of await store.matchAll()) texts.push(await response.text())
    }
    return texts.join('\n')
  })
  // Finding the present user's number shows that the search reaches real data; otherwise empty
  // stores would pass the two checks below.
  expect(storedTexts).toContain(people.operator)
  expect(storedTexts).not.toContain(name)
  expect(storedTexts).not.toContain(people.worker)
})

/** A one-time ticket that a mini-program passes to the page for its signed-in user. */
async function ticketOf(phone: string) {
  const { token } = await app.signIn(phone)
  const created = await fetch(`${app.url}/api/independent/mp-session/create`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
  })
  return ((await created.json()) as { data: { ticket: string } }).data.ticket
}

/** Opens the application for the first time, from inside a mini-program. */
async function openWithTicket(ticket: string) {
  const page = await app.open(`/login?mp_env=1&mp_ticket=${ticket}`, { consent: false })
  await page.getByRole('button', { name: '同意并继续' }).click()
  return page
}

it("signs in with a mini-program's ticket, also after asking for consent", async () => {
  const page = await openWithTicket(await ticketOf(people.worker))
  // The full address is compared, so the ticket must be gone from it.
  await page.waitForURL(`${app.url}/home`)
})

it('shows nothing from the previous user while a ticket signs in another one', async () => {
  const page = await app.open('/help', { as: people.worker, context: { userAgent: 'miniProgram' } })
  // The handler keeps the request without answering, so the exchange stands still until the test
  // continues it.
  const exchangeRequested = new Promise<Route>((resolve) => page.route('**/mp-session/exchange', resolve))
  await page.goto(`${app.url}/home?mp_ticket=${await ticketOf(people.operator)}`)
  const exchange = await exchangeRequested
  // An empty page would pass the next check even before the application has started, so a text in
  // the announcer is awaited first.
  await page.waitForFunction(() => document.getElementById('route-announcer')?.textContent)
  expect(await page.getByRole('main').innerText()).toBe('')
  await exchange.continue()
  const { user } = await app.signIn(people.operator)
  await page.getByText(String(user.nickname)).waitFor()

  // The mini-program itself isn't available here.
  await tab(page, '我的').click()
  await signOut(page)
  await page.waitForURL('**/login')
})

it('ignores a ticket in an ordinary browser', async () => {
  const page = await app.open('/help', { as: people.worker })
  // Though mp_env=1 claims a mini-program, the worker's session goes on and both parameters are
  // taken out of the address.
  await page.goto(`${app.url}/home?mp_env=1&mp_ticket=${await ticketOf(people.operator)}`)
  const { user } = await app.signIn(people.worker)
  await page.getByText(String(user.nickname)).waitFor()
  expect(page.url()).toBe(`${app.url}/home`)
})

it("keeps the session when a ticket is invalid, and doesn't try it again", async () => {
  const page = await app.open('/help', { as: people.worker, context: { userAgent: 'miniProgram' } })
  let tries = 0
  await page.route('**/mp-session/exchange', (route) => (tries++, route.abort()))
  await page.goto(`${app.url}/home?mp_ticket=lost`)
  await page.getByText('今日工资').waitFor()
  // The reload must not bring the ticket back: two page loads, but one attempt.
  await page.reload()
  await page.getByText('今日工资').waitFor()
  expect(tries).toBe(1)
})

it('removes a used ticket from the address', async () => {
  const page = await openWithTicket('spent')
  await page.waitForURL(`${app.url}/login`)
  await page.getByText('立即注册').click()
  await page.waitForURL('**/register')
  // Going back must reach the address without the ticket, so the one with it mustn't remain in the
  // history.
  await page.goBack()
  await page.waitForURL(`${app.url}/login`)
})

/** Publishes the same application under new file names, and removes the old files. */
function publishRelease() {
  renameSync(join(outDir, 'assets'), join(outDir, 'release2'))
  const texts = readdirSync(outDir, { recursive: true, encoding: 'utf8' }).filter((file) =>
    /\.(js|css|html)$/.test(file),
  )
  for (const file of texts) {
    const path = join(outDir, file)
    const text = readFileSync(path, 'utf8').replaceAll('assets/', 'release2/')
    // The old policy contains the hashes of the old scripts.
    const page = text.replace(/<meta http-equiv="Content-Security-Policy"[^>]*>/, '')
    // Only HTML files get a policy, which is worked out from the text with the new paths.
    writeFileSync(path, file.endsWith('.html') ? addPolicy(page) : text)
  }
}

// The renamed files aren't put back, so tests that rely on the assets folder, such as the one that
// holds back the sign-in files, have to run before this one.
it('reloads an open page once after a new release', async () => {
  const page = await app.open('/home', { as: people.worker, context })
  await fillPageCache(page)
  let loads = 0
  // Counting starts after the reload in fillPageCache, so only the one that follows the release is
  // counted.
  page.on('load', () => loads++)
  publishRelease()
  const reloaded = page.waitForEvent('load')
  // The first press ends in a reload instead of the bookkeeping page; the second one, in the new
  // release, opens it.
  await button(page, '打开记账').click()
  await reloaded
  await button(page, '打开记账').click()
  await page.waitForURL('**/bookkeeping')
  await page.waitForLoadState('networkidle')
  expect(loads).toBe(1)
})
