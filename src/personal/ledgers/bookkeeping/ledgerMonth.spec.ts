/*
 * Checks the path from a month's days to ledger text: daysShown filters the days and recomputes
 * their sums, and daySums turns those into text. Headings from dayTitle are tested separately.
 */
import { expect, it } from 'vitest'
import { shortDayText, todayIsoDate } from '@/core/format/dates'
import { dayTitle, daysShown, daySums } from './ledgerMonth'

const days = [
  {
    date: '2026-12-05',
    day_income: 100,
    day_expense: 0.3,
    items: [
      { id: 1, type: 'expense' as const, amount: 0.1 },
      { id: 2, type: 'income' as const, amount: 100 },
      { id: 3, type: 'expense' as const, amount: 0.2 },
    ],
  },
  {
    date: '2026-12-04',
    day_income: 0,
    day_expense: 5,
    items: [{ id: 4, type: 'expense' as const, amount: 5 }],
  },
]

it('shows only days with the chosen type, and its sums', () => {
  expect(daysShown(days, 'all').map(daySums)).toEqual(['收 ¥100.00元 · 支 ¥0.30元', '支 ¥5.00元'])
  // The second day has no income entries, so it is dropped instead of being shown empty.
  expect(daysShown(days, 'income').map(daySums)).toEqual(['收 ¥100.00元'])
  expect(daysShown(days, 'expense').map(({ day_income, day_expense }) => [day_income, day_expense])).toEqual([
    [0, 0.3],
    [0, 5],
  ])
})

it('names a day by its date, and today as today', () => {
  expect(dayTitle('2026-12-05T08:00')).toBe('12月5日')
  expect(dayTitle(todayIsoDate())).toBe(`今天 ${shortDayText(todayIsoDate())}`)
  // Without two hyphens, the text isn't taken for a date.
  expect(dayTitle('更早')).toBe('更早')
})
