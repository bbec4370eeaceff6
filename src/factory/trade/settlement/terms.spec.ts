/*
 * Checks that terms survive the way into field values and back, and that incomplete choices are
 * refused with the right message.
 */
import { expect, it } from 'vitest'
import type { SettlementTerms } from '@/core/model/trade/trade'
import { faultIn } from '@/ui/forms/faults'
import { choiceOf, estimatedDueDate, NO_TERMS, periodText, termsOf, wrongTerms } from './terms'

const credit = (days: number, monthEnd: 0 | 1 = 0): SettlementTerms => ({
  ...NO_TERMS,
  payment_mode: 'credit',
  payment_days: days,
  month_end_settlement: monthEnd,
})

// Cash has no period, so the field falls back to 30 days and the due date isn't compared. The
// others count from 1 February 2028, a leap year: 60 days are 28 to 29 February plus 32, which is
// 1 April.
it.each([
  [{ ...NO_TERMS, payment_mode: 'cash' as const }, '30天', ''],
  [credit(60), '60天', '2028-04-01'],
  [credit(45), '45天', '2028-03-17'],
  [credit(0, 1), '月底结', '2028-02-29'],
])('keeps the terms %j when they are shown and read again', (terms, period, due) => {
  const choice = choiceOf(terms)
  expect(termsOf(choice)).toEqual(terms)
  expect(periodText(choice)).toBe(period)
  if (due) expect(estimatedDueDate(choice, new Date(2028, 1, 1))).toBe(due)
})

// `choiceOf` turns 0 days into the preset of 30, whereas a typed "0" stays custom and is refused.
it('uses 30 days for credit without a period, but rejects invalid days', () => {
  expect(termsOf(choiceOf(credit(0)))).toEqual(credit(30))
  expect(faultIn(wrongTerms(choiceOf(NO_TERMS)))?.text).toBe('请选择结算方式（现款/赊账）')
  for (const days of ['', '0', 'x']) {
    const choice = { mode: 'credit' as const, period: 'custom' as const, days }
    expect([termsOf(choice), faultIn(wrongTerms(choice))?.text]).toEqual([undefined, '请填写有效账期天数'])
  }
})
