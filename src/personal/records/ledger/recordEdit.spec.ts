/*
 * Checks how a record becomes an editable form, how corrections are validated, and which fields
 * are sent. The cases start from `editOf` and overwrite single fields, as a user would.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import type { IndependentWorkRecord } from '@/core/model/independent'
import { bodyOfEdit, editOf, type RecordEdit, wrongInEdit } from './recordEdit'

/**
 * One record for each kind of pay under test. Only this one has a date, which is why the other two
 * expected bodies below lack it.
 */
const piece = { id: 1, settlement_mode: 'piece_quantity', quantity: 120, work_date: '2027-01-05' } as const
const weighed = { id: 2, settlement_mode: 'piece_weight', gross_weight: 40, tare_weight: 1.5 } as const
const daily = { id: 3, settlement_mode: 'daily', amount: '280.00', paid_on_workday: 1 } as const

// A valid reason is filled in before the typed fields, so each case fails only for what it names.
// The first overwrites it with one character between spaces, which don't count towards the length.
it.each<[string, IndependentWorkRecord, Partial<RecordEdit>, string | undefined]>([
  ['a reason of one character', piece, { edit_reason: ' 错 ' }, '请填写修改原因'],
  ['no quantity', piece, { quantity: '' }, '数量必须大于 0'],
  ['a letter in the quantity', piece, { quantity: '12o' }, '数量必须大于 0'],
  ['a tare as heavy as the gross', weighed, { tare_weight: '40' }, '皮重不能为负，且必须小于毛重'],
  ['a negative tare', weighed, { tare_weight: '-1' }, '皮重不能为负，且必须小于毛重'],
  ['no tare', weighed, { tare_weight: '' }, undefined],
  ['an empty wage', daily, { amount: ' ' }, '请填写有效金额'],
  ['a wage of 0', daily, { amount: '0' }, undefined],
])('validates a correction with %s', (_, record, typed, wrong) => {
  expect(faultIn(wrongInEdit({ ...editOf(record), edit_reason: '数量记错', ...typed }, record))?.text).toBe(
    wrong,
  )
})

it("sends only the fields that apply to the record's kind of pay", () => {
  const sent = (record: IndependentWorkRecord, typed: Partial<RecordEdit> = {}) =>
    bodyOfEdit({ ...editOf(record), edit_reason: ' 记错了 ', ...typed }, record)
  // Full-width digits must be read as the number 12, and the reason is sent trimmed.
  expect(sent(piece, { quantity: '１２' })).toEqual({
    work_date: '2027-01-05',
    note: '',
    edit_reason: '记错了',
    quantity: 12,
  })
  // `toEqual` ignores keys whose value is undefined, so such keys in the body would go unnoticed.
  expect(sent(weighed)).toEqual({ note: '', edit_reason: '记错了', gross_weight: 40, tare_weight: 1.5 })
  expect(sent(daily)).toEqual({ note: '', edit_reason: '记错了', paid_on_workday: 1, amount: 280 })
})

it('shows penalties without a minus sign, and reads amounts given in fen', () => {
  expect(editOf({ id: 4, settlement_mode: 'daily', amount: '-50.00' }).amount).toBe('50.00')
  // 28050 fen become 280.5 without a trailing zero, while an amount given as text keeps both
  // decimals.
  expect(editOf({ id: 5, settlement_mode: 'daily', amount_cents: 28050 }).amount).toBe('280.5')
})
