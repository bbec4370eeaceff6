import type { Fields, Row } from './database'
import { MAX_FEN, amountFen, number, wholeFen } from './fields'
import { refuse } from './refusal'
import type { PayBasis, WorkProduct, WorkRecordFields } from './workBook'

/** The rates that an independent worker has agreed on; null if there is none. */
export interface AgreedRates {
  /** The product of a piece-work entry, with its price. */
  product?: Row<WorkProduct>
  placeDailyFen?: number | null
  ownDailyFen?: number | null
  ownHourlyFen?: number | null
}

/** The amount that an entry earns, with the values from which it was calculated. */
type Pay = PayBasis & Pick<WorkRecordFields, 'amount_cents'>

const validFen = (fen: number) =>
  fen > 0 && fen <= MAX_FEN ? fen : refuse('金额不正确，请检查单价、数量或时长')

/**
 * The pay in fen for a quantity or a net weight, at a price in yuan, together with these values. Refuses
 * invalid ones.
 */
export function piecePay(unitPrice: number, entry: Fields, byWeight: boolean) {
  if (!byWeight) {
    const quantity = number(entry.quantity)
    if (!(quantity > 0)) refuse('请输入有效数量')
    return { quantity, amount_cents: validFen(wholeFen(unitPrice * quantity * 100)) }
  }
  const gross = number(entry.gross_weight)
  const tare = number(entry.tare_weight)
  if (!(gross > 0)) refuse('请输入有效毛重')
  if (!(tare >= 0)) refuse('请输入有效皮重')
  if (gross <= tare) refuse('毛重必须大于皮重')
  const net = Number((gross - tare).toFixed(3))
  return {
    gross_weight: gross,
    tare_weight: tare,
    net_weight: net,
    amount_cents: validFen(wholeFen(unitPrice * net * 100)),
  }
}

function rateOf(requestedRate: unknown, ...agreed: (number | null | undefined)[]) {
  if (requestedRate != null) return amountFen(requestedRate, '工资标准不正确')
  return agreed.find((rate) => rate != null && rate > 0)
}

/** Whether the user typed the amount, instead of a rate. */
const isTyped = ({ input_mode: mode, amount_cents: amount }: Fields) =>
  mode === 'direct' || (mode !== 'rate' && amount != null)

function dayPay(entry: Fields, rates: AgreedRates): Pay {
  const ratio = entry.day_work_ratio == null ? 1 : number(entry.day_work_ratio)
  if (!(ratio > 0 && ratio <= 1) || Math.abs(ratio * 100 - Math.round(ratio * 100)) > 1e-9)
    refuse('出勤比例最多两位小数，范围 0.01~1.00')
  const share = { day_work_ratio: ratio, day_fraction_tenths: entry.day_fraction_tenths === 5 ? 5 : 10 }
  if (isTyped(entry))
    return {
      ...share,
      input_mode: 'direct',
      amount_cents: amountFen(entry.amount_cents, '请输入本日应得工资'),
    }
  const rate = rateOf(entry.rate_cents, rates.placeDailyFen, rates.ownDailyFen)
  if (!rate) refuse('没有可用的天工资，请填写天工资，或先在「我的-薪资方式」里设置')
  return { ...share, input_mode: 'rate', rate_cents: rate, amount_cents: validFen(wholeFen(rate * ratio)) }
}

function hourPay(entry: Fields, rates: AgreedRates): Pay {
  const hours = number(entry.work_hours)
  if (!(hours > 0 && hours <= 24)) refuse('请输入工作时长')
  if (isTyped(entry))
    return {
      work_hours: hours,
      input_mode: 'direct',
      amount_cents: amountFen(entry.amount_cents, '请输入本次工资'),
    }
  const rate = rateOf(entry.rate_cents, rates.ownHourlyFen)
  if (!rate) refuse('没有可用的时薪，请填写本次时薪，或先在「我的-薪资方式」里设置')
  return {
    work_hours: hours,
    input_mode: 'rate',
    rate_cents: rate,
    amount_cents: validFen(wholeFen(rate * hours)),
  }
}

function monthPay(entry: Fields) {
  const salary = amountFen(entry.monthly_salary_cents, '请输入月薪')
  const [due, leave] = [number(entry.attendance_days), number(entry.leave_days ?? 0)]
  if (!(Number.isInteger(due) && due > 0 && due <= 31)) refuse('请输入应出勤天数')
  if (!(Number.isInteger(leave) && leave >= 0 && leave <= due)) refuse('请假天数不能超过应出勤天数')
  return {
    monthly_salary_cents: salary,
    attendance_days: due,
    leave_days: leave,
    amount_cents: wholeFen((salary * (due - leave)) / due),
  }
}

/** The pay of an entry, with the values from which it was calculated. */
export type Priced = Pay & Pick<WorkRecordFields, 'settlement_mode'>

/**
 * Calculates what an entry earns from its typed values and the agreed rates, and returns the amount with
 * these values. An entry without a price is refused, because a wage of 0 would look like a day worked for
 * nothing.
 */
export function priceEntry(entry: Fields, rates: AgreedRates): Priced {
  if (entry.record_type === 'overtime')
    return { settlement_mode: 'daily', amount_cents: amountFen(entry.amount_cents, '请输入加班金额') }
  // A penalty is only recorded: its amount is negative, and no total of wages includes it.
  if (entry.record_type === 'penalty')
    return { settlement_mode: 'daily', amount_cents: -amountFen(entry.amount_cents, '请输入罚款金额') }
  switch (entry.settlement_mode) {
    case 'daily':
      return { settlement_mode: 'daily', pricing_mode: 'fixed', ...dayPay(entry, rates) }
    case 'hourly':
      return { settlement_mode: 'hourly', pricing_mode: 'fixed', ...hourPay(entry, rates) }
    case 'monthly':
      return { settlement_mode: 'monthly', pricing_mode: 'fixed', ...monthPay(entry) }
  }
  const product = rates.product ?? refuse('请选择产品')
  const byWeight = product.piece_rate_type === 'weight'
  return {
    settlement_mode: byWeight ? 'piece_weight' : 'piece_quantity',
    pricing_mode: byWeight ? 'weight' : 'quantity',
    product_id: product.id,
    product_name: product.product_name,
    unit: product.unit,
    unit_price_snapshot: product.unit_price,
    ...piecePay(product.unit_price, entry, byWeight),
  }
}
