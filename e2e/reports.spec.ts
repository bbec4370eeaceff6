/*
 * Checks a worker's monthly reports, with last month as the month under test. `ledger` and
 * `recordsOf` read the service's figures, from which a test derives what the page must show and
 * later verifies a payment. Routes that make a request fail stay in force until `unroute`, so a
 * retry can succeed only after that call.
 */
import { expect, it } from 'vitest'
import { monthAfter, monthOf, monthText, shortDayText } from '../src/core/format/dates'
import { fenText } from '../src/core/format/money'
import type { PlaceLedger, PlaceLedgerRecord } from '../src/core/model/independentReports'
import { button, people, waitForToast, useApp, writeUrlPattern } from './support'

const app = useApp()
const lastMonth = monthAfter(monthOf(), -1)

const ledger = () =>
  app.request<PlaceLedger>(people.worker, `/independent/reports/by-place?month=${lastMonth}`)
const recordsOf = async (key: string) => {
  // `status=all` includes settled records, so a record can still be found after it has been paid.
  // The key is encoded because it may hold characters with a meaning in a query.
  const query = `month=${lastMonth}&group_key=${encodeURIComponent(key)}&status=all`
  const path = `/independent/reports/by-place/records?${query}`
  return (await app.request<{ records: PlaceLedgerRecord[] }>(people.worker, path)).records
}

it("leads from the monthly report to a site's ledger, and to a payment for its oldest unpaid work", async () => {
  const { id: place_id } = await app.request<{ id: number }>(people.worker, '/independent/places', {
    kind: 'project',
    name: '南岸工地',
  })
  // Adds ¥300.00 (30,000 cents) of daily work, so at least one place has something unpaid. The
  // search below may pick another place, which is why its name is used from there on.
  const day = { settlement_mode: 'daily', input_mode: 'direct', amount_cents: 30_000, place_id }
  await app.request(people.worker, '/independent/records', { ...day, work_date: `${lastMonth}-15` })
  const site = (await ledger()).groups.find(({ placeId, unpaidCents }) => placeId && unpaidCents > 0)!
  const owed = (await recordsOf(site.key)).filter(({ unpaidCents }) => unpaidCents > 0)
  // Dates in this form sort correctly as text, and the id decides between records of one day.
  const oldest = owed.sort((a, b) => a.workDate.localeCompare(b.workDate) || a.id - b.id)[0]!

  const page = await app.open('/reports', { as: people.worker })
  await button(page, '上个月').click()
  await page.getByText(monthText(lastMonth), { exact: true }).waitFor()
  await button(page, new RegExp(`^${site.name}，`)).click()
  await page
    .getByRole('dialog', { name: site.name })
    .getByRole('article', { name: new RegExp(`^${shortDayText(oldest.workDate)}，`) })
    .getByRole('button', { name: '结这笔' })
    .click()

  const sheet = page.getByRole('dialog', { name: '登记收款' })
  await sheet.getByText('结清', { exact: true }).waitFor()
  await sheet.getByRole('button', { name: '确认收款' }).click()
  const question = page.getByRole('dialog', { name: '确认收款' })
  await question.getByRole('button', { name: '确认收款' }).click()
  await sheet.waitFor({ state: 'hidden' })
  const paid = (await recordsOf(site.key)).find(({ id }) => id === oldest.id)!
  expect(paid.unpaidCents).toBe(0)

  await page.goto(`${app.url}/reports`)
  await button(page, '上个月').click()
  // If the place owed 50,000 cents and the oldest record 30,000, the row's name has to end with
  // the text for 20,000 cents. `$` rules out anything after the amount.
  const left = site.unpaidCents - oldest.unpaidCents
  await button(page, new RegExp(`^${site.name}，.*未收 ${fenText(left)}$`)).waitFor()
})

it('marks a month as paid, also when the connection is lost meanwhile', async () => {
  const page = await app.open('/reports', { as: people.worker })
  await button(page, '上个月').click()
  await page.route(writeUrlPattern('/bookkeeping/mark-wage-paid'), (route) => route.abort())
  await button(page, /^标记该月工资已发/).click()
  await button(page, '确认标记').click()
  await waitForToast(page, '已离线保存，网络恢复后自动上传')
  await page.unroute(writeUrlPattern('/bookkeeping/mark-wage-paid'))
  // The retry has a button name of its own, which the pattern `^标记` above doesn't match.
  await button(page, '重试标记该月工资已发').click()
  await page.getByText('本月发薪提醒：已标记').waitFor()
  const status = await app.request(people.worker, `/bookkeeping/wage-paid-status?month=${lastMonth}`)
  expect(status).toMatchObject({ paid: true, pending_amount: 0 })
})

it("shows an error for a month that can't be loaded, and no figures of another", async () => {
  const page = await app.open('/reports', { as: people.worker })
  await page.getByText('产品分布').waitFor()
  await page.route('**/independent/reports?type=summary**', (route) => route.abort())
  await button(page, '上个月').click()
  await page.getByText('报表加载失败').waitFor()
  // This month's report was on the page before, so any figures left over would be counted here.
  // `count()` doesn't wait, hence the check follows the error message.
  expect(await page.getByText('工作收入').count()).toBe(0)
  await page.unroute('**/independent/reports?type=summary**')
  await button(page, '重新加载').click()
  await page.getByText('产品分布').waitFor()
})

it("scrolls to the first day when last month's wages are opened at the end of the page", async () => {
  const page = await app.open('/today-salary', { as: people.worker })
  await page.getByRole('button', { name: /^上月总工资/ }).click()
  const title = page.getByRole('heading', { name: `${monthText(lastMonth)} 每日工资` })
  await page.getByText('月合计').waitFor()
  // The position is measured from the top of the viewport, so a heading scrolled out above it
  // would give a negative value.
  await expect.poll(async () => (await title.boundingBox())?.y).toBeGreaterThan(40)
})

it('keeps earlier months as piecework when a worker changes to daily pay', async () => {
  const pay = { salary_type: 'daily', daily_salary: 260 }
  await app.request(people.worker, '/independent/salary-settings', pay, 'PUT')
  const { list } = await app.request<{ list: { product_name: string; settlement_mode: string }[] }>(
    people.worker,
    `/independent/records?month=${lastMonth}`,
  )
  // The product comes from a piecework record of last month, so the page has to show it although
  // the setting is now daily pay.
  const { product_name } = list.find(({ settlement_mode }) => settlement_mode.startsWith('piece'))!

  const page = await app.open(`/today-production?tab=1&month=${lastMonth}`, { as: people.worker })
  await page.getByText(product_name).first().waitFor()
  await page.getByText('日工').first().waitFor()
  await page.goto(`${app.url}/reports?month=${lastMonth}`)
  await page.getByText('产品分布').waitFor()
  await page.getByText('总产量').waitFor()
})
