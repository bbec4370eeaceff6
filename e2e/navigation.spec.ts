/*
 * Checks where links, tabs, the back arrow, the back key and reloads take a user, and how the
 * application treats consent, errors and new releases. Two views of the current page have to
 * agree: the browser's address with its history, and the router of the running application,
 * reached through its root element. `follow` moves through the router and keeps the application
 * running, while `goto` loads it anew. `arrives` waits until both views show the wanted path, so
 * the next step doesn't start in the middle of a change.
 */
import type { Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import { monthAfter, monthOf, monthText } from '../src/core/format/dates'
import { waitForClosedOverlay, people, waitForToast, useApp } from './support'

const app = useApp()

/** The element in which the application runs. */
interface Root {
  /**
   * Vue sets this property on the element when it mounts the application. Only the parts used here
   * are declared.
   */
  __vue_app__: {
    config: {
      globalProperties: { $route: { path: string }; $router: { push(to: string): Promise<unknown> } }
    }
  }
}

const pathOf = (page: Page) => new URL(page.url()).pathname
/** Waits for the page itself; after going back, its address changes first. */
const arrives = (page: Page, path: string) =>
  page.waitForFunction((wanted) => {
    // Until the application is mounted, the element or its property may be missing. The path is
    // then undefined, and the wait goes on.
    const root = document.getElementById('app') as Partial<Root> | null
    const shown = root?.__vue_app__?.config.globalProperties.$route.path
    // Neither side includes the query, so /help?x=1 counts as /help.
    return shown === wanted && location.pathname === wanted
  }, path)
const back = (page: Page) => page.getByRole('button', { name: '返回' })
/** The number of the application's pages before this one. */
const depth = (page: Page) => page.evaluate(() => history.state.position as number)

/** Opens a link, also on a page that is still loading. */
async function follow(page: Page, path: string) {
  await page.evaluate((to) => {
    const root = document.getElementById('app') as unknown as Root
    // Drops the router's result, since `evaluate` would have to copy it out of the page. A
    // navigation that was stopped or redirected therefore doesn't fail here and has to show in the
    // caller's next check.
    return root.__vue_app__.config.globalProperties.$router.push(to).then(() => undefined)
  }, path)
}

const personalTabs = ['记工', '账本', '我的']
const memberTabs = ['首页', '个人账本', '我的']

// Each row names a person, the home page, the tabs in the bar, a page this person can open, and
// one that leads back home instead.
it.each([
  ['worker', '/home', personalTabs, '/records', '/factory/staff'],
  ['boss', '/factory/dashboard', ['首页', '我的'], '/factory/staff', '/factory/bill'],
  ['factoryWorker', '/factory/worker-home', memberTabs, '/factory/worker-records', '/factory/settings'],
  ['manager', '/factory/dashboard', memberTabs, '/factory/leave', '/factory/settings'],
  ['finance', '/factory/dashboard', memberTabs, '/factory/finance', '/factory/staff'],
  ['inspector', '/factory/work', memberTabs, '/factory/quality', '/factory/worker-home'],
  ['warehouse', '/factory/work', memberTabs, '/factory/inventory', '/factory/dashboard'],
  ['director', '/factory/dashboard', memberTabs, '/factory/sales', '/factory/worker-home'],
  ['operator', '/home', personalTabs, '/admin', '/factory/dashboard'],
] as const)('opens all tabs of the %s, then leads home', async (person, home, tabs, own, closed) => {
  const page = await app.open('/', { as: people[person] })
  await arrives(page, home)
  const start = await depth(page)
  const bar = page.getByRole('navigation', { name: '主导航' })
  expect(await bar.getByRole('link').count()).toBe(tabs.length)

  // Backwards, the round ends on the first tab, which is the home page, and begins with a tab that
  // isn't open yet. `reverse` changes an array in place, so it works on a copy.
  for (const name of [...tabs].reverse()) {
    const tab = bar.getByRole('link', { name })
    await tab.click()
    await page.locator(`nav a[aria-current="page"][aria-label="${name}"]`).waitFor()
    expect(await back(page).count()).toBe(0)
  }
  expect(pathOf(page)).toBe(home)

  // Undoes whatever steps the tabs have added, one at a time, waiting for each so that none
  // overtakes the last. From depth 3 with a start of 1 it goes to 2, then 1. If the tabs added no
  // steps, the loop doesn't run.
  for (let left = await depth(page); left > start; left--) {
    await page.goBack()
    await page.waitForFunction((wanted) => history.state.position === wanted, left - 1)
  }
  expect(pathOf(page)).toBe(home)

  await page.goto(app.url + closed)
  await arrives(page, home)
  // Opened by its address and not from another page; the arrow must still lead home.
  await page.goto(app.url + own)
  await back(page).click()
  await arrives(page, home)
})

it('leads a director from the home tab to the dashboard, also after opening a page by address', async () => {
  const page = await app.open('/memo', { as: people.director })
  await page.getByRole('navigation', { name: '主导航' }).getByRole('link', { name: '首页' }).click()
  await arrives(page, '/factory/dashboard')
})

it('opens pages under common addresses, each with its own title', async () => {
  const page = await app.open('/manual', { as: people.worker })
  await page.waitForURL('**/manual/')
  expect(await page.title()).toBe('Kelvra使用说明书')
  await page.goto(`${app.url}/maintenance`)
  await page.getByRole('heading', { name: '网站维护中' }).waitFor()
  await page.goto(`${app.url}/share?ref=ab`)
  await expect.poll(() => page.title()).toBe('Kelvra')
})

it('leads to the same page with the arrow and the back key', async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss })
  await back(page).waitFor({ state: 'detached' })
  const start = await depth(page)
  await follow(page, '/factory/staff')
  await follow(page, '/factory/salary-center')
  await follow(page, '/factory/reports?group=trade')

  // The arrow and the back key take turns on the way back through three pages. The depth must end
  // where it began: an arrow that opened the earlier page as a new step would show the right page
  // but leave the history longer.
  await back(page).click()
  await arrives(page, '/factory/salary-center')
  await page.goBack()
  await arrives(page, '/factory/staff')
  await back(page).click()
  await arrives(page, '/factory/dashboard')
  expect(await depth(page)).toBe(start)
})

