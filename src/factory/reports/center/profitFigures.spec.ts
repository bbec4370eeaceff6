/*
 * Checks which costs of a profit report are listed, and how a month without sales is classified.
 */
import { expect, it } from 'vitest'
import { costsOf, noSalesKind } from './profitFigures'

it('leaves out costs of zero', () => {
  const costs = costsOf({ materialCost: 300, laborCost: 100, otherCost: 0, materialCostLabel: '' })
  expect(costs.map(({ label }) => label)).toEqual(['物料采购额', '人工成本'])
})

// Only zero sales give a kind; a loss with sales, as in the last case, gives none.
it.each([
  [0, 1200, -1200, 'costs'],
  [0, 0, 0, 'nothing'],
  [500, 0, 500, undefined],
  [500, 900, -400, undefined],
])('describes a month with sales of %d and costs of %d', (revenue, totalCost, netProfit, kind) => {
  expect(noSalesKind({ revenue, totalCost, netProfit })).toBe(kind)
})
