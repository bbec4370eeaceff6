/*
 * Checks the amount still owed together with the repayment line, for an advance of 600 in
 * different states.
 */
import { expect, it } from 'vitest'
import type { Advance } from '@/core/model/pay/advances'
import { remainingAmount, repaymentText } from './advanceStates'

it.each([
  [{ status: 'pending', deduct_month: '2027-03' }, 600, '扣款月：2027年3月'],
  [
    { status: 'approved', left_amount: 364.8, deduct_month: '2027-04' },
    364.8,
    '已扣 ¥235.20 · 扣款月：2027年4月',
  ],
  [{ status: 'approved', left_amount: 256.01, deduct_month: null }, 256.01, '已扣 ¥343.99 · 已离职'],
  [{ status: 'pending', deduct_month: null }, 600, '没有工资可以扣还，不能再借支'],
  [{ status: 'approved', left_amount: 0, deduct_month: '2027-03' }, 600, '扣款月：2027年3月'],
])('an advance of ¥600 with %j shows %d and the text %s', (fields, owed, text) => {
  const advance = { id: 1, user_id: 2, amount: 600, created_at: '', ...fields } as Advance
  // Only a part of the line is compared. With 364.8 left, 600 - 364.8 gives the 235.20 deducted;
  // with 0 left, the amount falls back to 600.
  expect([remainingAmount(advance), repaymentText(advance)]).toEqual([owed, expect.stringContaining(text)])
})
