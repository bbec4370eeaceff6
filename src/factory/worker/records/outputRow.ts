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

/** Date and time of the work; only the date if the time is missing. */
export function timeText({ work_time, work_date }: ProductionRecord): string {
  const moment = readDate(work_time)
  if (!moment) return formatDateTimeShort(work_date)
  return `${formatDateTime(moment)}:${String(moment.getSeconds()).padStart(2, '0')}`
}

/** Names of the quality grades that pay less or nothing. */
const LOWER_GRADES: Record<string, string | undefined> = { defective: '次品', returned: '退回品' }

/**
 * Whether the quality was inspected. Only the boss may delete such a record, because a worker could report
 * the same output again as good.
 */
export const isJudged = ({ judged_by }: ProductionRecord) => Boolean(judged_by)

const SETTLED = ['approved', 'partially_paid', 'paid']
/** Whether the wages for the record are locked, approved or paid: then it can't be deleted. */
export const isSettledBy = (statements: SalaryStatement[], record: ProductionRecord) =>
  statements.some(
    ({ user_id, salary_month, status = '', locked }) =>
      user_id === record.user_id &&
      salary_month === record.salary_month &&
      (Boolean(locked) || SETTLED.includes(status)),
  )

/**
 * The price with its unit, which can differ from the unit of the quantity: kilograms may be paid by the ton.
 * Empty without a price.
 */
export const priceText = ({ unit_price, unit, rate_unit = unit }: ProductionRecord) =>
  unit_price == null ? '' : `${formatPrice(unit_price)}元${rate_unit ? `/${rate_unit}` : ''}`

/** Quantity or weights, price, and "次品" or "退回品" in one line. With an empty `price` the price is left out. */
export function outputText(record: ProductionRecord, price = priceText(record)): string {
  return [quantityText(record), price && `单价 ${price}`, LOWER_GRADES[record.quality ?? '']]
    .filter(Boolean)
    .join(' · ')
}

/** Product, quantity, wage and date of a record in one line; for the boss, with the worker's name. */
export function recordLine(record: ProductionRecord, isBoss: boolean): string {
  const { user_name, product_name, quantity, unit = '', amount, work_date } = record
  const output = `${product_name || '产品'} ×${formatQuantity(quantity)}${unit}`
  return [isBoss && user_name, output, `${formatMoney(amount)}元`, formatDateTimeShort(work_date)]
    .filter(Boolean)
    .join(' · ')
}

/**
 * The record as the user sees it, sent along with a deletion. If it was changed meanwhile, the service
 * refuses.
 */
export const snapshotOf = ({ product_id, quantity, work_date }: ProductionRecord) => ({
  product_id,
  quantity,
  work_date,
})
