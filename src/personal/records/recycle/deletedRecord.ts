/*
 * Writes the title and the detail line for a deleted work record, leaving out whatever the record
 * lacks.
 */
import { formatDateTime, formatDateTimeShort } from '@/core/format/dates'
import { centsToYuan, formatMoney } from '@/core/format/money'
import type { DeletedWorkRecord } from '@/core/model/independent'

const TYPES: Record<string, string> = { overtime: '加班费', penalty: '罚款', leave: '请假记录' }
const MODES: Record<string, string> = { daily: '日工', hourly: '小时工' }

/**
 * The product name comes first, even for a penalty; an empty one falls through to the type and
 * then to the settlement mode.
 */
export const deletedTitle = ({ product_name, record_type, settlement_mode }: DeletedWorkRecord) =>
  product_name || TYPES[record_type ?? ''] || MODES[settlement_mode ?? ''] || '记工记录'

export function deletedDetail(record: DeletedWorkRecord): string {
  const { work_date, quantity, amount_cents, temporary_location, deleted_at } = record
  // A quantity of 0 is shown, since the text '0' is truthy, but an amount of 0 or less is left
  // out.
  return [
    work_date && formatDateTimeShort(work_date),
    quantity != null && String(quantity),
    Number(amount_cents) > 0 && `${formatMoney(centsToYuan(amount_cents))}元`,
    temporary_location && `临时·${temporary_location}`,
    `删除于 ${formatDateTime(deleted_at)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