it('keeps the state of a tab, and opens it by its address', async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss })
  await follow(page, '/factory/audit-logs')
  const tab = (name: string) => page.getByRole('tab', { name })
  const searchField = page.getByRole('searchbox', { name: '按模块筛选' })
  await searchField.fill('公告')
  // Waits until the filter has taken effect, so the same check after changing tabs compares like
  // with like.
  await page.getByText('派工').first().waitFor({ state: 'detached' })
  await tab('同工不同酬').click()
  await searchField.waitFor({ state: 'detached' })
  await tab('审计日志').click()
  expect(await searchField.inputValue()).toBe('公告')
  expect(await page.getByText('派工').count()).toBe(0)

  await tab('同工不同酬').click()
  // A reload clears what the page held in memory, so the open tab has to be restored from
  // elsewhere.
  await page.reload()
  expect(await tab('同工不同酬').getAttribute('aria-selected')).toBe('true')
  // Several changes of tab lie behind, yet one step back must leave the page: tabs may not add
  // steps of their own.
  await page.goBack()
  await arrives(page, '/factory/dashboard')
})

describe('back with an open sheet', () => {
  const sheet = (page: Page, name: string) => page.getByRole('dialog', { name })
  const entries = (page: Page) => page.evaluate(() => history.length)
  // Builds the history the tests below rely on: /home, then /mine, with the sheet open on top.
  // `showAccount` is returned as well, so that a test can open the sheet again.
  async function openAccount() {
    const page = await app.open('/home', { as: people.worker })
    await arrives(page, '/home')
    await follow(page, '/mine')
    await arrives(page, '/mine')
    const showAccount = async () => {
      await page.getByRole('button', { name: /^用户信息/ }).click()
      await sheet(page, '用户信息').waitFor()
    }
    await showAccount()
    return { page, showAccount }
  }

  it('closes the sheet first, then leaves the page; going forward does not reopen it', async () => {
    const { page, showAccount } = await openAccount()
    await page.goBack()
    await sheet(page, '用户信息').waitFor({ state: 'detached' })
    await arrives(page, '/mine')
    await page.goForward()
    // After going forward, the current step must end up without the `overlay` mark of a sheet, so
    // that a single step back leads to /home.
    await page.waitForFunction(() => !history.state.overlay)
    await page.goBack()
    await arrives(page, '/home')
    await page.goForward()
    await arrives(page, '/mine')
    expect(await page.getByRole('dialog').count()).toBe(0)

    // Browsers skip pages without user input. That closes only the sheet, too.
    await showAccount()
    // From the open sheet, one step back is /mine and two steps are /home. The page must
    // nevertheless end up on /mine, with only the sheet closed.
    await page.evaluate(() => history.go(-2))
    await sheet(page, '用户信息').waitFor({ state: 'detached' })
    await page.waitForFunction(() => location.pathname === '/mine' && !history.state.overlay)

    // Closing it with its own button, also after a reload, leaves no step in the history.
    await showAccount()
    await sheet(page, '用户信息').getByRole('button', { name: '关闭' }).first().click()
    await sheet(page, '用户信息').waitFor({ state: 'detached' })
    await showAccount()
    await page.reload()
    await page.getByRole('button', { name: /^用户信息/ }).waitFor()
    // A single step must reach /home. A step left behind by the sheet closed with its button, or
    // by the one open during the reload, would stop at /mine.
    await page.goBack()
    await arrives(page, '/home')
  })

  it('returns from a link in the sheet to the page without the sheet', async () => {
    const { page, showAccount } = await openAccount()
    await page.getByRole('link', { name: /^设备管理/ }).click()
    await arrives(page, '/devices')
    await page.goBack()
    await arrives(page, '/mine')
    await sheet(page, '用户信息').waitFor({ state: 'detached' })
    // Returning to /mine without the sheet mustn't cut off the later step: /devices can still be
    // reached by going forward.
    await page.goForward()
    await arrives(page, '/devices')
    await page.goBack()
    await arrives(page, '/mine')

    // One sheet replaces another.
    await showAccount()
    await page.getByRole('button', { name: /^薪资方式/ }).click()
    await sheet(page, '用户信息').waitFor({ state: 'detached' })
    const salary = page.getByRole('dialog')
    await salary.waitFor()
    // Going back alone leaves the length of the history as it is, so it must read the same after
    // closing the sheet and leaving the page.
    const before = await entries(page)
    await page.goBack()
    await salary.waitFor({ state: 'detached' })
    await page.goBack()
    await arrives(page, '/home')
    expect(await entries(page)).toBe(before)
  })
})

