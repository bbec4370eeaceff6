import type { Page } from 'playwright-core'
import type { Connect } from 'vite'
import { beforeEach, expect, it } from 'vitest'
import { enterOvertime, people, signOut, useApp } from './support'

/** What lies between the phone and the service here; each journey finds a good line at first. */
let onTheWay: Connect.NextHandleFunction
beforeEach(() => {
  onTheWay = (_request, _response, next) => next()
})

const app = useApp({ onTheWay: (...exchange) => onTheWay(...exchange) })
/** Here the page cache takes part. */
const context = { serviceWorkers: 'allow' } as const

const untilCacheTakesPart = (page: Page) =>
  page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')

const wagesToday = async (page: Page) =>
  /今日工资[^¥]*¥([\d,.]+)/.exec(await page.getByRole('main').innerText())?.[1]

it('a line with four seconds an answer shows the wages, and what was just booked is among them', async () => {
  const page = await app.open('/help', { as: people.worker, context })
  await untilCacheTakesPart(page)
  onTheWay = ({ url }, _response, next) => void setTimeout(next, url?.startsWith('/api/') ? 4000 : 0)
  await page.goto(`${app.url}/home`)
  await expect.poll(() => wagesToday(page), { timeout: 20_000 }).toBeDefined()
  const before = Number((await wagesToday(page))!.replace(',', ''))
  await enterOvertime(page)
  await expect
    .poll(async () => Number((await wagesToday(page))?.replace(',', '')), { timeout: 20_000 })
    .toBeCloseTo(before + 88.8)
})

it('a Wi-Fi portal that answers for everything takes neither the application nor the last known wages', async () => {
  const page = await app.open('/home', { as: people.worker, context })
  await untilCacheTakesPart(page)
  await page.reload({ waitUntil: 'networkidle' })
  const lastKnown = await wagesToday(page)

  onTheWay = (_request, response) => {
    response.setHeader('Content-Type', 'text/html')
    response.end('<h1>Log in to this Wi-Fi</h1>')
  }
  await page.reload()
  await page.getByText('Log in to this Wi-Fi').waitFor()
  await page.context().setOffline(true)
  await page.reload()
  await expect.poll(() => wagesToday(page)).toBe(lastKnown)
})

it('figures that arrive after signing out stay with nobody', async () => {
  const page = await app.open('/help', { as: people.worker, context })
  await untilCacheTakesPart(page)
  const late: Array<() => Promise<unknown>> = []
  onTheWay = ({ url }, response, next) => {
    if (!url?.includes('/stats')) return next()
    late.push(() => new Promise((resolve) => (response.on('finish', resolve), next())))
  }
  await page.goto(`${app.url}/home`)
  await page.getByRole('navigation').getByText('我的', { exact: true }).click()
  await signOut(page)
  await page.getByLabel('工号 / 手机号').waitFor()
  expect(late).not.toHaveLength(0)
  await Promise.all(late.map((answer) => answer()))

  // Once this file is stored, so is whatever came before it.
  const isStored = () =>
    page.evaluate(async () => {
      await fetch('/manifest-boss.json')
      return Boolean(await caches.match('/manifest-boss.json'))
    })
  await expect.poll(isStored).toBe(true)
  const kept = await page.evaluate(async () => {
    const names = (await caches.keys()).filter((name) => name.startsWith('tlx-api-'))
    const stores = await Promise.all(names.map((name) => caches.open(name)))
    return (await Promise.all(stores.map((store) => store.keys()))).flat().map(({ url }) => url)
  })
  expect(kept).toEqual([])
})
