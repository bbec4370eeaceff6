/*
 * Aborts API requests and checks that pages admit that something is missing, then recover. The
 * first test finds out which requests each main page sends and fails them one at a time, so a
 * newly added request is covered without listing it. The others follow single pages through a
 * failure and back: they install a route while opening the page, wait for the message, remove the
 * route and load again.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { backOnline, button, people, useApp, waitForToast } from './support'

const app = useApp()

/**
 * The keys are also keys of `people`, so each role's pages are opened with the matching account.
 * The paths are separated by spaces and split in the test.
 */
const MAIN_PAGES = {
  worker: '/home /records /bill /bookkeeping /borrowing',
  factoryWorker: '/factory/worker-home /factory/worker-attendance /factory/worker-salary',
  boss: '/factory/dashboard /factory/boss-finance /factory/other-income /factory/sales /factory/warehouse /factory/contracts /factory/bookkeeping',
}
/** Requests that the layout sends on every page. */
const LAYOUT_REQUESTS =
  /^(logs|memos|platform-notices)|auth-status|permissions\/effective|unread-count|factory\/config$/
/** 其他收入 doesn't show the first; the second only decides whether to create the first warehouses. */
const MINOR_REQUESTS = ['factory/retro-permissions', 'factory/multi-warehouse/list']

const MESSAGE = /没有加载出来|加载失败|网络不稳|网络错误|没有网络/
/**
 * Drops the query, so `/api/factory/sales?page=2` becomes `factory/sales`. Requests that differ
 * only in their query therefore count as one and fail together.
 */
const addressOf = (url: string) => new URL(url).pathname.replace('/api/', '')

/** The requests that a page sends on opening. */
async function readsOf(page: Page, path: string) {
  const requested = new Set<string>()
  // Leaving the app first keeps requests of the previous page from being counted for this one.
  await page.goto('about:blank')
  page.on('request', (request) => {
    if (request.method() === 'GET' && request.url().includes('/api/')) requested.add(addressOf(request.url()))
  })
  // Waiting for an idle network includes requests that are sent only after an earlier one was
  // answered.
  await page.goto(app.url + path, { waitUntil: 'networkidle' })
  // This removes every `request` listener of the page, including any that a caller might have
  // added.
  page.removeAllListeners('request')
  return [...requested].filter(
    (address) => !LAYOUT_REQUESTS.test(address) && !MINOR_REQUESTS.includes(address),
  )
}

it('shows on each main page that something is missing, whichever request fails', async () => {
  const checkPages = async (role: keyof typeof MAIN_PAGES) => {
    // The route below reads this variable on each request, so assigning it is enough to choose
    // what fails. Each role has its own copy, because the roles run at the same time.
    let failing = ''
    const page = await app.open('/help', {
      as: people[role],
      async before(page) {
        // Data that is loaded in advance belongs to no page.
        await page.route('**/assets/prefetchForToday*', (route) => route.abort())
        // `fallback` leaves the request to routes registered earlier, whereas `continue` would
        // send it straight away.
        await page.route('**/api/**', (route) =>
          addressOf(route.request().url()) === failing ? route.abort() : route.fallback(),
        )
      },
    })
    for (const path of MAIN_PAGES[role].split(' ')) {
      // The failure chosen last for the previous page must not affect this list: a failed request
      // could keep others from being sent.
      failing = ''
      const reads = await readsOf(page, path)
      // Without any reads the loop below would check nothing and pass.
      expect(reads, path).not.toHaveLength(0)
      // The loop assigns the outer `failing`, so every pass opens the page again with exactly one
      // address aborted.
      for (failing of reads) {
        await page.goto(app.url + path)
        const message = page.locator('#app').getByText(MESSAGE).first()
        await message.waitFor().catch(() => expect.fail(`${path} is silent without ${failing}`))
      }
    }
  }
  await Promise.all((['worker', 'factoryWorker', 'boss'] as const).map(checkPages))
}, 180_000)

