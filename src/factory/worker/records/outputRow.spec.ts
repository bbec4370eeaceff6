/*
 * Checks the texts of a worker's output records and the rule that decides whether a statement
 * settles a record. The functions are pure, so each case passes plain objects and compares the
 * result.
 */
import { expect, it } from 'vitest'
import { isSettledBy, outputText, recordLine, timeText } from './outputRow'

// A tare of 0 is shown as a dash, like a missing weight. The last row has no `net_weight`, so its
// `quantity` of 8.2 stands in for it.
it.each([
  [
    { quantity: 12, unit: '件', unit_price: 1.5, work_time: '2024-05-01 08:30', quality: 'returned' },
    ['12件 · 单价 ¥1.50元/件 · 退回品', '2024-05-01 08:30:00'],
  ],
  [
    {
      quantity: 8.2,
      unit: '千克',
      gross_weight: 10.3,
      tare_weight: 2.1,
      net_weight: 8.2,
      unit_price: 200,
      rate_unit: '吨',
      work_date: '2024-05-01',
    },
    ['毛10.3 / 皮2.1 / 净8.2千克 · 单价 ¥200.00元/吨', '2024-05-01'],
  ],
  [
    { quantity: 8.2, gross_weight: 8.2, tare_weight: 0, work_date: '2024-05-01' },
    ['毛8.2 / 皮— / 净8.2千克', '2024-05-01'],
  ],
])('shows %j as %j', (record, lines) =>
  expect([outputText({ id: 1, ...record }), timeText({ id: 1, ...record })]).toEqual(lines),
)

it('names the worker only to the boss', () => {
  const record = {
    id: 1,
    user_name: '陈阿秀',
    product_name: '合页',
    quantity: 20,
    unit: '个',
    amount: 8.52,
    work_date: '2027-01-05',
  }
  expect(recordLine(record, true)).toBe('陈阿秀 · 合页 ×20个 · ¥8.52元 · 2027-01-05')
  expect(recordLine(record, false)).toBe('合页 ×20个 · ¥8.52元 · 2027-01-05')
})

it.each([
  [{ status: 'approved' }, true],
  [{ status: 'paid' }, true],
  [{ status: 'calculated', locked: 1 as const }, true],
  [{ status: 'calculated' }, false],
  [{ status: 'paid', salary_month: '2026-12' }, false],
  [{ status: 'paid', user_id: 8 }, false],
])('a statement with %j settles the record: %j', (statement, isSettled) => {
  // The case is spread last, so it can replace the matching worker or month. User 8 or month
  // 2026-12 then belongs to another statement, and even 'paid' doesn't settle this record.
  const own = { id: 5, user_id: 7, salary_month: '2027-01', ...statement }
  expect(isSettledBy([own], { id: 1, user_id: 7, salary_month: '2027-01' })).toBe(isSettled)
})
