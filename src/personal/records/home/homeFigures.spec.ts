/*
 * Checks the texts and sums shown on the home page and the clean-up of the product list, with
 * incomplete or uneven data such as a service may return.
 */
import { expect, it } from 'vitest'
import { greetingAt } from '@/core/format/greeting'
import { incomeRows, payTypeText, todayLine } from './homeFigures'
import { normalizeProducts } from './useHomeData'

// Kinds with an amount of 0 get no row. A total from the service wins over the sum of the rows,
// 300 against 100. Side income has its own row but stays out of the total, and alone it gives no
// result at all.
it.each([
  ['one kind', { piece: 120, bonus: 0 }, { total: 120, rows: [['计件工资', 120]] }],
  ['a total from the service', { piece: 100, total: '300' }, { total: 300, rows: [['计件工资', 100]] }],
  [
    'a deduction',
    { piece: 100, overtime: -20 },
    {
      total: 80,
      rows: [
        ['计件工资', 100],
        ['加班', -20],
      ],
    },
  ],
  [
    'side income',
    { bonus: 1, side_income: 50 },
    {
      total: 1,
      rows: [
        ['奖金', 1],
        ['兼职收入（非工资）', 50],
      ],
    },
  ],
  ['only side income', { piece: 0, side_income: 50 }, undefined],
  ['nothing', undefined, undefined],
])("splits the month's income: %s", (_, breakdown, expected) => {
  const income = incomeRows(breakdown as never)
  expect(
    income && { total: income.total, rows: income.rows.map(({ label, yuan }) => [label, yuan]) },
  ).toEqual(expected)
})

// Without a product name, the line falls back to the number of records.
it("summarizes today's records without the fields that the service leaves out", () => {
  const today = { today_amount: '286.5', today_count: 2 } as never as Parameters<typeof todayLine>[0]
  expect(todayLine({ ...today, today_products: '铸件清砂', today_qty: 15, today_unit: 'kg' })).toBe(
    '铸件清砂 15kg · ¥286.50元',
  )
  expect(todayLine(today)).toBe('2笔 · ¥286.50元')
})

it('names the kind of pay and greets by time of day', () => {
  expect(['piece', 'per_piece', 'hourly', 'daily', 'monthly'].map(payTypeText)).toEqual([
    '计件·按件',
    '计件·按件',
    '小时工',
    '日工',
    '日工',
  ])
  expect([5, 6, 11, 13, 17, 18].map(greetingAt)).toEqual([
    '夜深了',
    '早上好',
    '上午好',
    '中午好',
    '下午好',
    '晚上好',
  ])
})

// The second 钻孔 is dropped, as are null and the entry without a name. The one that stays carries
// its name in both fields.
it('offers each product name once, for any shape of the response', () => {
  const list = [{ id: 1, name: '钻孔' }, null, { id: 2, product_name: '钻孔' }, { id: 3 }]
  expect(normalizeProducts({ data: { list } })).toEqual([{ id: 1, name: '钻孔', product_name: '钻孔' }])
})
