/*
 * Checks the texts and totals of the worker's salary pages: the rate of a past month, the parts of
 * a statement, the current pay terms, fines and output by day. The inputs include older field
 * names, stored terms that can't be parsed and records without a date, since each of these must
 * still give a readable result.
 */
import { describe, expect, it } from 'vitest'
import { daysOf, totalOf } from './dailyDetail'
import { agreedPay, compositionText, currentTier, fineReason, wageParts } from './payTexts'
import { rateLine, rateTag } from './rateSnapshot'

describe('the rate that a month was paid by', () => {
  // A piece rate of 0 is shown, but a time rate of 0 is skipped, so the fourth row falls through
  // to the monthly salary. Hourly pay has no unit for the tag, which leaves only the tier there.
  // Broken JSON and null both read as empty terms.
  it.each([
    [{ tier_name: 'A档', salary_type: 'daily', daily_wage: 200 }, 'A档 ¥200.00元/天', 'A档 · 日薪 ¥200.00元'],
    [{ salary_type: 'piece', piece_rate: 0 }, '¥0.00元/件', '计件 ¥0.00元/件'],
    [{ salary_type: 'piece', piece_rate: 0.358 }, '¥0.358元/件', '计件 ¥0.358元/件'],
    [{ salary_type: 'daily', daily_wage: 0, monthly_salary: 3000 }, '¥3,000.00元/月', '月薪 ¥3,000.00元'],
    [{ tier_name: 'B档', salary_type: 'hourly', hourly_rate: 25 }, 'B档', 'B档 · 时薪 ¥25.00元'],
    ['{"tier_name":"C档"}', 'C档', 'C档'],
    ['{"tier_name', '', ''],
    [null, '', ''],
  ])('%j', (snapshot, tag, line) => {
    expect([rateTag(snapshot), rateLine(snapshot)]).toEqual([tag, line])
  })
})

it('lists only the parts that a statement has, with old and new field names', () => {
  const row = { id: 1, user_id: 1, salary_month: '2025-03' }
  // Without `borrow_deduct`, the advance is what remains of `deduct_amount` after fines and
  // overpayments: 200 - 0 - 0.
  expect(
    compositionText({ ...row, base_salary: 0, production_amount: 1234.5, bonus: 50, deduct_amount: 200 }),
  ).toBe('基本0.00 + 计件1,234.50 + 其他50.00 + 借支扣款-200.00')
  expect(compositionText({ ...row, base_amount: 3000, bonus_amount: 0, deduct_amount: 0 })).toBe(
    '基本3,000.00 + 计件0.00',
  )
  const late = { deduct_amount: 210, borrow_deduct: 200, attendance_fine: 10 }
  expect(compositionText({ ...row, ...late })).toBe('基本0.00 + 计件0.00 + 借支扣款-200.00 + 考勤罚款-10.00')
})

// `piece_amount` includes the time wage, so that is subtracted first: 330.3 - 210 leaves 120.3 for
// piece work.
it.each([
  [{ piece_amount: 0 }, ['计件 0']],
  [{ piece_amount: '120.5', base_amount: 0 }, ['计件 120.5']],
  [{ piece_amount: 210, base_amount: 210 }, ['计时 210']],
  [{ piece_amount: 330.3, base_amount: 210 }, ['计件 120.3', '计时 210']],
])('splits the wage %j into piece work and time wages: %j', (month, parts) => {
  expect(wageParts(month).map(({ name, yuan }) => `${name} ${yuan}`)).toEqual(parts)
})

it('shows a pieceworker without a tier that he is paid by the piece before his first report', () => {
  const terms = agreedPay(null, { salary_type: 'piece', piece_income: 0, daily_salary: 0 })
  expect(terms).toEqual([{ name: '计件单价', text: '按产品单价' }])
})

it('a tier applies through its last day', () => {
  const [old, last, open] = [
    { tier_name: '旧档', expired_at: '2025-03-09' },
    { tier_name: '末日', expired_at: '2025-03-10' },
    { tier_name: '现档' },
  ]
  // Both `last` and `open` are valid on this day, and the first in the list wins. Dates are
  // compared as ISO text, so the format must stay YYYY-MM-DD.
  expect(currentTier([old, last, open], '2025-03-10')).toBe(last)
  expect(currentTier([old, open], '2025-03-10')).toBe(open)
  expect(currentTier([old], '2025-03-10')).toBeUndefined()
})

it.each([
  [12, 5, '迟到12分钟 / 早退5分钟'],
  [0, 5, '早退5分钟'],
  [0, 0, '考勤异常'],
])('a fine for %i minutes late and %i early reads %s', (late_minutes, early_minutes, text) => {
  expect(fineReason({ date: '2025-03-01', late_minutes, early_minutes, amount: 10 })).toBe(text)
})

it('groups a month’s output by day, with separate totals for pieces and kilograms', () => {
  // Record 3 has no `work_date` and takes its day from `created_at`. Record 4 has neither and is
  // dropped. The amounts 0.1 and 0.2 must give exactly 0.3, which plain floating-point addition
  // would miss.
  const records = [
    { id: 1, work_date: '2025-03-02', quantity: 100, unit: '件', amount: 0.1 },
    { id: 2, work_date: '2025-03-03', quantity: 5, unit: '件', amount: 1 },
    { id: 3, created_at: '2025-03-02 08:00:00', quantity: 35.5, unit: '千克', amount: 0.2 },
    { id: 4, quantity: 9, unit: '件', amount: 9 },
  ]
  const days = daysOf(records)
  expect(days.map(({ day, quantities, yuan }) => [day, quantities, yuan])).toEqual([
    ['2025-03-03', '5件', 1],
    ['2025-03-02', '100件 · 35.5千克', 0.3],
  ])
  expect(totalOf([])).toEqual({ quantities: '0件', yuan: 0 })
})
