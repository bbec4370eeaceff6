/*
 * Checks the percentages of the bars: with 200 as the largest amount, 50 gives 25.
 */
import { expect, it } from 'vitest'
import { monthBars } from './monthBars'

it('gives the best month the longest bar', () => {
  const months = [0, 50, 200].map((amount, at) => ({ month: `2026-0${at + 1}`, amount }))
  expect(monthBars(months).map(({ name, percent }) => [name, percent])).toEqual([
    ['1月', 0],
    ['2月', 25],
    ['3月', 100],
  ])
  // The largest amount is zero here, and 0 / 0 would be NaN.
  expect(monthBars([{ month: '2026-01', amount: 0 }])[0]!.percent).toBe(0)
})
