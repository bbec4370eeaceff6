/*
 * Checks the supplier book's rules without a service or a rendered form. Typed lines go through
 * the same functions that build the request, add up the debt and report errors, so the tests show
 * that these agree on which lines count. The others cover due dates and the names shown for
 * customers.
 */
import { expect, it, vi } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import {
  blankDelivery,
  blankGoods,
  bodyOfDelivery,
  customerName,
  deliveryDueText,
  isOverdue,
  countUnsavedLines,
  owedForLines,
  payerName,
  wrongInGoods,
} from './supplierBook'

/**
 * Quantities and prices are text, as typed in the form.
 */
const line = (product_name: string, quantity: string, unit_price = '') => ({
  ...blankGoods(),
  product_name,
  quantity,
  unit_price,
})

it('counts only complete lines as owed, and rounds each to the fen', () => {
  // The second line lacks a name and the third has quantity 0, so both are dropped. The full-width
  // ３ is read as 3.
  const lines = [
    line('螺丝', '100', '0.5'),
    line('', '100', '2'),
    line('垫片', '0', '3'),
    line('销', '３', '0.335'),
  ]
  const { items } = bodyOfDelivery({ ...blankDelivery(), items: lines })
  expect(items.map(({ product_name, quantity }) => [product_name, quantity])).toEqual([
    ['螺丝', 100],
    ['销', 3],
  ])
  // 100 × 0.5 gives 5000 fen, and 3 × 0.335 = 1.005 yuan is rounded up to 101.
  expect(owedForLines(lines)).toBe(5101)
  // The untouched blank line isn't counted, although its unit is prefilled.
  expect(countUnsavedLines([...lines, blankGoods(), { ...blankGoods(), spec: 'M8' }])).toBe(3)
})

// In the last case one complete line is enough, and the bad numbers of a nameless line are
// ignored.
it.each([
  [[line('', '5', '2')], '请填写货物'],
  [[line('螺丝', '-5', '2')], '请输入有效数量'],
  [[line('螺丝', '5', '.')], '请输入有效单价'],
  [[line('样品', '1'), line('', '-5', '.')], undefined],
])('validates goods %j: %s', (lines, wrong) => {
  expect(faultIn({ items: wrongInGoods(lines) })?.text).toBe(wrong)
})

it('marks the missing quantity of a named product', () => {
  expect(wrongInGoods([line('螺丝', '')])).toEqual([{ quantity: '请填写货物' }])
})

// Text that isn't a number counts as 0 days, which means full payment.
it.each([
  ['30', 'credit', 30],
  ['0', 'full', 0],
  ['', 'full', 0],
  ['下月', 'full', 0],
])('reads a term of "%s" days for a new customer as %s', (days, payment_mode, payment_days) => {
  const body = bodyOfDelivery({ ...blankDelivery(), days, contact_name: ' 老李 ' })
  expect(body).toMatchObject({ payment_mode, payment_days, contact_name: '老李', entity_name: null })
  // An existing customer is sent by id alone, without terms.
  expect(bodyOfDelivery({ ...blankDelivery(), days }, { id: 7 })).toEqual({
    items: [],
    note: null,
    relation_id: 7,
  })
})

it('is overdue from the day after the due date until it is paid', () => {
  const due = { status: 'unpaid' as const, due_date: '2027-01-10' }
  expect([isOverdue(due, '2027-01-10'), isOverdue(due, '2027-01-11')]).toEqual([false, true])
  expect(isOverdue({ ...due, status: 'paid' }, '2027-02-01')).toBe(false)
  expect(isOverdue({ status: 'unpaid', due_date: null }, '2027-02-01')).toBe(false)
})

it('shows the payment date instead of the due date once paid', () => {
  // Only `Date` is faked, which pins today and leaves real timers running.
  vi.useFakeTimers({ now: new Date('2027-01-02T12:00'), toFake: ['Date'] })
  const delivery = { due_date: '2027-02-01', paid_at: '2027-01-02 11:20:00', payment_days: 30 }
  expect(deliveryDueText({ ...delivery, status: 'paid' })).toBe('到账日：1月2日 · 账期 30 天')
  expect(deliveryDueText({ ...delivery, status: 'unpaid', paid_at: null })).toBe(
    '约定日：2月1日 · 账期 30 天',
  )
  vi.useRealTimers()
})

it('names a customer by the first known name', () => {
  // Here the linked name is missing, so the factory number wins over `entity_name`; `payerName`
  // has no such step.
  expect(customerName({ id: 1, bind_type: 'invite', factory_id: 12, entity_name: '宏达' })).toBe('工厂#12')
  expect(customerName({ id: 1, bind_type: 'manual', contact_name: '老李' })).toBe('老李')
  expect(customerName({ id: 1 })).toBe('（未命名客户）')
  expect(payerName({ bind_type: 'invite', entity_name: '宏达' })).toBe('宏达')
  expect(payerName({})).toBe('客户')
})
