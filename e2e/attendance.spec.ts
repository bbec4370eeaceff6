/*
 * Checks the attendance page, where a monthly salary and a number of full days are agreed and
 * wages follow from the marked days. The first test works on today's mark; the second delays a
 * response while switching months and then asks the service which month each agreement was saved
 * for.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { dayText, monthAfter, monthOf, monthText, todayIsoDate } from '../src/core/format/dates'
import { button, people, useApp } from './support'

const app = useApp()

const agreements = () =>
  app.request<{ salary_month: string; monthly_salary_cents: number }[]>(
    people.worker,
    '/independent/attendance/months',
  )

async function agree(page: Page, salary: string, days: string) {
  await page.getByLabel('约定月薪(元)').fill(salary)
  await page.getByLabel('满勤(天)').fill(days)
  await button(page, '保存月约定').click()
}

it('calculates a monthly salary from the marked days', async () => {
  const page = await app.open('/attendance', { as: people.worker })
  await page.getByText('本月未开启打卡月结').waitFor()
  await agree(page, '8000', '25')
  const pay = page.getByRole('region', { name: '本月出勤' })
  await pay.getByText('¥0.00元', { exact: true }).waitFor()

  const today = dayText(todayIsoDate())
  await button(page, `${today}，未记`).click()
  await button(page, '上班').click()
  // One marked day of 25 earns 8000 / 25 = 320 yuan.
  await pay.getByText('¥320.00元', { exact: true }).waitFor()
  await button(page, `${today}，上班`).click()
  await button(page, '取消打卡（不记该日）').click()
  await pay.getByText('¥0.00元', { exact: true }).waitFor()
})

it("never saves a month's agreement for another month", async () => {
  const [before, earlier] = [monthAfter(monthOf(), -1), monthAfter(monthOf(), -2)]
  const page = await app.open('/attendance', { as: people.worker })
  await button(page, '上个月').click()
  await page.getByText('本月未开启打卡月结').waitFor()
  await agree(page, '7000', '26')
  await page.getByText('¥7,000.00元 · 满勤 26 天').waitFor()

  // Replaced at once by the promise's `resolve`, as the promise runs its callback immediately.
  // Calling it lets the held request continue.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(`**/attendance/logs?month=${before}`, async (route) => {
    await released
    await route.continue()
  })
  // Starts listening before the month is opened again, so the response can't be missed.
  const lateResponse = page.waitForResponse(`**/attendance/logs?month=${before}`)
  await button(page, '下个月').click()
  await button(page, '上个月').click()
  // Leaves last month while its response is still held. When it arrives, the month before that is
  // on screen and must stay the one that is saved.
  await button(page, '上个月').click()
  await page.getByText(monthText(earlier)).waitFor()
  await page.getByText('本月未开启打卡月结').waitFor()
  release()
  await lateResponse
  await agree(page, '6000', '26')
  await page.getByText('¥6,000.00元 · 满勤 26 天').waitFor()
  // Other months may be listed too, in whatever order. Salaries are in cents here: 7,000 yuan is
  // 700_000.
  expect(await agreements()).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ salary_month: before, monthly_salary_cents: 700_000 }),
      expect.objectContaining({ salary_month: earlier, monthly_salary_cents: 600_000 }),
    ]),
  )
})
