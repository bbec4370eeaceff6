/*
 * Runs `quantityText` and `monthFigures` on tables of inputs and compares the exact texts and
 * numbers that a worker reads. The rows cover amounts sent as strings, missing fields and unusable
 * day counts.
 */
import { expect, it } from 'vitest'
import type { SalaryPreview } from '@/core/model/pay/wages'
import { monthFigures, quantityText } from './wageFigures'

it.each([
  [{ total_quantity: 120, unit: '件' }, '120件'],
  [{ total_quantity: 0 }, '0个'],
  [
    {
      total_quantity: null,
      unit: '多单位',
      quantities: [
        { quantity: 120, unit: '件' },
        { quantity: 35.5, unit: '千克' },
      ],
    },
    '120件 · 35.5千克',
  ],
])('shows the output %j as %s', (today, text) => expect(quantityText(today)).toBe(text))

// The rate for time wages comes from `daily_income` if present: 420 / 2 gives 210, although the
// month's 560 includes a bonus. Division is rounded in fen, so 43743 / 2 = 21871.5 becomes 21872,
// shown as 218.72. Days of 'abc' or -2 count as 0, and then `avg_daily` is used if it is above 0.
it.each([
  [{ total_amount: 4500, work_days: 30 }, 'daily', [4500, 30, '单价', '¥150元/工']],
  [{ total_amount: 560, daily_income: 420, work_days: 2 }, 'daily', [560, 2, '单价', '¥210元/工']],
  [{ total_amount: 8500, daily_income: 8500, work_days: 2 }, 'monthly', [8500, 2, '单价', '--']],
  [{ total_amount: '12345.6', work_days: 10 }, 'piece', [12345.6, 10, '日均', '¥1,234.56元']],
  [{ total_amount: 587.43, work_days: 2 }, 'piece', [587.43, 2, '日均', '¥293.72元']],
  [{ total_amount: 437.43, work_days: 2 }, 'piece', [437.43, 2, '日均', '¥218.72元']],
  [{ month_amount: 300, attendance_days: 2 }, null, [300, 2, '日均', '¥150元']],
  [{ total_amount: 0, work_days: 0, avg_daily: 0 }, 'piece', [0, 0, '日均', '--']],
  [{ total_amount: 80, work_days: 'abc' }, 'piece', [80, 0, '日均', '--']],
  [{ total_amount: 80, work_days: -2, avg_daily: 40 }, 'hourly', [80, 0, '单价', '¥40元/工']],
] as const)('the month %j with the salary type %s shows %j', (preview, paid, figures) => {
  const { amount, days, averageLabel, average } = monthFigures({
    ...preview,
    salary_type: paid ?? undefined,
  } as SalaryPreview)
  expect([amount, days, averageLabel, average]).toEqual(figures)
})