/**
 * Opens the page as in the Android shell, with its back key, and counts requests to close the application.
 */
async function openInShell(path: string, as: string) {
  // An init script applies only to later loads, so a first page is opened to attach it to, and the
  // wanted path is loaded afterwards.
  const page = await app.open('/help', { as })
  await page.addInitScript(() => {
    const methods = [{ name: 'addListener' }, { name: 'exitApp', rtype: 'promise' }]
    const Capacitor = {
      isNativePlatform: () => true,
      getPlatform: () => 'android',
      PluginHeaders: [{ name: 'App', methods }],
      // Ignores which plugin or event is meant: each callback registered this way runs when
      // `press` sends the 'back-key' event.
      nativeCallback: (_plugin: string, _operation: string, _options: object, pressed: () => void) =>
        addEventListener('back-key', pressed),
      // Leaves a text on the page for each call, which the test can look for instead of a closed
      // application.
      nativePromise: async () => document.body.append('[closed]'),
    }
    // Capacitor recognises the Android shell by `androidBridge`, so the object only has to exist.
    Object.assign(window, { androidBridge: {}, Capacitor })
  })
  await page.goto(app.url + path)
  // A press before the application has registered its listener would be lost, so this waits for
  // loading to settle.
  await page.waitForLoadState('networkidle')
  return { page, press: () => page.evaluate(() => void dispatchEvent(new Event('back-key'))) }
}

it('closes the top layer, then the page, then the application with the back key', async () => {
  const { page, press } = await openInShell('/mine', people.worker)
  const closed = page.getByText('[closed]')
  await press()
  await arrives(page, '/home')
  await page.getByRole('button', { name: '记 工' }).click()
  const form = page.getByRole('dialog')
  await form.waitFor()
  await press()
  await form.waitFor({ state: 'detached' })
  // The press that closed the form mustn't have closed the application as well; that is left to
  // the next one.
  expect(await closed.count()).toBe(0)
  await press()
  await closed.waitFor()

  // An inspector's home page has no page to go back to.
  const inspector = await openInShell('/factory/work', people.inspector)
  await inspector.press()
  await inspector.page.getByText('[closed]').waitFor()
})

it("explains that a page is unavailable, and links to one that isn't", async () => {
  const page = await app.open('/user-agreement.html', { as: people.factoryWorker })
  // Continues as soon as the address has changed, without waiting for the page to load, so that a
  // message shown only briefly isn't missed.
  await page.goto(`${app.url}/promoter/team`, { waitUntil: 'commit' })
  await waitForToast(page, '该功能暂未开放')
  await arrives(page, '/factory/worker-home')

  await follow(page, '/factory/worker-dispatch')
  await waitForToast(page, '当前为主动上报模式，请从工作台上报产量')
  expect(page.url()).toBe(`${app.url}/factory/worker-home?modeChanged=active`)
})

