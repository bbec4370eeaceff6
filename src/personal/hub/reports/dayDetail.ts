import { readDate } from '@/core/format/dates'
import { formatNumberGrouped, formatPrice } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import { weighedIn } from '@/core/format/units'
import type { IndependentWorkRecord } from '@/core/model/independent'
import { isPieceSettlement, recordKindLabel } from '@/personal/records/recordFields'

type Work = Partial<IndependentWorkRecord>

const isWeighed = ({ pricing_mode }: Work) => pricing_mode === 'weight'

/** The kind of a record; piece work is either counted or weighed. */
export function dayRecordKindLabel(record: Work): string {
  const { record_type: type, settlement_mode: mode } = record
  const isPiece = (!type || type === 'normal') && (!mode || isPieceSettlement(record))
  if (!isPiece) return recordKindLabel(record)
  return isWeighed(record) ? '重量计件' : '数量计件'
}

/** The time of day in a timestamp, its date if it has no time, or a dash if it is invalid. */
export function clockText(moment?: string | null): string {
  const [clock] = /\d\d:\d\d/.exec(moment ?? '') ?? []
  return clock ?? ((readDate(moment) && moment?.slice(0, 16)) || '—')
}

const weight = (kilograms: unknown) => formatQuantity(kilograms)

/** The texts that explain a record's amount: kind of work, quantity or weights, and price. */
export function dayRecordFacts(record: Work): string[] {
  const { quantity, unit = '', net_weight, gross_weight, tare_weight, unit_price } = record
  const done = isWeighed(record)
    ? [
        net_weight && `净重 ${weight(net_weight)}${weighedIn(unit)}`,
        (gross_weight || tare_weight) && `毛${weight(gross_weight)} / 皮${weight(tare_weight)}`,
      ]
    : [quantity != null && `数量 ${formatQuantity(quantity)}${unit ?? ''}`]
  const price =
    unit_price && `${formatPrice(unit_price)}元/${isWeighed(record) ? weighedIn(unit) : unit || '件'}`
  return [dayRecordKindLabel(record), ...done, price].filter((fact): fact is string => Boolean(fact))
}

export function dayRecordAriaLabel(record: Work): string {
  const { quantity, unit, net_weight } = record
  const done = isWeighed(record)
    ? net_weight && `净重${net_weight}${weighedIn(unit)}`
    : quantity != null && `数量${quantity}${unit ?? ''}`
  return [
    clockText(record.production_time),
    record.product_name || '—',
    dayRecordKindLabel(record),
    done,
    `${formatNumberGrouped(record.amount)}元`,
  ]
    .filter(Boolean)
    .join('，')
}
