/*
 * Turns a work record into the short texts of its card: name, output, details and collected
 * amount. The accessors from `recordFields` read the record, and the functions here choose what
 * applies and add units and labels.
 */
import { centsToYuan, formatMoney, formatPrice } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import { weighedIn } from '@/core/format/units'
import type { IndependentWorkRecord } from '@/core/model/independent'
import {
  isPieceSettlement,
  recordGrossWeight,
  recordHasWeights,
  recordNetWeight,
  recordPlaceText,
  recordTareWeight,
  recordTypeLabel,
  recordUnitPrice,
  recordWorkTimeText,
} from '../recordFields'
import { shiftEmoji, shiftLabel } from '../shiftLabels'

export const recordName = (record: IndependentWorkRecord) => record.product_name || recordTypeLabel(record)

/** The quantity of piecework or, if weighed, its net weight. */
export function recordOutput(record: IndependentWorkRecord): string {
  // A positive net weight decides the form of the text, not the kind of settlement. Without one,
  // the quantity is shown, and trimming removes the space left by a missing unit.
  const net = recordNetWeight(record)
  if (net > 0) return `净重 ${formatQuantity(net)} ${weighedIn(record.unit)}`
  return `${formatQuantity(record.quantity)} ${record.unit ?? ''}`.trim()
}

/** Details shown below a record's amount. */
export function recordDetails(record: IndependentWorkRecord): string[] {
  // Piecework shows its price and weights, other pay its hours and note. A note on piecework is
  // therefore not shown here.
  const isPiece = isPieceSettlement(record)
  const { work_hours, shift, note } = record
  const price = recordUnitPrice(record)
  // Non-breaking spaces keep both weights together.
  const weights = () =>
    `毛 ${formatQuantity(recordGrossWeight(record))}\u00a0·\u00a0皮 ${formatQuantity(recordTareWeight(record))}`
  // The order here is the order on the card. Each condition yields a falsy value when its detail
  // doesn't apply, and the filter at the end drops those along with empty texts. `Number` lets
  // flags match whether they arrive as 5 or '5'.
  return [
    recordWorkTimeText(record),
    recordPlaceText(record) && `📍${recordPlaceText(record)}`,
    record.work_content,
    Number(record.day_fraction_tenths) === 5 && '半天',
    Number(record.paid_on_workday) === 1 && '当天已结',
    record.input_mode === 'direct' && '直填',
    isPiece && price !== 0 && `单价: ${formatPrice(price)}元`,
    !isPiece && Number(work_hours) > 0 && `工时: ${work_hours}h`,
    shift && `${shiftEmoji(shift)} ${shiftLabel(shift)}`.trim(),
    isPiece && recordHasWeights(record) && weights(),
    !isPiece && note && `备注: ${note}`,
    record.sync_status === 'pending' && '🕒离线',
  ].filter((part): part is string => Boolean(part))
}

/** The paid and unpaid amount of a record. */
export const collectedText = ({ paid_cents, unpaid_cents }: IndependentWorkRecord) =>
  `已收 ${formatMoney(centsToYuan(paid_cents))} · 未收 ${formatMoney(centsToYuan(unpaid_cents))}`
