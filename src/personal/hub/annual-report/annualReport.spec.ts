/*
 * Checks the text for unallocated income and the list of income by type of pay.
 */
import { expect, it } from 'vitest'
import type { AnnualIncome } from '@/core/model/independentReports'
import { unallocatedText, incomeByPayType } from './annualReport'

it('shows the difference between work income and the sum of all types of pay', () => {
  const income = (fields: object) => fields as AnnualIncome
  expect(
    [{ unallocated: 0 }, {}, { unallocated: -12.5 }].map((each) => unallocatedText(income(each))),
  ).toEqual(['', '', '超分配 -¥12.50元（奖金/考勤引擎等）'])
  // The three expected types appear although `by_engine` has no entry for them, while the two
  // given as 0 are left out.
  const types = incomeByPayType(income({ by_engine: { piece: 0, attendance: 0 } }))
  expect(types.map(({ name }) => name)).toEqual(['日工', '小时工', '月薪'])
})
