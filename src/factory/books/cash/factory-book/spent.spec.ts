/*
 * Checks both ratings of a budget at the limits of their tones, which differ: 70% is `warn` for
 * overviews, but only `info` on the budget page.
 */
import { expect, it } from 'vitest'
import type { BookkeepingBudget } from '@/core/model/books/cash'
import { budgetProgress, spentLevel } from './spent'

// The tone follows the rounded percentage, so 69.4 becomes 69 and stays `good`. An amount of 0 is
// divided as 1, which makes 0.5 into 50%.
it.each([
  [95, 100, 95, 'bad'],
  [150, 100, 100, 'bad'],
  [70, 100, 70, 'warn'],
  [69.4, 100, 69, 'good'],
  [0.5, 0, 50, 'good'],
])('shows %d spent of %d as %d %% in %s', (spent, amount, percent, tone) => {
  expect(spentLevel({ spent, amount })).toEqual({ percent, tone })
})

it.each([
  [850, false, 85, 'warn'],
  [1200, true, 120, 'bad'],
  [800, false, 80, 'warn'],
  [500, false, 50, 'info'],
  [490, false, 49, 'good'],
])('rates a budget of 1000 with %d spent', (spent, is_over_budget, percent, tone) => {
  const budget = { spent, amount: 1000, is_over_budget } as BookkeepingBudget
  expect(budgetProgress(budget)).toEqual({ percent, tone })
})
