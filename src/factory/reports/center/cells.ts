import { formatDateTime } from '@/core/format/dates'
import { formatPrice } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import type { Tone } from '@/ui/lists/StatusTag.vue'

const UNKNOWN = '未记录'
const isMissing = (value: unknown) => value == null || value === ''

/** Cell text for a number without a unit. A missing value is "—", never 0. */
export const countCell = (value: unknown) => (isMissing(value) ? '—' : formatQuantity(value))
/** Number without a unit; "未记录" if it is missing. */
export const weightCell = (value: unknown) => (isMissing(value) ? UNKNOWN : formatQuantity(value))
/** Price such as "0.35元"; "未记录" if it is missing. */
export const priceCell = (value: unknown) => (isMissing(value) ? UNKNOWN : `${formatPrice(value)}元`)
/** Date and time; "未记录" if they are missing. */
export const momentCell = (value?: string | null) => (value ? formatDateTime(value) : UNKNOWN)
/** Quantity with its unit, such as "1,200 个"; "未记录" if it is missing. */
export const quantityCell = (value: unknown, unit?: string | null) =>
  isMissing(value) ? UNKNOWN : [formatQuantity(value), unit].filter(Boolean).join(' ')

/** Lists quantities by unit instead of adding them: "8,365个、506千克". "0" if there are none. */
export const quantitiesCell = (quantities?: readonly { quantity: number; unit: string }[] | null) =>
  (quantities ?? []).map(({ quantity, unit }) => formatQuantity(quantity) + unit).join('、') || '0'

const QUALITIES: readonly (readonly [text: string, tone: Tone, codes: string])[] = [
  ['良品', 'good', 'good 合格 良品 qualified pass ok'],
  ['次品', 'warn', 'defective 次品 不合格 bad'],
  ['废品', 'bad', 'returned 废品 报废 退回 scrap rework'],
]

/**
 * Label ("良品", "次品" or "废品") and colour for the quality of an output entry, given as a code or a Chinese
 * word. The label is "未标记" for other values.
 */
export function classifyRecordQuality(quality?: string | null): readonly [text: string, tone: Tone] {
  const code = (quality ?? '').trim().toLowerCase()
  const found = QUALITIES.find(([, , codes]) => code && codes.split(' ').includes(code))
  return found ? [found[0], found[1]] : ['未标记', 'quiet']
}
