import { centsToYuan } from '@/core/format/money'
import type { Material } from './stock'

/**
 * A material's usual price in yuan, which can be 0; undefined if none was entered. Prefers the exact price,
 * since a screw may cost a fraction of a fen.
 */
export function referencePriceOf({ reference_price, reference_price_cents }: Partial<Material>) {
  if (reference_price != null) return Number(reference_price)
  return reference_price_cents == null ? undefined : centsToYuan(reference_price_cents)
}
