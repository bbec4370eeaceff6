import { readDecimal } from '@/core/format/typedNumber'
import type { SalesOrder } from '@/core/model/trade/trade'
import { bookedAs } from '../deals/deal'

/** A short name for a text: the same for the same, hardly ever for another. */
export function djb2Base36(text: string): string {
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (hash * 33 + text.charCodeAt(at)) % 2 ** 32
  return hash.toString(36)
}

/**
 * A return that got no answer is sent again under the same key, even after the page was closed. What had come back before
 * tells it from an equal return that follows it.
 */
export function returnKey(
  { id, returned_quantity: before }: Pick<SalesOrder, 'id' | 'returned_quantity'>,
  quantity: number,
  reason = '',
): string {
  const key = `sales.return:${id}:${quantity}:${reason ? djb2Base36(reason) : 'empty'}`
  return before ? `${key}:${before}` : key
}

/** What is paid back, so that all returns together come to what the goods were sold for. */
export function refundOf(
  { unit_price, returned_quantity: before = 0 }: Pick<SalesOrder, 'unit_price' | 'returned_quantity'>,
  quantity: number,
): number {
  const worth = (count: number) => bookedAs(count * Number(unit_price))
  return bookedAs(worth(before + quantity) - worth(before))
}

/** More than binary fractions add by themselves. */
const NOISE = 1e-9

export function wrongReturn(typed: string, most: number): string {
  const quantity = readDecimal(typed)
  if (!quantity) return '请填写有效退货数量'
  return quantity > most + NOISE ? `退货数量不能超过可退量 ${most}` : ''
}
