import { expect, it } from 'vitest'
import type { AnnualIncome } from '@/core/model/independentReports'
import { growthOf, unallocatedText, waysOfPay } from './annualReport'

it.each([
  [12.345, '较 2025 年同期 +12.3%', 'good'],
  [-4, '较 2025 年同期 -4.0%', 'bad'],
  [0, '较 2025 年同期 0.0%', undefined],
  [null, '暂无 2025 年同期数据', undefined],
])('a year grown by %s per cent reads %s', (delta_pct, text, tone) => {
  expect(growthOf({ delta_pct }, 2026)).toEqual(tone ? { text, tone } : { text })
})

it('what no way of pay takes up is told, with its sign', () => {
  const income = (fields: object) => fields as AnnualIncome
  expect(
    [{ unallocated: 0 }, {}, { unallocated: -12.5 }].map((each) => unallocatedText(income(each))),
  ).toEqual(['', '', '超分配 -¥12.50元（奖金/考勤引擎等）'])
  const ways = waysOfPay(income({ by_engine: { piece: 0, attendance: 0 } }))
  expect(ways.map(({ name }) => name)).toEqual(['日工', '小时工', '月薪'])
})
