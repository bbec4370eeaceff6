import { formatDateTime, formatDateTimeShort, readDate } from '@/core/format/dates'
import { formatMoney, formatPrice } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import type { SalaryStatement } from '@/core/model/pay/wages'
import type { ProductionRecord } from '@/core/model/work/production'

const kilograms = (weight: unknown) => (Number(weight) ? formatQuantity(weight) : '—')

function quantityText(record: ProductionRecord): string {
  const { gross_weight, tare_weight, net_weight, quantity, unit = '' } = record
  if (![gross_weight, tare_weight, net_weight].some(Number)) return `${formatQuantity(quantity)}${unit}`
  const net = formatQuantity(net_weight ?? quantity)
  return `毛${kilograms(gross_weight)} / 皮${kilograms(tare_weight)} / 净${net}千克`
}

/** By the worker's own clock where he told it. */
export function timeText({ work_time, work_date }: ProductionRecord): string {
  const moment = readDate(work_time)
  if (!moment) return formatDateTimeShort(work_date)
  return `${formatDateTime(moment)}:${String(moment.getSeconds()).padStart(2, '0')}`
}

/** Why it pays less, or nothing. */
const FAULTS: Record<string, string | undefined> = { defective: '次品', returned: '退回品' }

/** It stays as it was judged: told anew, all of it would count as good. Only the boss may still delete it. */
export const isJudged = ({ judged_by }: ProductionRecord) => Boolean(judged_by)

const SETTLED = ['approved', 'partially_paid', 'paid']
/** What an approved month was paid by stays as it is. */
export const isSettledBy = (statements: SalaryStatement[], record: ProductionRecord) =>
  statements.some(
    ({ user_id, salary_month, status = '', locked }) =>
      user_id === record.user_id &&
      salary_month === record.salary_month &&
      (Boolean(locked) || SETTLED.includes(status)),
  )

/** What is weighed in kilograms may be paid by the ton. */
export const priceText = ({ unit_price, unit, rate_unit = unit }: ProductionRecord) =>
  unit_price == null ? '' : `${formatPrice(unit_price)}元${rate_unit ? `/${rate_unit}` : ''}`

/** How much was made, at what price unless that stands elsewhere. */
export function outputText(record: ProductionRecord, price = priceText(record)): string {
  return [quantityText(record), price && `单价 ${price}`, FAULTS[record.quality ?? '']]
    .filter(Boolean)
    .join(' · ')
}

/** Which record is meant, in one line; the boss also reads whose it is. */
export function recordLine(record: ProductionRecord, isBoss: boolean): string {
  const { user_name, product_name, quantity, unit = '', amount, work_date } = record
  const made = `${product_name || '产品'} ×${formatQuantity(quantity)}${unit}`
  return [isBoss && user_name, made, `${formatMoney(amount)}元`, formatDateTimeShort(work_date)]
    .filter(Boolean)
    .join(' · ')
}

/** What whoever deletes a record has seen of it. Corrected meanwhile, it is another one, which must not go unseen. */
export const snapshotOf = ({ product_id, quantity, work_date }: ProductionRecord) => ({
  product_id,
  quantity,
  work_date,
})