it('sends no request before consent, and returns to the question after a refusal', async () => {
  const page = await app.open('/help', { consent: false })
  const question = page.getByRole('dialog', { name: '隐私政策与授权' })
  await question.waitFor()
  // Escape mustn't get past the question, and the empty main area shows that no page content has
  // been drawn behind it.
  await page.keyboard.press('Escape')
  expect(await page.locator('main').innerText()).toBe('')
  // The browser's own list of loaded resources goes back to the start of the page, so it includes
  // requests sent before the test could have listened.
  const requests = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(requests.filter((address) => address.includes('/api/'))).toEqual([])

  await question.getByRole('button', { name: '不同意并退出' }).click()
  await page.getByRole('heading', { name: '未同意隐私政策' }).waitFor()
  await page.getByRole('link', { name: '重新打开并选择' }).click()
  await question.getByRole('button', { name: '同意并继续' }).click()
  await page.getByRole('button', { name: '登 录' }).waitFor()
  // The overlay has to be gone before the reload. Afterwards the question must not return, as the
  // answer is remembered.
  await waitForClosedOverlay(page)
  await page.reload()
  await page.getByRole('button', { name: '登 录' }).waitFor()
  expect(await question.count()).toBe(0)
})

it('reports an error from before consent afterwards, with its release', async () => {
  const page = await app.open('/factory/staff', { as: people.manager, consent: false })
  const question = page.getByRole('dialog', { name: '隐私政策与授权' })
  await question.waitFor()
  const requests: string[] = []
  page.on('request', (request) => requests.push(request.url()))
  // Rejected inside a timer, so the error stays unhandled in the page. Returned to `evaluate`, it
  // would fail the test instead.
  await page.evaluate(() => void setTimeout(() => Promise.reject(new Error('early')), 0))
  await waitForToast(page, '网络请求异常')
  // The user sees a message, but the error itself has to wait on the page until consent is given.
  expect(requests.filter((address) => address.includes('/api/'))).toEqual([])

  // Waits from before the click, as the report may be sent immediately after consent.
  const report = page.waitForRequest('**/api/logs/report')
  await question.getByRole('button', { name: '同意并继续' }).click()
  const { error, extra } = (await report).postDataJSON()
  expect(error.message).toBe('early')
  expect(extra.diagnostic).toMatchObject({
    buildId: expect.stringMatching(/^web-production-[\da-f]{12}$/),
    sourceDigest: expect.stringMatching(/^[\da-f]{64}$/),
  })
})

it('loads a screen again, once, after a new release has removed its file', async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss })
  await page.waitForLoadState('networkidle')
  // Files loaded up to here stay available, while other scripts are answered with 404, as if a
  // release had removed them. The application itself can therefore start again, but the new screen
  // can't load.
  const loadedFiles = await page.evaluate(() =>
    performance.getEntriesByType('resource').map(({ name }) => name),
  )
  await page.route('**/assets/*.js', (route) =>
    loadedFiles.includes(route.request().url()) ? route.continue() : route.fulfill({ status: 404 }),
  )
  // Counting starts after the first load, so only reloads are counted.
  let loads = 0
  page.on('load', () => loads++)

  const mine = page.getByRole('link', { name: '我的', exact: true })
  const reloaded = page.waitForEvent('load')
  await mine.click()
  await reloaded
  // The same screen fails again after the reload. This time a message must appear and the count
  // must stay at 1, or the page would reload endlessly.
  await mine.click()
  await page.getByText('页面资源加载失败，请下拉刷新或重新打开').waitFor()
  expect(loads).toBe(1)

  await page.unroute('**/assets/*.js')
  await page.reload()
  await mine.click()
  await arrives(page, '/factory/mine')
})

it("doesn't reload a page in use when the signal is weak", async () => {
  const page = await app.open('/help', { as: people.worker })
  // Installed before /home is loaded, so that page's timers run on the test's clock and a minute
  // can pass at once.
  await page.clock.install()
  await page.goto(`${app.url}/home`)
  await page.waitForLoadState('networkidle')
  let loads = 0
  page.on('load', () => loads++)

  await page.route('**/assets/**', (route) => route.abort())
  // Makes sure that the page did try to load something in that minute. Without a failed attempt,
  // the absence of a reload would prove nothing.
  const failedRequest = page.waitForEvent('requestfailed')
  await page.clock.runFor(60_000)
  await failedRequest
  expect(await page.getByText('版本已更新').count()).toBe(0)
  // Leaves time for a reload that might follow the failure with a delay.
  await page.clock.runFor(1000)
  expect(loads).toBe(0)
})

