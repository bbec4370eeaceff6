/*
 * Checks that pages cope with responses of a different form. Each page is opened twice as the same
 * person, once with the original responses and once with responses changed on their way by
 * `reshapeResponses`, and the text of both must become the same. Two further cases replace single
 * responses completely, by no data and by a bare list.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, useApp } from './support'

/** The live service may send the same content in other forms than this stand-in. */
const app = useApp()

/** Fields that may have another name. */
const OTHER_NAMES: Record<string, string> = {
  by_result: 'byResult',
  top_defects: 'topDefects',
  debitTotalCents: 'amount_cents',
  salary_stats: 'salaryStats',
}

/** Turns numbers and flags into text, adds times to dates, sends empty lists as null, removes totals. */
function reshape(value: unknown, name = ''): unknown {
  if (typeof value === 'number') return String(value)
  // Only this one must be a real boolean.
  if (typeof value === 'boolean') return name === 'tutorial_available' ? value : String(Number(value))
  // Only text that is nothing but a date gets a time: `2026-12-01` becomes `2026-12-01T00:00:00`,
  // whereas a month like `2026-12` stays as it is.
  if (typeof value === 'string') return /^\d{4}-\d\d-\d\d$/.test(value) ? `${value}T00:00:00` : value
  // Elements are passed on without a field name, so the exception for the boolean applies only to
  // a field with exactly that name.
  if (Array.isArray(value)) return value.length ? value.map((each) => reshape(each)) : null
  if (value === null || typeof value !== 'object') return value
  // Totals are left out only next to a list: `{ list, total }` loses its total, so the client has
  // to do without it, but `{ total: 3 }` keeps it as `'3'`.
  const fields = Object.entries(value).filter(
    ([name]) => !['total', 'summary'].includes(name) || !('list' in value),
  )
  // The inner value gets the original field name, so the exception above doesn't depend on
  // renaming.
  return Object.fromEntries(fields.map(([name, inner]) => [OTHER_NAMES[name] ?? name, reshape(inner, name)]))
}

/** Changes the form of all responses, and wraps them in another `data`. */
const reshapeResponses = (page: Page) =>
  page.route('**/api/**', async (route) => {
    // Requests that change something go through untouched; only what is read is reshaped.
    if (route.request().method() !== 'GET') return route.continue()
    const response = await route.fetch()
    const { data, ...envelope } = (await response.json()) as { data?: unknown }
    const isContent = typeof data === 'object' && data !== null
    // An empty list as the whole content stays a list, unlike empty lists further inside, which
    // become null.
    const inner = Array.isArray(data) && !data.length ? data : reshape(data)
    // For example, `{ code: 0, data: { total_amount: 5 } }` becomes `{ code: 0, data: { code: 0,
    // data: { total_amount: '5' } } }`. Content that is null or a plain value isn't wrapped.
    await route.fulfill({
      response,
      json: { ...envelope, data: isContent ? { code: 0, data: inner } : data },
    })
  })

/**
 * Removes the time of the last update, because the two pages may be loaded in different minutes.
 */
async function textOf(page: Page) {
  const text = await page.locator('main').first().innerText()
  return text.replace(/更新于 \d\d:\d\d/, '')
}

it('shows wages if the service returns no data, or a list without a page around it', async () => {
  // The route is set before the page opens, so even its first request gets the given data.
  const open = (path: string, address: string, data: unknown) =>
    app.open(path, {
      as: people.factoryWorker,
      before: (page) => page.route(address, (route) => route.fulfill({ json: { code: 0, data } })),
    })
  const payslip = await open('/my-salary', '**/salary/my-salary*', null)
  await payslip.getByText('本月工资构成').waitFor()
  // Has just these three fields, so the page must manage without the others.
  const statement = { id: 1, salary_month: '2026-12', total_amount: 5371.66 }
  const wages = await open('/factory/worker-salary', '**/factory/salaries?*', [statement])
  await wages.getByRole('group', { name: '按账期列出的工资记录' }).getByText('2026年12月').waitFor()
})

it.each([
  [
    'boss',
    people.boss,
    '/factory/',
    'dashboard all-functions settings staff staff/employees staff/groups products salary-center other-income ' +
      'purchases sales customers worker-records warehouse multi-warehouse equipment contracts attendance leave ' +
      'borrowing work-reports quality reports reports?group=production&tab=quality ' +
      'reports?group=finance&tab=inventory annual-report ' +
      'finance finance/reports finance/vouchers boss-finance bookkeeping bookkeeping/budgets',
  ],
  [
    'factory worker',
    people.factoryWorker,
    '/',
    'factory/worker-home factory/worker-records factory/worker-salary factory/worker-attendance my-salary',
  ],
  [
    'independent worker',
    people.worker,
    '/',
    'home records attendance payments product-manage today-salary reports profile bill bookkeeping borrowing ' +
      'supplier-payments account-security tutorials',
  ],
])('shows the %s the same for every form of response', { timeout: 300_000 }, async (_, as, base, pages) => {
  // Both start on the help page and are then taken through the same addresses, one after the
  // other, by a single test. Hence the long timeout.
  const original = await app.open('/help', { as })
  const reshaped = await app.open('/help', { as, before: reshapeResponses })
  for (const path of pages.split(' ')) {
    await Promise.all([original, reshaped].map((page) => page.goto(app.url + base + path)))
    await original.waitForLoadState('networkidle')
    const expected = await textOf(original)
    // The original is read once when its network is idle. The reshaped page may take longer, so it
    // is read until it matches; a failure names the page.
    await expect.poll(() => textOf(reshaped), { message: path }).toBe(expected)
  }
})
