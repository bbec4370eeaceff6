/*
 * End-to-end tests of how a worker registers payments for unpaid work. Sites and work records are
 * created over the API, payments are entered in one dialog and confirmed in a second, and the
 * outcome is checked on the month's card or over the API. The API counts integer cents where the
 * page shows yuan, so 45_000 and ¥450.00 are the same payment. Expected sums are relative to
 * figures read beforehand or confined to a site that the test has just created.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { fenText } from '../src/core/format/money'
import { monthAfter, monthOf, monthText, todayIsoDate } from '../src/core/format/dates'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

interface Settled {
  unpaid_cents: number
  paid_cents: number
}
/**
 * The default month is worked out at each call, not once when the module loads.
 */
const settled = (month = monthOf()) =>
  app.request<Settled>(people.worker, `/independent/payments/summary?month=${month}`)
const payments = async () =>
  (await app.request<{ payments: object[] }>(people.worker, `/independent/payments?month=${monthOf()}`))
    .payments

const post = <T>(path: string, body: object = {}) =>
  app.request<T>(people.worker, `/independent/${path}`, body)

/** Adds two days of unpaid work at a new site. */
async function owe600(name: string, work_date = todayIsoDate()) {
  // The site comes first because the records need its id. The records are sent one after the
  // other, so first really is the earlier one, and at 30_000 cents each they make ¥600.00.
  const site = await post<{ id: number }>('places', { kind: 'project', name })
  const day = { settlement_mode: 'daily', input_mode: 'direct', amount_cents: 30_000, place_id: site.id }
  const [first, second] = [
    await post<{ id: number }>('records', { ...day, work_date, work_content: '搬砖' }),
    await post<{ id: number }>('records', { ...day, work_date, work_content: '清理' }),
  ]
  return { site: site.id, first: first.id, second: second.id }
}

const sheet = (page: Page) => page.getByRole('dialog', { name: '登记收款' })
const confirmSheet = (page: Page) => page.getByRole('dialog', { name: '确认收款' })
const card = (page: Page) => page.getByRole('region', { name: '本月结算' })
/** Waits until the page shows this unpaid amount for the month. */
const showsUnpaid = (page: Page, fen: number) =>
  card(page)
    .locator('.money', { hasText: fenText(fen) })
    .waitFor()

/**
 * Needs a site that owes exactly ¥600.00 in two records: 450 covers one record of 300 and half of
 * the other, so ¥150.00 stays open and both records are touched. It returns right after
 * confirming, so the caller must wait for the result.
 */
