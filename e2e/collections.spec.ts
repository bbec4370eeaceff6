import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { fenText } from '../src/core/format/money'
import { monthAfter, monthOf, monthText, todayIsoDate } from '../src/core/format/dates'
import { button, people, useApp } from './support'

const app = useApp()

interface Settled {
  unpaid_cents: number
  paid_cents: number
}
const settled = (month = monthOf()) =>
  app.ask<Settled>(people.worker, `/independent/payments/summary?month=${month}`)
const payments = async () =>
  (await app.ask<{ payments: object[] }>(people.worker, `/independent/payments?month=${monthOf()}`)).payments

/** Two days' work at a new site, that nobody has paid for yet. */
async function owe600(site: string) {
  const { token } = await app.signIn(people.worker)
  async function post<T>(path: string, body: object): Promise<T> {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    const answer = await fetch(app.url + path, { method: 'POST', headers, body: JSON.stringify(body) })
    return ((await answer.json()) as { data: T }).data
  }
  const place = await post<{ id: number }>('/api/independent/places', { kind: 'project', name: site })
  const day = { settlement_mode: 'daily', input_mode: 'direct', amount_cents: 30_000 }
  for (const work_content of ['搬砖', '清理'])
    await post('/api/independent/records', {
      ...day,
      work_content,
      work_date: todayIsoDate(),
      place_id: place.id,
    })
}

const sheet = (page: Page) => page.getByRole('dialog', { name: '登记收款' })
const confirmSheet = (page: Page) => page.getByRole('dialog', { name: '确认收款' })
const card = (page: Page) => page.getByRole('region', { name: '本月结算' })
/** The month's figures, as the page shows them once they have followed. */
const showsUnpaid = (page: Page, fen: number) =>
  card(page)
    .locator('.money', { hasText: fenText(fen) })
    .waitFor()

async function enter450(page: Page, site: string) {
  await button(page, /^登记收款（/).click()
  if (await button(page, `工地/工厂：请选择工地/工厂`).isVisible()) {
    await button(page, `工地/工厂：请选择工地/工厂`).click()
    await button(page, `${site}，未结 ¥600.00元`).click()
  }
  await page.getByLabel('收款金额(元)').fill('450')
  await sheet(page).getByText('仍欠 ¥150.00元').waitFor()
  await sheet(page).getByRole('button', { name: '确认收款' }).click()
  await confirmSheet(page).getByText(`收款 ¥450.00元（${site}），核销 2 条记录`).waitFor()
  await confirmSheet(page).getByRole('button', { name: '确认收款' }).click()
}

it.each([390, 1280])('450 of 600 are collected, taken back and collected again, at %i px', async (width) => {
  const site = `北桥工地${width}`
  await owe600(site)
  const { unpaid_cents: before } = await settled()
  const count = (await payments()).length
  const page = await app.open('/payments', { as: people.worker, width })
  await showsUnpaid(page, before)

  // The service books it, and its answer gets lost on the way back.
  await page.route(
    '**/api/independent/payments',
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await enter450(page, site)
  await sheet(page).getByText('没收到回音，不知道记上没有').waitFor()
  expect((await settled()).unpaid_cents).toBe(before - 45_000)
  await sheet(page).getByRole('button', { name: '确认收款' }).click()
  await sheet(page).waitFor({ state: 'hidden' })
  await showsUnpaid(page, before - 45_000)
  expect(await payments()).toHaveLength(count + 1)

  page.once('dialog', (prompt) => prompt.accept('金额记错了'))
  await button(page, /^作废 .* ¥450.00元$/)
    .first()
    .click()
  await button(page, '去作废').click()
  await page.getByText('作废原因：金额记错了').first().waitFor()
  await showsUnpaid(page, before)

  await enter450(page, site)
  await sheet(page).waitFor({ state: 'hidden' })
  await showsUnpaid(page, before - 45_000)
  expect((await settled()).unpaid_cents).toBe(before - 45_000)
  expect(await payments()).toHaveLength(count + 2)
})

it("a month that comes late never stands under another month's name", async () => {
  const [now, before] = [monthOf(), monthAfter(monthOf(), -1)]
  const [ofNow, ofBefore] = [await settled(now), await settled(before)]
  expect(ofNow.unpaid_cents).not.toBe(ofBefore.unpaid_cents)
  const page = await app.open('/payments', { as: people.worker })
  await showsUnpaid(page, ofNow.unpaid_cents)

  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route(`**/payments/summary?month=${before}`, async (route) => {
    await held
    await route.continue()
  })
  await button(page, '上个月').click()
  await page.getByText(monthText(before)).waitFor()
  expect(await card(page).count()).toBe(0)
  await button(page, '下个月').click()
  await showsUnpaid(page, ofNow.unpaid_cents)
  const late = page.waitForResponse(`**/payments/summary?month=${before}`)
  answer()
  await late
  await showsUnpaid(page, ofNow.unpaid_cents)

  await button(page, '上个月').click()
  await showsUnpaid(page, ofBefore.unpaid_cents)
})
