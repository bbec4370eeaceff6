import { readDecimal } from '@/core/format/typedNumber'
import type { SalesOrder } from '@/core/model/trade/trade'
import { roundToFen } from '../deals/deal'

/** Refund in yuan for returned goods. The refunds of all returns add up exactly to the price of the sale. */
export function refundOf(
  { unit_price, returned_quantity: before = 0 }: Pick<SalesOrder, 'unit_price' | 'returned_quantity'>,
  quantity: number,
): number {
  const worth = (count: number) => roundToFen(count * Number(unit_price))
  return roundToFen(worth(before + quantity) - worth(before))
}

/** Tolerance for floating-point errors. */
const NOISE = 1e-9

/**
 * Error message for a returned quantity, or an empty string. `most` is the quantity that can still be
 * returned.
 */
export function wrongReturn(typed: string, most: number): string {
  const quantity = readDecimal(typed)
  if (!quantity) return '请填写有效退货数量'
  return quantity > most + NOISE ? `退货数量不能超过可退量 ${most}` : ''
}