it('marks exactly one entry in the factory menu: the open page', async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss, width: 1280 })
  const menu = page.getByRole('navigation', { name: '工厂桌面端侧边导航' })
  // Judges by the painted background and not by an attribute, so it finds what a user sees as
  // marked. Entries with a fully transparent background count as unmarked.
  const marked = () =>
    menu.getByRole('link').evaluateAll((entries) =>
      entries
        .filter((entry) => getComputedStyle(entry).backgroundColor !== 'rgba(0, 0, 0, 0)')
        .map((entry) => {
          const { top, bottom } = entry.getBoundingClientRect()
          // A marked entry outside the window gives false in place of its name. The comparison
          // therefore fails when the entry is out of sight, and also when two are marked.
          return top > 0 && bottom < window.innerHeight && entry.textContent.trim()
        }),
    )
  for (const [path, name] of [
    ['/factory/audit-logs', '审计中心'],
    ['/factory/dashboard', '工作台'],
    ['/factory/finance/vouchers', '会计凭证'],
    ['/factory/staff/groups', '人员管理'],
  ] as const) {
    await follow(page, path)
    await expect.poll(marked).toEqual([name])
  }
})

const thisYear = Number(monthOf().slice(0, 4))
it.each([
  ['a worker’s marked days', people.worker, '/attendance', '上个月'],
  ['a worker’s year', people.worker, '/annual-report', '上一年'],
  ['the wages of a factory’s worker', people.factoryWorker, '/factory/worker-salary', '上个月'],
  ['the attendance', people.boss, '/factory/attendance', '上个月'],
  ['the accounts', people.boss, '/factory/finance', '上个月'],
  ['the boss’s year', people.boss, '/factory/boss-finance', '上一年'],
])('keeps the chosen month or year after a reload and when going back: %s', async (...journey) => {
  // The first value only serves the test's title, so it is skipped.
  const [, as, path, previous] = journey
  const page = await app.open(path, { as })
  // The button decides what to look for: a year page must show last year, the others the month
  // before the current one.
  const shown = page.getByText(
    previous === '上一年' ? `${thisYear - 1}年` : monthText(monthAfter(monthOf(), -1)),
  )
  await page.getByRole('button', { name: previous }).first().click()
  await shown.first().waitFor()
  await page.reload()
  await shown.first().waitFor()
  await follow(page, '/help')
  await arrives(page, '/help')
  await page.goBack()
  await arrives(page, path)
  await shown.first().waitFor()
})

it("shows a colleague's new entry when the same menu item is pressed again, and finds a person by search", async () => {
  const page = await app.open('/factory/products', { as: people.boss, width: 1280 })
  // The product is created only after the list has been shown, so it can appear only if the menu
  // item loads the list again.
  await page.getByRole('row', { name: '法兰底座 25管' }).waitFor()
  await app.request(people.boss, '/factory/products', { name: '新来的铰链', unit: '个' })
  await page.getByRole('link', { name: '产品管理', exact: true }).click()
  await page.getByRole('row', { name: '新来的铰链' }).waitFor()
  for (const name of ['陈阿秀', '孙立']) {
    await page.getByRole('searchbox', { name: /^搜索员工\/产品/ }).fill(name)
    // Filters by kind as well as by name, so that another kind of result containing the name isn't
    // chosen.
    await page.getByRole('option').filter({ hasText: '员工' }).filter({ hasText: name }).first().click()
    // The search must lead to a list narrowed down to this one person, not to the whole roster.
    await page.getByText('共 1 条记录').waitFor()
    await page.getByRole('button', { name: `编辑 ${name}` }).waitFor()
  }
  // A manager without access to the roster finds the person among the people he manages.
  const managerPage = await app.open('/factory/work', { as: people.manager, width: 1280 })
  await managerPage.getByRole('searchbox', { name: /^搜索员工\/产品/ }).fill('陈阿秀')
  await managerPage.getByRole('option').filter({ hasText: '员工' }).first().click()
  await managerPage.getByRole('heading', { name: '本班组员工' }).waitFor()
  await managerPage.getByRole('button', { name: '调班 陈阿秀' }).waitFor()
})
