import { readDecimal } from '@/core/format/typedNumber'
import { rateUnitCodeFromId, rateUnitIdOf } from '@/core/format/units'
import type { TierPriceEntry } from '@/core/model/pay/wages'
import type { TypedPrice } from '@/ui/fields/PriceInput.vue'

/** The value of an empty price field. */
export const NO_PRICE: TypedPrice = { unit_price: '', rate_unit: '' }

/**
 * Key of a product's price in a tier. The 0 stands for the whole product instead of one of its process steps.
 */
export const priceKey = (productId: number, tierId: number) => `${productId}_${tierId}_0`

function normalizePriceKey(productId: number, key: string): string | undefined {
  const [, product, tier] = /^(\d+)_(\d+)(?:_.*)?$/.exec(key) ?? []
  return tier && Number(product) === productId ? priceKey(productId, Number(tier)) : undefined
}

/**
 * Reads a product's prices from a response, by `priceKey`. If only a process step has a price, it is shown,
 * but `isInForce` is false: it isn't the product's price yet.
 */
export function readStoredPrices(productId: number, response: unknown) {
  const { prices = response, rate_units } = Object(response) as Record<string, unknown>
  const units = Object(rate_units) as Record<string, unknown>
  const found = new Map<string, TypedPrice & { isInForce: boolean }>()
  for (const [key, price] of Object.entries(Object(prices) as Record<string, unknown>)) {
    const place = normalizePriceKey(productId, key)
    if (!place || found.get(place)?.isInForce) continue
    found.set(place, {
      unit_price: Number(price) ? String(price) : '',
      rate_unit: rateUnitCodeFromId(units[key]),
      isInForce: place === key,
    })
  }
  return found
}

/** The price to save for a field, as a list; empty if the field is empty, invalid or unchanged. */
export function changedPrice(
  product_id: number,
  tier_id: number,
  typed: TypedPrice,
  stored: TypedPrice,
): TierPriceEntry[] {
  const unit_price = readDecimal(typed.unit_price)
  const isSame = unit_price === readDecimal(stored.unit_price) && typed.rate_unit === stored.rate_unit
  if (unit_price === undefined || isSame) return []
  return [{ product_id, tier_id, unit_price, rate_unit_id: rateUnitIdOf(typed.rate_unit) }]
}