const missingNote = (page: Page) => page.getByText('网络不稳，有些内容没有加载出来')

it("doesn't call a worker absent while attendance is not loaded, and shows it once it is", async () => {
  const page = await app.open('/factory/worker-attendance', {
    as: people.factoryWorker,
    before: (page) => page.route('**/attendance/today*', (route) => route.abort()),
  })
  await missingNote(page).waitFor()
  const today = page.getByRole('region', { name: '今日打卡' })
  const state = today.getByText(/^(未打卡|已打卡|正常|迟到)$/)
  // This count doesn't wait, so it is only meaningful after the note has appeared and the failure
  // has been handled.
  expect(await state.count()).toBe(0)
  await page.unroute('**/attendance/today*')
  await button(page, '刷新').click()
  await state.waitFor()
  await missingNote(page).waitFor({ state: 'detached' })
})

// Each row holds a page, the request to abort, and text that appears only with the figures loaded.
it.each([
  ['/factory/finance', '**/factory/finance/reports/*', '期末现金¥'],
  ['/factory/salary-center', '**/factory/salaries/preview', '本月预估 ¥'],
])('offers to load missing figures of %s again', async (path, address, figures) => {
  const page = await app.open(path, {
    as: people.boss,
    before: (page) => page.route(address, (route) => route.abort()),
  })
  await missingNote(page).waitFor()
  await page.unroute(address)
  await button(page, '刷新').click()
  await page.getByText(figures).waitFor()
})

it('forgets a missing price once the output is reported', async () => {
  const page = await app.open('/factory/worker-home', {
    as: people.factoryWorker,
    before: (page) => page.route('**/api/factory/price-preview', (route) => route.abort()),
  })
  await button(page, '报 工').click()
  await page.getByRole('group', { name: '常用产品' }).getByRole('button').first().click()
  // The note only has to be in the document, as the open form may cover it. The route stays in
  // place, so the note can't disappear later because the price was loaded after all.
  await missingNote(page).waitFor({ state: 'attached' })
  await page.getByLabel('数量').fill('20')
  await button(page, '提交报工').click()
  await waitForToast(page, '报工成功')
  await missingNote(page).waitFor({ state: 'detached' })
})

it('loads missing categories again from within the form', async () => {
  const page = await app.open('/bookkeeping', {
    as: people.worker,
    before: (page) => page.route('**/bookkeeping/categories', (route) => route.abort()),
  })
  await missingNote(page).waitFor()
  await button(page, '记一笔').click()
  const form = page.getByRole('dialog', { name: '记一笔' })
  // The form reports the missing categories itself, in addition to the note on the page.
  await form.getByText('分类没有加载出来').waitFor()
  await page.unroute('**/bookkeeping/categories')
  await form.getByRole('button', { name: '重新加载' }).click()
  await form.getByRole('button', { name: '餐饮' }).waitFor()
})

it('shows one message when nothing could be loaded, and loads everything once the connection is back', async () => {
  const page = await app.open('/bookkeeping', {
    as: people.worker,
    before: (page) => page.route('**/api/bookkeeping/**', (route) => route.abort()),
  })
  const messages = page.locator('#app').getByText(/没有加载出来|加载失败/)
  // `waitFor` fails if the locator matches several elements, so this line also checks that there
  // is just one message. It must come before the form opens, whose own message fits the pattern
  // too.
  await messages.waitFor()
  await button(page, '记一笔').click()
  const form = page.getByRole('dialog', { name: '记一笔' })
  await form.getByText('分类没有加载出来').waitFor()
  await page.unroute('**/api/bookkeeping/**')
  // No reload button is pressed from here on: both the open form and the page behind it must load
  // again by themselves.
  await backOnline(page)
  await form.getByRole('button', { name: '餐饮' }).waitFor()
  await messages.waitFor({ state: 'detached' })
})
