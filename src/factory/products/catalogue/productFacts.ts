import { formatPrice } from '@/core/format/money'
import type { FactoryProduct } from '@/core/model/products/products'

/** What the catalogue tells of a product. */

const UNIT_LABELS: Record<string, string> = {
  kg: '千克',
  KG: '千克',
  Kg: '千克',
  g: '克',
  t: '吨',
  ml: '毫升',
  mL: '毫升',
  L: '升',
}
export const unitLabel = (unit?: string) => UNIT_LABELS[unit ?? ''] ?? unit ?? ''

/** Names that an old import has turned into question marks say nothing. */
export function displayCatName(name?: string | null): string {
  const shown = (name ?? '').trim()
  // oxlint-disable-next-line no-control-regex
  const isLost = /^[?\ufffd\u0000-\u001f]*$/.test(shown)
  const marks = shown.split('?').length - 1
  return isLost || (shown.length <= 4 && marks >= Math.ceil(shown.length / 2)) ? '未命名分类' : shown
}

const above0 = (value: unknown): value is number => typeof value === 'number' && value > 0

/** What the wage tiers earn by one, or else its own price; and what that price is. */
export function priceOf(product: FactoryProduct): { text: string; meaning: string } {
  const { tier_price_min: least, tier_price_max: most, unit_price } = product
  if (!above0(least))
    return {
      text: formatPrice(above0(Number(unit_price)) ? unit_price : 0),
      meaning: '基准单价（未设档位价时用）',
    }
  const unit = product.tier_rate_unit_name?.trim()
  const range = above0(most) && most > least ? `~${formatPrice(most).slice(1)}` : ''
  const text = `${formatPrice(least)}${range}${unit ? `/${unit}` : ''}`
  return { text, meaning: `档位工价 ${text}${unit ? `（按${unit}计价）` : ''}（工资按档位算）` }
}

export function percentText(value: unknown): string {
  const share = Number(value || 0)
  return `${Number.isFinite(share) ? Math.round(share * 100) / 100 : 0}%`
}

/** Whoever has no price in his tier is paid by the product's own. */
const hasOwnPrice = ({ unit_price }: FactoryProduct) => above0(Number(unit_price))
/** What falls off beside the goods is paid to nobody, unless somebody gave it a price. */
const paysNobody = (product: FactoryProduct) =>
  product.product_type === 'waste' && !hasOwnPrice(product) && !above0(product.priced_tiers)

/** Whether everybody is paid for it, some tiers, or nobody; undefined where there is nothing to price. */
export function pricingOf(product: FactoryProduct) {
  const { total_tiers = 0, priced_tiers = 0 } = product
  if (!(total_tiers > 0) || paysNobody(product)) return undefined
  if (hasOwnPrice(product)) return 'all'
  return priced_tiers >= total_tiers ? 'all' : priced_tiers > 0 ? 'some' : 'none'
}

/** A name, a recipe or tiers, and a price for each tier: 75 of 100 at most. */
export function completenessOf(product?: FactoryProduct): number {
  if (!product) return 0
  const { name, bom_item_count = 0, total_tiers = 0, priced_tiers = 0 } = product
  const priced = total_tiers > 0 && priced_tiers > 0 ? Math.round((25 * priced_tiers) / total_tiers) : 0
  return Math.min(75, (name ? 25 : 0) + (bom_item_count > 0 || total_tiers > 0 ? 25 : 0) + priced)
}

/** The share of products that are priced, or at least have a recipe. */
export function coverageOf(products: readonly FactoryProduct[]): number {
  const paying = products.filter((product) => !paysNobody(product))
  const covered = paying.filter(
    (product) => hasOwnPrice(product) || above0(product.priced_tiers) || above0(product.bom_item_count),
  )
  return paying.length ? Math.round((100 * covered.length) / paying.length) : 0
}

export const isActive = ({ status = 'active' }: FactoryProduct) => status === 'active'
