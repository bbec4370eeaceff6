/*
 * Checks the day labels and the grouping of entries against a fixed time, so the results don't
 * depend on the date of the run.
 */
import { expect, it } from 'vitest'
import { groupTransactionsByDay } from './transactionDays'

const on = (transaction_date: string | null, created_at = '2026-12-01 08:00:00') => ({
  transaction_date,
  created_at,
})
/** A Wednesday. */
const NOW = new Date('2027-01-06T00:10:00')

// The week runs from Monday the 4th to Sunday the 10th, so the 3rd and the 11th get full dates.
// Calendar days count, not hours: 23:59:59 is yesterday although only ten minutes have passed.
it.each([
  ['2027-01-06 23:59:00', '今天'],
  ['2027-01-06', '今天'],
  ['2027-01-05 23:59:59', '昨天'],
  ['2027-01-04 08:00:00', '本周 · 周一'],
  ['2027-01-03 23:00:00', '2027年1月3日'],
  ['2027-01-10 23:00:00', '本周 · 周日'],
  ['2027-01-11 00:00:00', '2027年1月11日'],
  ['2027-01-27 08:00:00', '2027年1月27日'],
])('on a Wednesday, shows an entry of %s under %s', (moment, label) => {
  expect([...groupTransactionsByDay([on(moment)], NOW).keys()]).toEqual([label])
})

it('keeps the order of the entries, and uses the creation time if the date is missing', () => {
  const rows = [on('2027-01-06 10:00:00'), on(null), on('2027-01-06 09:00:00')]
  // The third entry joins the first one's group, although another day lies between them.
  expect([...groupTransactionsByDay(rows, NOW)]).toEqual([
    ['今天', [rows[0], rows[2]]],
    ['2026年12月1日', [rows[1]]],
  ])
})
