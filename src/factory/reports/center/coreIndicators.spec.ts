/*
 * Checks the formatted key figures of a month, and separately how `unwrapReportData` strips the
 * envelope from a response. `values` keeps only the texts, in the order revenue, net profit,
 * staff, output and labour cost.
 */
import { expect, it } from 'vitest'
import type { ReportOverview } from '@/core/model/reports/reports'
import { buildCoreIndicators } from './coreIndicators'
import { unwrapReportData } from './useReportApi'

const values = (overview: ReportOverview | null, ready = true) =>
  buildCoreIndicators(overview, { ready }).map(({ value }) => value)

// The first case has no `net_profit`, so it is calculated: 123456 - 50000 - 12345 = 61111, shown
// as 6.1万. In the second, a given profit of 0 is kept.
it.each([
  [
    { revenue: 123456, cost_purchase: 50000, cost_labor: 12345 },
    ['¥12.3万元', '¥6.1万元', '--', '--', '¥1.2万元'],
  ],
  [{ revenue: 9999.5, net_profit: 0, total_qty: 88 }, ['¥9,999.5元', '¥0元', '--', '88', '--']],
  [{ revenue: 99999, net_profit: -500, total_staff: 1200 }, ['¥10.0万元', '-¥500元', '1,200', '--', '--']],
])('shows %o as %o', (overview, shown) => {
  expect(values(overview)).toEqual(shown)
})
it('shows no figures without data', () => {
  expect([values({ revenue: 1 }, false), values(null)]).toEqual([Array(5).fill('--'), Array(5).fill('--')])
})

// At most two envelopes are removed, and an object with `data` but neither `code` nor `success`
// stays whole.
it.each([
  [null, {}],
  [{ code: 0, data: { days: [1] } }, { days: [1] }],
  [{ success: true, data: { code: 0, data: { totals: {} } } }, { totals: {} }],
  [{ code: 0, data: [1, 2] }, [1, 2]],
  [
    { code: 0, data: null },
    { code: 0, data: null },
  ],
  [{ data: { a: 1 } }, { data: { a: 1 } }],
  [
    { code: 0, data: { code: 0, data: { code: 0, data: 'x' } } },
    { code: 0, data: 'x' },
  ],
])('unwraps %o', (response, report) => {
  expect(unwrapReportData<unknown>(response)).toEqual(report)
})
