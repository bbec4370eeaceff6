/*
 * Checks the calculations behind a month's pay with fixed numbers: the day of a shift, unpaid
 * leave, monthly salary and hourly pay. Plain objects are passed in directly, so no test factory
 * is needed.
 */
import { expect, it } from 'vitest'
import { daysOfMonth } from '../../../clock'
import type { Row } from '../../../database'
import { NO_PAY_AGREED } from '../../../payTerms'
import type { Attendance } from '../base/rows'
import { leaveDays, monthlySalary, timeLines } from './payForTime'
import { shiftDay } from './shiftAllowances'

// For a shift past midnight, 02:00 on 1 April still belongs to 31 March, even across the month's
// end.
it.each([
  ['22:00', '06:00', '2027-03-05 23:10:00', '2027-03-05'],
  ['22:00', '06:00', '2027-04-01T02:00', '2027-03-31'],
  ['22:00', '06:00', '2027-03-05 12:00:00', undefined],
  ['12:00', '15:00', '2027-03-05T14:59', '2027-03-05'],
  ['12:00', '15:00', '2027-03-05T15:01', undefined],
  ['12:00', '15:00', '', undefined],
])(
  'in an allowance from %s to %s, work at %s belongs to the shift of %s',
  (start_time, end_time, moment, day) => {
    expect(shiftDay({ start_time, end_time }, moment)).toBe(day)
  },
)

it('deducts each day of unpaid leave once, and never days off', () => {
  const leave = (type: string, start_date: string, end_date: string, status = 'approved') => ({
    user_id: 1,
    user_name: '李明',
    type,
    start_date,
    end_date,
    reason: null,
    status,
  })
  // 1 and 2 March come from the first leave and 3 March from the second; their shared day counts
  // once. Days off (调休) and pending requests add nothing, which leaves 3.
  const leaves = [
    leave('事假', '2027-02-27', '2027-03-02'),
    leave('病假', '2027-03-02', '2027-03-03'),
    leave('调休', '2027-03-10', '2027-03-12'),
    leave('事假', '2027-03-20', '2027-03-20', 'pending'),
  ]
  expect(leaveDays(leaves, daysOfMonth('2027-03'))).toBe(3)
})

// Two of 26 days cost 50,000 fen. More leave than days gives 0, not a negative salary.
it.each([
  [{ days: 26, leave: 0, part: 1 }, 650_000],
  [{ days: 26, leave: 2, part: 1 }, 600_000],
  [{ days: 26, leave: 30, part: 1 }, 0],
  [{ days: 31, leave: 0, part: 0.5 }, 325_000],
])('calculates a salary of 6500 yuan with %j as %d fen', (terms, fen) => {
  expect(monthlySalary(650_000, terms)).toBe(fen)
})

it('pays hours by the minute: 8 hours 40 at 52.10 yuan are 451.53', () => {
  const day = { id: 1, punch_date: '2027-03-05', punch_in: '08:20:00', punch_out: '17:00:00' }
  const terms = { ...NO_PAY_AGREED, salary_type: 'hourly' as const, hourly_rate: 52.1 }
  // 520 minutes at 5210 fen an hour are 45,153.33 fen. Rounding to 8.67 hours first would give
  // 451.71 yuan.
  const [line] = timeLines(terms, day.punch_date, true, [day as Row<Attendance>])
  expect(line?.fen).toBe(45_153)
})
