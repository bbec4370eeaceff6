/*
 * Feeds small, partly malformed data to `buildDomainView` through the real section layouts, and
 * checks the texts, tables and empty state that come out. Sections are looked up by key, so
 * changing a label, column or empty key in `ANNUAL_DOMAINS` can change these results.
 */
import { expect, it } from 'vitest'
import { ANNUAL_DOMAINS, buildDomainView } from './annualDomains'

const view = (key: string, data: unknown) =>
  buildDomainView(
    ANNUAL_DOMAINS.find((domain) => domain.key === key)!,
    data,
  )
const texts = (key: string, data: unknown) =>
  Object.fromEntries(view(key, data).metrics.map(({ label, text }) => [label, text]))

const nothing = { income: 0, cost: 0, profit: 0 }
// One month of zeros still makes a table, so the section isn't empty. "待核" isn't a number and
// therefore not zero. Staff has no empty keys: its rows alone decide.
it.each([
  ['business', { ...nothing, by_month: [] }, true],
  ['business', { ...nothing, by_month: [{ month: '2026-01', ...nothing }] }, false],
  ['business', { ...nothing, profit: '待核' }, false],
  ['inventory', { inbound: 0, outbound: '', by_month: [], by_unit: [] }, true],
  ['staff', [], true],
  ['staff', [{ name: '李梅', earned: 0 }], false],
  ['trade', undefined, true],
])('%s with %j has nothing to show: %s', (key, data, isEmpty) => {
  expect(view(key, data).isEmpty).toBe(isEmpty)
})

it('marks a loss, but not a missing value', () => {
  const negative = (profit: unknown) => view('business', { profit }).metrics.map((metric) => metric.negative)
  // Metrics keep the layout's order, income, cost, profit, and only profit is `signed`.
  expect(negative(-1200)).toEqual([false, false, true])
  expect(negative('')).toEqual([false, false, false])
  expect(texts('business', { income: 1234.5, profit: '' })).toEqual({
    收入: '¥1,234.50元',
    成本: '—',
    利润: '—',
  })
  expect(texts('attendance', { work_days: 21.5, total_hours: 172 })).toEqual({
    出勤天数: '21.5 天',
    总工时: '172 小时',
    请假天数: '—',
  })
})

it('hides optional wages that are not sent, and shows stock with its unit', () => {
  // An optional metric is hidden only when its value is undefined; a zero that was sent is shown.
  expect(texts('salary', { by_mode: { piece: 5 } })).not.toHaveProperty('其他（未归属）')
  expect(texts('salary', { by_mode: { unknown: 0 } })).toMatchObject({ '其他（未归属）': '¥0.00元' })
  expect(texts('inventory', { unit: '个', inbound: 5 })).toMatchObject({
    期末库存: '该年无库存流水',
    入库: '5 个',
  })
})

it('shows all fields of a month, and the rows of a list', () => {
  // "x" is dropped before rows are numbered, so the third entry gets the key "month-1".
  // `leave_hours` matches the pattern for hours before the one for leave, and without a label it
  // keeps its field name.
  const by_month = [{ month: '2026-03', total: 129953.98 }, 'x', { total: 5, leave_hours: 8 }]
  expect(view('salary', { by_month }).monthly).toMatchObject({
    headers: ['月份', '合计', 'leave_hours'],
    rows: [
      { key: '2026-03', cells: ['3月', '¥129,953.98元', '—'] },
      { key: 'month-1', cells: ['—', '¥5.00元', '8 小时'] },
    ],
  })
  const [list] = view('staff', [{ user_id: 7, name: '李梅', earned: 10, work_days: 3 }]).lists
  expect(list).toMatchObject({ title: '员工收入明细', emptyDescription: '暂无员工收入明细' })
  expect(list!.rows).toMatchObject([
    { key: '李梅-7', head: '李梅', cells: ['李梅', '¥10.00元', '—', '—', '—', '3 天'] },
  ])
  // The first cell is the row's heading, so line labels start from the second header.
  expect(list!.rows[0]!.lines.at(-1)).toEqual({ label: '出勤天数', text: '3 天' })
})