async function enter450(page: Page, site: string) {
  await button(page, /^登记收款（/).click()
  // isVisible answers at once without waiting. The site is picked only if none is chosen yet; a
  // wrong preselected site would fail at the confirmation text, which names the site.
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

it.each([390, 1280])(
  'registers, voids and registers again a payment of 450 out of 600, at %i px',
  async (width) => {
    // The width in the name keeps the sites of the two runs apart.
    const site = `北桥工地${width}`
    await owe600(site)
    const { unpaid_cents: before } = await settled()
    const count = (await payments()).length
    const page = await app.open('/payments', { as: people.worker, width })
    await showsUnpaid(page, before)

    await loseResponse(page, '**/api/independent/payments')
    await enter450(page, site)
    await waitForToast(page, KEPT_OFFLINE_TEXT)
    await sheet(page).waitFor({ state: 'hidden' })
    // The page already deducts the payment while it is still waiting to be uploaded.
    await showsUnpaid(page, before - 45_000)
    await backOnline(page)
    await waitForToast(page, '已入账')
    // Exactly one more payment, even though the page got no answer to the first request.
    expect(await payments()).toHaveLength(count + 1)

    // The reason is asked for in a native prompt, so the handler must be in place before the
    // clicks. Without a listener Playwright dismisses such dialogs by itself.
    page.once('dialog', (prompt) => prompt.accept('金额记错了'))
    await button(page, /^作废 .* ¥450.00元$/)
      .first()
      .click()
    await button(page, '去作废').click()
    await page.getByText('作废原因：金额记错了').first().waitFor()
    await showsUnpaid(page, before)

    // Voiding has made the full ¥600.00 unpaid again, which enter450 relies on.
    await enter450(page, site)
    await sheet(page).waitFor({ state: 'hidden' })
    await showsUnpaid(page, before - 45_000)
    expect((await settled()).unpaid_cents).toBe(before - 45_000)
    // The voided payment stays in the list, so the second registration makes two more than at the
    // start.
    expect(await payments()).toHaveLength(count + 2)
  },
)

it("finds last month's unpaid wages from the ledger, and shows them in every month", async () => {
  const last = monthAfter(monthOf(), -1)
  await owe600('南岸工地', `${last}-15`)
  const { unpaid_cents } = await settled(last)
  const page = await app.open('/bill', { as: people.worker })
  // The tab's name has no leading zero: for a month ending in -02, slice(5) gives 02 and Number
  // makes it 2.
  await page.getByRole('tab', { name: `切换到 ${Number(last.slice(5))}月` }).click()
  await page.getByRole('link', { name: /^已入账报工工资/ }).click()
  await page.getByText(monthText(last)).waitFor()
  await page.getByRole('link', { name: '收款' }).click()
  await showsUnpaid(page, unpaid_cents)

  // The debt belongs to last month, yet it must still be visible under 全部未收 after moving on to the
  // current month.
  await button(page, '下个月').click()
  await page
    .getByRole('region', { name: /^全部未收/ })
    .getByText(fenText(unpaid_cents))
    .waitFor()
})

it("never shows a month that loads late under another month's name", async () => {
  const [now, before] = [monthOf(), monthAfter(monthOf(), -1)]
  const [thisMonth, lastMonth] = [await settled(now), await settled(before)]
  // The test tells the two months apart only by their amounts, so it would prove nothing if these
  // were equal.
  expect(thisMonth.unpaid_cents).not.toBe(lastMonth.unpaid_cents)
  const page = await app.open('/payments', { as: people.worker })
  await showsUnpaid(page, thisMonth.unpaid_cents)

  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Holds back only last month's summary. This month's can still load and is on the page before
  // the late one arrives.
  await page.route(`**/payments/summary?month=${before}`, async (route) => {
    await released
    await route.continue()
  })
  await button(page, '上个月').click()
  await page.getByText(monthText(before)).waitFor()
  // While the figures are missing there must be no card at all, rather than the one of the month
  // just left. count() doesn't wait, so the heading is awaited first.
  expect(await card(page).count()).toBe(0)
  await button(page, '下个月').click()
  await showsUnpaid(page, thisMonth.unpaid_cents)
  // The wait is set up before the release, otherwise the response could arrive unnoticed.
  const lateResponse = page.waitForResponse(`**/payments/summary?month=${before}`)
  release()
  await lateResponse
  await showsUnpaid(page, thisMonth.unpaid_cents)

  // The route is still in place, but its promise is resolved, so the request now passes without
  // delay.
  await button(page, '上个月').click()
  await showsUnpaid(page, lastMonth.unpaid_cents)
})

it('registers a payment for one day of an earlier month at an archived site', async () => {
  const before = monthAfter(monthOf(), -1)
  const { site, first, second } = await owe600('老桥工地', `${before}-15`)
  await post(`places/${site}/archive`)
  // The link names the second of two records with the same day and amount. The payment has to
  // settle that one and leave the first open, as the last check shows.
  const page = await app.open(
    `/payments?open=1&place_id=${site}&amount=300.00&record_id=${second}&month=${before}`,
    { as: people.worker },
  )
  await sheet(page).getByText('结清', { exact: true }).waitFor()
  // Only the month stays in the address once the form is open, so a reload no longer carries
  // open=1 or the amount.
  expect(new URL(page.url()).search).toBe(`?month=${before}`)
  await sheet(page).getByRole('button', { name: '确认收款' }).click()
  await confirmSheet(page).getByRole('button', { name: '确认收款' }).click()
  await sheet(page).waitFor({ state: 'hidden' })
  await page.getByText(`单#${second} ¥300.00元`).waitFor()

  const open = await app.request<{ records: { id: number }[] }>(
    people.worker,
    `/independent/payments/unpaid?month=${before}&place_id=${site}`,
  )
  expect(open.records.map(({ id }) => id)).toEqual([first])
})

it('settles the same work that the ledger by site shows as unpaid', async () => {
  const site = await post<{ id: number }>('places', { kind: 'project', name: '南门工地' })
  const product = await post<{ id: number }>('products', { product_name: '砌砖', price: 2, unit: '块' })
  const at = { work_date: todayIsoDate(), place_id: site.id }
  // The piecework is older, so it would be settled first otherwise.
  const pieces = await post<{ id: number }>('records', { ...at, product_id: product.id, quantity: 100 })
  const day = { settlement_mode: 'daily', input_mode: 'direct', amount_cents: 28_000 }
  await post('records', { ...at, ...day })

  const page = await app.open('/reports', { as: people.worker })
  await button(page, /^南门工地/).click()
  await button(page, '去登记收款').click()
  // The 100 pieces are unpaid work at the same site too, but the sheet must count day and hour
  // work only: ¥280.00 in one record, with the pieces left open afterwards.
  await sheet(page).getByText('该工地本月日工、小时工未结合计 ¥280.00元').waitFor()
  await sheet(page).getByText('结清', { exact: true }).waitFor()
  await sheet(page).getByRole('button', { name: '确认收款' }).click()
  await confirmSheet(page).getByText('核销 1 条记录').waitFor()
  await confirmSheet(page).getByRole('button', { name: '确认收款' }).click()
  await sheet(page).waitFor({ state: 'hidden' })
  const open = async () => {
    const address = `/independent/payments/unpaid?month=${monthOf()}&place_id=${site.id}`
    return (await app.request<{ records: { id: number }[] }>(people.worker, address)).records.map(
      ({ id }) => id,
    )
  }
  // Polled, because a closed sheet alone doesn't show that the service has booked the payment.
  await expect.poll(open).toEqual([pieces.id])
})

it("keeps the typed amount when the user switches to last month's unpaid work", async () => {
  const last = monthAfter(monthOf(), -1)
  // This site owes the same ¥600.00 in the current month. The amount alone couldn't reveal a
  // payment for the wrong site, so the texts awaited below name 西桥工地.
  await owe600('东桥工地')
  await owe600('西桥工地', `${last}-15`)
  const page = await app.open(`/payments?month=${monthOf()}`, { as: people.worker })
  await button(page, /^登记收款（/).click()
  await button(page, /^工地\/工厂/).click()
  await button(page, `西桥工地，${Number(last.slice(5))}月未结 ¥600.00元`).click()
  await page.getByLabel('收款金额(元)').fill('600')
  // Moves the form to last month's debt. The 600 isn't typed again, so the amount in the
  // confirmation must be the one that was kept.
  await button(page, /^去收.*月的 ¥600\.00元$/).click()
  await sheet(page).getByText('将自动结算（仅 西桥工地 的未结记录）').waitFor()
  await sheet(page).getByRole('button', { name: '确认收款' }).click()
  await confirmSheet(page).getByText('收款 ¥600.00元（西桥工地），核销 2 条记录').waitFor()
  await confirmSheet(page).getByRole('button', { name: '确认收款' }).click()
  await waitForToast(page, '收款登记成功')
  // The page has followed the payment into last month, although it was opened for the current one.
  await page.getByText(monthText(last)).waitFor()
})
