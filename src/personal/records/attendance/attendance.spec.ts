/*
 * Checks the calendar grid and the salary agreement as pure functions, with today passed in, so
 * results don't depend on the clock.
 */
import { expect, it } from 'vitest'
import { agreementOf, wrongInAgreement } from './agreement'
import { monthGrid } from './monthGrid'

// Covers both edges of the week, Sunday as 1 and Saturday as 7, and a leap February.
it.each([
  ['2026-11', 1, 30],
  ['2026-08', 7, 31],
  ['2028-02', 3, 29],
])('%s begins in column %i and has %i days', (month, firstColumn, length) => {
  const grid = monthGrid(month, '2030-01-01')
  expect([grid.firstColumn, grid.days.length]).toEqual([firstColumn, length])
})

it('marks only future days as ahead', () => {
  const ahead = (month: string) => monthGrid(month, '2027-01-30').days.filter(({ isAhead }) => isAhead)
  expect(ahead('2027-01').map(({ date }) => date)).toEqual(['2027-01-31'])
  expect([ahead('2026-12').length, ahead('2027-02').length]).toEqual([0, 28])
})

// 0.29 × 100 is slightly below 29 in floating point, so cutting off decimals would lose a fen.
// Days are cut, not rounded: 26.7 gives 26.
it('sends the agreement in whole fen and whole days', () => {
  expect(agreementOf({ salary: '0.29', days: '26.7' }, '2027-01')).toEqual({
    salary_month: '2027-01',
    monthly_salary_cents: 29,
    full_attendance_days: 26,
  })
  expect(wrongInAgreement({ salary: '80o0', days: '26' })).toEqual({ salary: '请输入约定月薪', days: false })
  expect(wrongInAgreement({ salary: '8000', days: '0.5' })).toEqual({ salary: false, days: '请输入满勤天数' })
})
