/*
 * Checks the month's ledger figures, the gap between wages due and wages booked, the newest
 * entries, open loans and the spoken label of an entry. `income` builds the entries for most
 * cases, and the functions get plain objects, so no case needs a service.
 */
import { expect, it } from 'vitest'
import type { BookkeepingItem, BorrowingEntry } from '@/core/model/bookkeeping'
import { figuresOf, latestEntries, outstandingLoans, entryAriaLabel, wageDue, wageGap } from './bill'

const income = (id: number, source: string, amount: number): BookkeepingItem => ({
  id,
  type: 'income',
  source,
  amount,
})

// Only work_auto and salary_paid count as work: 500 + 100 = 600, which leaves 1000 − 600 = 400 on
// the side. Attendance pay of 50 makes work 650 and the total 1050, and expenses of 300 leave 750.
// A current balance of 0 in the statistics falls through to 120.
it('derives work income from the entries when the service does not split it', () => {
  const items = [income(1, 'work_auto', 500), income(2, 'salary_paid', 100), income(3, 'manual', 400)]
  const list = { month_income: 1000, month_expense: 300, days: [{ date: '2027-01-05', items }] }
  const figures = figuresOf(list, { month_attendance_wage: 50, current_balance: 0 }, { current_balance: 120 })
  expect(figures).toMatchObject({
    record: 600,
    side: 400,
    work: 650,
    total: 1050,
    balance: 750,
    everything: 120,
  })
  const split = {
    total: 9,
    expense: 8,
    balance: 1,
    side: 2,
    work: { total: 7, record: 6, attendance: 1 },
  }
  // The service's split takes precedence: record is 6, although the entries would add up to 600.
  expect(figuresOf(list, { breakdown: split }, {})).toMatchObject({ record: 6, side: 2, work: 7, total: 9 })
})

// Plain floating-point subtraction would give 0.3 − 0.2 = 0.09999999999999998. A pending amount of
// 0 is a known value, so the piece amount of 5 must not replace it.
it('returns the exact difference between wages due and recorded wages', () => {
  const figures = figuresOf({ days: [{ date: '', items: [income(1, 'work_auto', 0.2)] }] }, {}, {})
  expect(wageGap(wageDue({ pending_amount: '0.30' }), figures)).toBe(0.1)
  expect(wageGap(wageDue({ piece_amount: 0.1, fixed_amount: 0.1 }), figures)).toBe(0)
  expect(wageDue({ pending_amount: 0, piece_amount: 5 })).toBe(0)
})

// 23:00 UTC on 5 March is already 6 March in China, but text that starts with a date keeps that
// date, even at 23:30Z. Within a day the higher id comes first, so id 3 is the sixth entry and
// drops out.
it('returns the newest five entries, with timestamps as days in China', () => {
  const days = [
    { date: '2026-03-05T23:30:00Z', items: [income(1, 'work_auto', 1), income(9, 'work_auto', 1)] },
    { date: Date.UTC(2026, 2, 5, 23) as unknown as string, items: [income(2, 'work_auto', 1)] },
    { date: '2026-03-01', items: [3, 4, 5].map((id) => income(id, 'manual', 1)) },
  ]
  expect(latestEntries({ days }).map(({ id, day }) => `${day} ${id}`)).toEqual([
    '2026-03-06 2',
    '2026-03-05 9',
    '2026-03-05 1',
    '2026-03-01 5',
    '2026-03-01 4',
  ])
})

it('names the entry, its source and that it can be opened, for screen readers', () => {
  const entry = { ...income(1, 'work_auto', 60), category_name: '工资', note: '加班 1笔', work_record_id: 7 }
  expect(entryAriaLabel({ ...entry, day: '2026-12-31' })).toBe(
    '工资，备注 加班 1笔，12月31日 周四，记工自动，收入 ¥60.00元，点击查看详情',
  )
})

it('leaves out settled loans', () => {
  const loan = (type: string, amount: string, status: string) =>
    ({ type, amount, status }) as unknown as BorrowingEntry
  const loans = [loan('借出', '500', '逾期'), loan('借出', '300', '已结清'), loan('借入', '20.5', '未到期')]
  expect(outstandingLoans(loans)).toEqual({ lent: 500, borrowed: 20.5 })
})
