/*
 * Checks the rounding of partial refunds and the limit for returned quantities.
 */
import { expect, it } from 'vitest'
import { refundOf, wrongReturn } from './saleReturn'

it('refunds the odd fen in only one of three equal returns', () => {
  // The running totals round to 0.33, 0.67 and 1.00, and each refund is the difference between two
  // of them.
  const refunds = [0, 1, 2].map((returned_quantity) => refundOf({ unit_price: 0.333, returned_quantity }, 1))
  expect(refunds).toEqual([0.33, 0.34, 0.33])
})

it.each([
  ['10', ''],
  ['10.0000000001', ''],
  ['10.001', '退货数量不能超过可退量 10'],
  ['0', '请填写有效退货数量'],
  ['两个', '请填写有效退货数量'],
])('validates a return of %j if 10 are left: %j', (typed, wrong) => {
  expect(wrongReturn(typed, 10)).toBe(wrong)
})
