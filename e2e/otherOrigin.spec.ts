/*
 * Runs the built application against an API on another origin, as with a separately hosted
 * service. The setup builds a web and a HarmonyOS variant with that address compiled in, and
 * starts a small server that answers preflight requests, removes parameters that such a service
 * wouldn't know, and passes the rest on to the application's own API. The tests then let requests
 * fail, check that the entry is kept, and check what becomes of it: booked once, shown as waiting,
 * or refused with a reason.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { dayAfter, todayIsoDate } from '../src/core/format/dates'
import { freePort } from './stage'
import {
  backOnline,
  button,
  enterOvertime,
  KEPT_OFFLINE_TEXT,
  people,
  waitForToast,
  useApp,
  writeUrlPattern,
} from './support'

/** The headers that the client may send. A browser checks these first with a preflight request. */
const ALLOWED = 'authorization, content-type, idempotency-key, x-client-platform, x-client-target'
/** Parameters of queued entries that only this stand-in supports. */
const OWN_PARAMETERS = /[?&]entered_(at|for)=[^&]*/g

/**
 * Each run has its own temporary folder, which is removed at the end.
 */
const outDir = mkdtempSync(join(tmpdir(), 'kelvra-other-origin-'))
let service: Server
const writes: string[] = []
beforeAll(async () => {
  // The port must be known before the builds, as they contain the address.
  const port = await freePort()
  vi.stubEnv('VITE_API_BASE', `http://127.0.0.1:${port}/api`)
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  vi.stubEnv('VITE_BUILD_TARGET', 'harmony')
  // This build has to come second: the first one empties the outer folder and would delete it.
  await build({ logLevel: 'warn', build: { outDir: join(outDir, 'harmony'), emptyOutDir: true } })
  vi.unstubAllEnvs()
  service = createServer((request, response) => {
    const { method = 'GET', url = '', headers } = request
    const cors = { 'access-control-allow-origin': '*', 'access-control-allow-headers': ALLOWED }
    // Answered here without asking the application, so preflight requests don't appear in `writes`
    // either.
    if (method === 'OPTIONS')
      return response
        .writeHead(204, { ...cors, 'access-control-allow-methods': '*, PUT, PATCH, DELETE' })
        .end()
    // Recorded with the full address, before the parameters are removed, so that a test can see
    // what the client really sent.
    if (method !== 'GET') writes.push(`${method} ${url}`)
    const body: Buffer[] = []
    request.on('data', (part: Buffer) => void body.push(part))
    request.on('end', async () => {
      // Only headers from the allowed list are passed on, and only if present. Node gives header
      // names in lower case, which is how the list is written.
      const allowedHeaders = ALLOWED.split(', ').flatMap((name) =>
        headers[name] ? [[name, String(headers[name])]] : [],
      )
      // `app` is declared further down, which works because it is read only when a request
      // arrives. An address such as `/api/independent/records?entered_at=…` is passed on as
      // `/api/independent/records`.
      const answer = await fetch(app.url + url.replace(OWN_PARAMETERS, ''), {
        method,
        headers: Object.fromEntries(allowedHeaders) as Record<string, string>,
        ...(body.length && { body: Buffer.concat(body) }),
      })
      response.writeHead(answer.status, { ...cors, 'content-type': 'application/json' })
      response.end(await answer.text())
    })
  }).listen(port)
})
afterAll(() => {
  // The server doesn't exist if a build has failed, and the folder should be removed even then.
  service?.close()
  rmSync(outDir, { recursive: true, force: true })
})
const app = useApp({ outDir })
afterEach(() => void vi.useRealTimers())

/** Makes these requests fail at first, and succeed a little later. */
async function enterOffline(page: Page, address: string, enter: () => Promise<unknown>) {
  const failingUrl = writeUrlPattern(address)
  await page.route(failingUrl, (route) => route.abort())
  await enter()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.unroute(failingUrl)
}

it('books queued entries once with a service on another origin that supports only the documented addresses', async () => {
  const booked = await app.countEntries()
  const page = await app.open('/home', { as: people.worker })
  await page.getByText('今日工资').waitFor()
  await enterOffline(page, '/independent/records', () => enterOvertime(page))
  await backOnline(page)
  await waitForToast(page, '已入账')
  expect(await booked()).toBe(1)
  // Proves that the client did send its parameter, so booking once also works with a service that
  // never sees it.
  expect(writes.some((write) => write.startsWith('POST /api/independent/records?entered_at='))).toBe(true)
})

it('lets a worker report offline in the HarmonyOS application', async () => {
  const page = await app.open('/harmony/index.html#/factory/worker-home', { as: people.factoryWorker })
  const wage = page.getByRole('region', { name: '我的工资' })
  await wage.getByText(/¥/).first().waitFor()
  // Serves as the reference: after the reload without an API, the page has to show the same wages
  // from its own storage.
  const lastKnown = await wage.innerText()
  await page.waitForLoadState('networkidle')

  // Only addresses of the API fail. The page itself can still be loaded.
  await page.route('**/api/**', (route) => route.abort())
  await page.reload()
  await page.getByText(/网络不稳，这是 .* 的数据/).waitFor()
  expect(await wage.innerText()).toBe(lastKnown)
  await button(page, '报 工').click()
  await page.getByRole('group', { name: '常用产品' }).getByRole('button').first().click()
  await page.keyboard.type('4321')
  await button(page, '提交报工').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.unroute('**/api/**')
  await backOnline(page)
  await waitForToast(page, '已入账')
  const { list } = await app.request<{ list: { quantity: number }[] }>(
    people.factoryWorker,
    '/factory/records',
  )
  // The unusual quantity makes the record easy to recognise among the existing ones.
  expect(list.filter(({ quantity }) => quantity === 4321)).toHaveLength(1)
})

it('shows a queued attendance punch there as waiting', async () => {
  // Sets the time to tomorrow at 07:58 local time, a day without any punches so far. Only `Date`
  // is replaced, since waiting in the test needs real timers.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${dayAfter(todayIsoDate())}T07:58`) })
  const page = await app.open('/factory/worker-attendance', { as: people.factoryWorker })
  await page.getByText('未打卡').waitFor()
  await enterOffline(page, '/attendance/punch-in', () => button(page, '上班打卡').click())
  await page.getByRole('region', { name: '今日打卡' }).getByText('待同步', { exact: true }).waitFor()
})

it("doesn't book a queued advance after the worker has left the factory, and explains why", async () => {
  const page = await app.open('/factory/worker-borrowing', { as: people.factoryWorker })
  await enterOffline(page, '/factory/borrowing-requests', async () => {
    await button(page, '申请借支').click()
    await page.getByLabel('金额').fill('321.5')
    await button(page, '提交申请').click()
  })
  const { user } = await app.signIn(people.factoryWorker)
  // The worker leaves while the request is still queued. The service can therefore only refuse it
  // when the connection is back.
  await app.request(people.boss, '/exits', { user_id: user.id, type: 'fire' })
  await backOnline(page)
  await button(page, '知道了').click()
  await page.waitForURL('**/home')
  // The refused entry isn't dropped silently: it stays available, together with the reason.
  await page.getByRole('status').getByText('查看未入账').click()
  await page.getByText('这笔是在原来的工厂记的，您已不在那里，没有入账').waitFor()
})
