/*
 * Checks that a punch keeps the time at which it was made, not the time at which it reaches the
 * server. The test sets the clock, blocks the API, punches, moves the clock on and then
 * reconnects.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { dayAfter, todayIsoDate } from '../src/core/format/dates'
import { backOnline, button, KEPT_OFFLINE_TEXT, people, waitForToast, useApp } from './support'

const app = useApp()
// A faked date would otherwise leak into later tests.
afterEach(() => vi.useRealTimers())

it('counts a punch made offline at 07:58 as on time when it is sent at 09:30', async () => {
  // Without tolerance, a single minute after 08:00 counts as late. Booked at 09:30, the punch
  // would be 90 minutes late and cost a fine.
  const rules = { work_start: '08:00', work_end: '17:00', late_threshold: 0, late_fine: 20 }
  await app.request(people.boss, '/attendance/rules', rules, 'PUT')
  const tomorrow = dayAfter(todayIsoDate())
  const clock = (time: string) => vi.setSystemTime(new Date(`${tomorrow}T${time}`))
  // Only the date is faked; timers keep running, since waiting depends on them.
  vi.useFakeTimers({ toFake: ['Date'] })
  clock('07:58')
  const page = await app.open('/factory/worker-attendance', { as: people.factoryWorker })
  await page.getByText('未打卡').waitFor()
  // Blocked after the page has loaded its data, so that just the punch gets stuck.
  await page.route('**/api/**', (route) => route.abort())
  await button(page, '上班打卡').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.getByText('待同步，按此时间入账').waitFor()
  await button(page, '上班打卡').waitFor({ state: 'detached' })

  clock('09:30')
  await page.unroute('**/api/**')
  await backOnline(page)
  await page.getByText('待同步，按此时间入账').waitFor({ state: 'detached' })
  const today = page.getByRole('region', { name: '今日打卡' })
  await today.getByText('正常').waitFor()
  await today.getByText(/^07:58/).waitFor()
  const { record } = await app.request<{ record: object }>(people.factoryWorker, '/attendance/today')
  expect(record).toMatchObject({ punch_date: tomorrow, late_minutes: 0, fine_amount: 0 })
})
