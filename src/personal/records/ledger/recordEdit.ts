import { centsToYuan } from '@/core/format/money'
import type { IndependentWorkRecord, WorkRecordEdit } from '@/core/model/independent'
import { recordDateText } from '../recordFields'
import type { ValidationErrors } from '@/ui/forms/faults'
import { readTyped } from '@/core/format/typedNumber'

/** Fields of the form for correcting a record. */
export interface RecordEdit {
  quantity: string
  gross_weight: string
  tare_weight: string
  amount: string
  work_date: string
  note: string
  paid_on_workday: boolean
  edit_reason: string
}

/** Whether the record was paid by time. Then its amount is edited; for piecework, it is calculated. */
export const isRecordPaidByTime = ({ settlement_mode }: IndependentWorkRecord) =>
  ['daily', 'hourly', 'monthly'].includes(String(settlement_mode))

const typed = (value: unknown) => String(value ?? '')

/** Penalties are stored as negative amounts, but typed without a sign. */
function amountOf({ amount, amount_cents }: IndependentWorkRecord): string {
  const yuan = amount ?? (amount_cents == null ? undefined : centsToYuan(amount_cents))
  return typed(yuan).replace(/^-/, '')
}

/** Fills the form from a record. */
export const editOf = (record: IndependentWorkRecord): RecordEdit => ({
  quantity: typed(record.quantity),
  gross_weight: typed(record.gross_weight),
  tare_weight: typed(record.tare_weight),
  amount: amountOf(record),
  work_date: recordDateText(record.work_date),
  note: record.note ?? '',
  paid_on_workday: Number(record.paid_on_workday) === 1,
  edit_reason: '',
})

/** Gross minus tare weight; undefined unless that is above 0. */
export function netWeightOf({ gross_weight, tare_weight }: RecordEdit): number | undefined {
  const net = readTyped(gross_weight) - readTyped(tare_weight)
  return net > 0 ? Number(net.toFixed(2)) : undefined
}

/** Validation errors of the form, for the fields that apply to the record. */
export function wrongInEdit(edit: RecordEdit, record: IndependentWorkRecord): ValidationErrors<RecordEdit> {
  const { quantity, gross_weight, tare_weight, amount, edit_reason } = edit
  const mode = record.settlement_mode
  return {
    edit_reason: edit_reason.trim().length < 2 && '请填写修改原因',
    ...(mode === 'piece_quantity' && { quantity: !(readTyped(quantity) > 0) && '数量必须大于 0' }),
    ...(mode === 'piece_weight' && {
      gross_weight: !(readTyped(gross_weight) > 0) && '毛重必须大于 0',
      tare_weight: !(readTyped(tare_weight) >= 0 && netWeightOf(edit)) && '皮重不能为负，且必须小于毛重',
    }),
    // An empty field must not be saved as 0.
    ...(isRecordPaidByTime(record) && {
      amount: !(amount.trim() && readTyped(amount) >= 0) && '请填写有效金额',
    }),
  }
}

/** The correction to send, with only the fields that apply to the record. */
export function bodyOfEdit(edit: RecordEdit, record: IndependentWorkRecord): WorkRecordEdit {
  const { work_date, note, edit_reason } = edit
  const common = { ...(work_date && { work_date }), note, edit_reason: edit_reason.trim() }
  if (isRecordPaidByTime(record))
    return { ...common, paid_on_workday: edit.paid_on_workday ? 1 : 0, amount: readTyped(edit.amount) }
  if (record.settlement_mode === 'piece_quantity') return { ...common, quantity: readTyped(edit.quantity) }
  if (record.settlement_mode === 'piece_weight')
    return { ...common, gross_weight: readTyped(edit.gross_weight), tare_weight: readTyped(edit.tare_weight) }
  return common
}
