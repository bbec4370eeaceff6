/*
 * Checks the day count of a leave and the wage text shown before approval.
 */
import { expect, it } from 'vitest'
import { approvalOf, leaveDays } from './leaveDays'

// Both ends count: 1 to 3 March is 2 days apart, plus 1. Reversed dates give -4 + 1 = -3, raised
// to 1.
it.each([
  ['2027-03-01', '2027-03-01', 1],
  ['2027-03-01', '2027-03-03', 3],
  ['2027-03-05', '2027-03-01', 1],
  ['2027-03-05', null, 0],
])('leave from %s to %s takes %d days', (start_date, end_date, days) => {
  expect(leaveDays({ start_date, end_date })).toBe(days)
})

it.each([
  [' 休班 ', '不扣本月工资'],
  ['调休', '不扣本月工资'],
  ['病假', '按天扣本月工资'],
  ['', '「请假」通过后按天扣本月工资'],
])('the confirmation before approving "%s" says: %s', (type, text) => {
  const leave = { id: 1, user_id: 1, type, status: 'pending', created_at: '' }
  expect(approvalOf(leave).message).toContain(text)
})
