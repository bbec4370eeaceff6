import { formatPrice } from '../../../../src/core/format/money'
import type { Fields } from '../../../database'
import type { ApiRequest } from '../../../api'
import { refuse } from '../../../refusal'
import { type Product, isWeighed } from '../base/products'
import { audit, ownRow, notNegative, ownRows } from '../base/shared'
import { type TierPrice, canPay, unitLabel } from './prices'
import { payUnpriced } from './reprice'
import { needOthersTier } from './tierBindings'

/** Refuses a price above 0 that can't pay for the product's output, and names what is missing. */
export function needUsablePrice(product: Product, { unit_price, rate_unit_id = null }: Partial<TierPrice>) {
  if (!unit_price || canPay(product, { unit_price, rate_unit_id })) return
  const { name, unit } = product
  refuse(
    isWeighed(product)
      ? `「${name}」按重量计价，请先填写每${unitLabel(rate_unit_id ?? unit)}的重量`
      : `「${name}」按「${unit}」计量，不能按「${unitLabel(rate_unit_id!)}」定价`,
  )
}

/**
 * Sets a tier's own price for a product, or for one process `step` of it; 0 removes it. Also pays output that
 * had no price.
 */
export function setTierPrice(request: ApiRequest, productId: number, price: Fields, step: unknown = null) {
  const { db, factoryId } = request
  const product = ownRow(request, 'product', productId, '产品不存在')
  const tier = ownRow(request, 'tier', price.tier_id, '工资档位不存在')
  const { id: tier_id, tier_name } = tier
  const unit_price = notNegative(price.unit_price, '请填写有效单价')
  const process_step_id = Number(step) || null
  const existing = ownRows(request, 'tier_price', { product_id: productId, tier_id, process_step_id })[0]
  if (existing && (request.isOverruled(existing, 'unit_price') || existing.created_at > request.enteredAt))
    return existing
  // If only the amount is sent, the unit stays: a price per ton must not become a price per piece.
  const { rate_unit_id: unit = existing?.rate_unit_id } = price
  const rate_unit_id = Number(unit) || null
  const newPrice = { unit_price, rate_unit_id }
  if (unit_price !== (existing?.unit_price ?? 0) || rate_unit_id !== (existing?.rate_unit_id ?? null)) {
    needOthersTier(request, tier_id)
    const prices = [existing?.unit_price ?? 0, unit_price].map((price) => `${formatPrice(price)}元`)
    audit(request, '工价', `${tier_name}档「${product.name}」工价由 ${prices.join(' 改为 ')}`)
  }
  needUsablePrice(product, newPrice)
  // Marks the product as changed, because lists show its price range.
  db.change('product', productId, {})
  const fields = {
    factory_id: factoryId,
    product_id: productId,
    tier_id,
    process_step_id,
    created_at: request.enteredAt,
  }
  const set = existing
    ? db.change('tier_price', existing.id, newPrice)
    : db.insert('tier_price', { ...fields, ...newPrice })
  if (unit_price) payUnpriced(request, { product_id: productId })
  return set
}
