/*
 * Checks how the day's summary becomes alerts, short numbers, trends and chart bars. Many cases
 * cover data that is missing, zero or partly loaded, where a card must still show a sensible text.
 */
import { expect, it } from 'vitest'
import type { DashboardSummary } from '@/core/model/office/factory'
import { alertsOf, attendanceRate, columnsOf, dashOf, fmt, trendText } from './dashboardFigures'

/**
 * Amounts may be numbers or strings. Both are compared with 0 as numbers but shown as they came,
 * so "80.00" keeps its decimals.
 */
const busyDay: DashboardSummary = {
  unchecked_attendance_count: 4,
  unpaid_salary_count: 2,
  unpriced_work_count: 5,
  low_stock_items: [{}, {}, {}] as DashboardSummary['low_stock_items'],
  overdue_receivable: 1234.5,
  overdue_payable: '80.00',
}
const texts = (summary: DashboardSummary) => alertsOf(summary).map(({ text }) => text)

it('lists all waiting tasks in a fixed order', () => {
  expect(texts(busyDay)).toEqual([
    '4人未打卡',
    '2人待发工资',
    '5笔报工还没有工价',
    '3种物料库存不足',
    '应收逾期 1234.5 元',
    '应付逾期 80.00 元',
  ])
  expect(texts({ low_stock_items: [], overdue_receivable: 0, overdue_payable: '0.00' })).toEqual([])
})

it('lists no task for data that the service failed to load', () => {
  // Both overdue amounts belong to `arap`, so four of the six alerts remain even though the
  // amounts are present.
  const meta: DashboardSummary['meta'] = { state: 'partial', domains: { arap: { state: 'failed' } } }
  expect(texts({ ...busyDay, meta })).toHaveLength(4)
})

it.each([
  [undefined, '0'],
  ['abc', '0'],
  [9999, '9,999'],
  [1234.567, '1,234.57'],
  [10000, '1.0万'],
  [-12345, '-1.2万'],
])('shows %s as %s', (value, text) => expect(fmt(value)).toBe(text))

// A fall from 10 to 5 is -50%, shown without its sign because the arrow tells the direction. If
// yesterday is 0 or today is null, there is no percentage to compute.
it.each([
  [12, 10, '较昨日 +20% ↑'],
  [10, 10, '较昨日 +0% ↑'],
  [5, 10, '较昨日 50% ↓'],
  [5, 0, '较昨日 暂无对比'],
  [null, 10, '较昨日 暂无对比'],
])('compares %s with yesterday’s %s', (today_quantity, yesterday_quantity, text) => {
  expect(trendText(dashOf({ today_quantity, yesterday_quantity }).quantityTrend)).toBe(text)
})

it('compares only output in the chart’s unit if there are several units', () => {
  const day = (date: string, quantity: number) => ({ date, quantity, g: quantity, s: 0 })
  // The null total can't be compared, so the last two days of the chart are: from 200 to 250 is
  // +25%. The first day plays no part.
  const { quantityTrend, quantityCompared } = dashOf({
    today_quantity: null,
    yesterday_quantity: null,
    trend14: [day('2027-01-04', 10), day('2027-01-05', 200), day('2027-01-06', 250)],
    trend14_unit: '个',
  })
  expect(trendText(quantityTrend, quantityCompared)).toBe('按个计，较昨日 +25% ↑')
})

it('the attendance rate of a factory without staff is 0%', () => {
  expect(attendanceRate({ todayWorkers: 5, totalStaff: 6 })).toBe('83.3%')
  expect(attendanceRate({ todayWorkers: 0, totalStaff: 0 })).toBe('0%')
})

it('gives the best day full height, and days without output none', () => {
  const day = (date: string, g: number, s = 0) => ({ date, quantity: g + s, g, s })
  // Heights refer to the best day's total of 810 + 90 = 900, so 450 gives 50, and the best day's
  // two parts add up to 100.
  const columns = columnsOf([day('2027-01-04', 0), day('2027-01-05', 450), day('2027-01-06', 810, 90)])
  expect(columns.map(({ label }) => label)).toEqual(['1/4', '1/5', '今日'])
  expect(columns.map(({ goodHeight, otherHeight }) => [goodHeight, otherHeight])).toEqual([
    [0, 0],
    [50, 0],
    [90, 10],
  ])
  // With no output at all the height is 0 rather than NaN from 0 / 0.
  expect(columnsOf([day('2027-01-04', 0)])[0]!.goodHeight).toBe(0)
})
