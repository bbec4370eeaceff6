import { formatPrice } from '@/core/format/money'
import type { FactoryProduct } from '@/core/model/products/products'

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
/** Chinese name of a unit such as "kg"; other units stay as they are. */
export const unitLabel = (unit?: string) => UNIT_LABELS[unit ?? ''] ?? unit ?? ''

/** Name of a category. Names that an old import has turned into question marks are shown as unnamed. */
export function displayCatName(name?: string | null): string {
  const shown = (name ?? '').trim()
  // oxlint-disable-next-line no-control-regex
  const isLost = /^[?\ufffd\u0000-\u001f]*$/.test(shown)
  const marks = shown.split('?').length - 1
  return isLost || (shown.length <= 4 && marks >= Math.ceil(shown.length / 2)) ? '未命名分类' : shown
}

const isPositive = (value: unknown): value is number => typeof value === 'number' && value > 0

/** Price as text, with an explanation: the range of the wage tiers, or else the base price, even if 0. */
export function priceOf(product: FactoryProduct): { text: string; meaning: string } {
  const { tier_price_min: least, tier_price_max: most, unit_price } = product
  if (!isPositive(least))
    return {
      text: formatPrice(isPositive(Number(unit_price)) ? unit_price : 0),
      meaning: '基准单价（未设档位价时用）',
    }
  const unit = product.tier_rate_unit_name?.trim()
  const range = isPositive(most) && most > least ? `~${formatPrice(most).slice(1)}` : ''
  const text = `${formatPrice(least)}${range}${unit ? `/${unit}` : ''}`
  return { text, meaning: `档位工价 ${text}${unit ? `（按${unit}计价）` : ''}（工资按档位算）` }
}

/** Text such as "12.5%"; "0%" if the value is missing or invalid. */
export function percentText(value: unknown): string {
  const share = Number(value || 0)
  return `${Number.isFinite(share) ? Math.round(share * 100) / 100 : 0}%`
}

/** The base price is paid to workers whose wage tier has no price for the product. */
const hasOwnPrice = ({ unit_price }: FactoryProduct) => isPositive(Number(unit_price))
/** Waste isn't paid unless it has a price. */
const isUnpaidWaste = (product: FactoryProduct) =>
  product.product_type === 'waste' && !hasOwnPrice(product) && !isPositive(product.priced_tiers)

/**
 * Whether the product has a price for all, some or no wage tiers; a base price applies to all. Undefined for
 * unpaid waste, and if the factory has no tiers.
 */
export function pricingOf(product: FactoryProduct) {
  const { total_tiers = 0, priced_tiers = 0 } = product
  if (!(total_tiers > 0) || isUnpaidWaste(product)) return undefined
  if (hasOwnPrice(product)) return 'all'
  return priced_tiers >= total_tiers ? 'all' : priced_tiers > 0 ? 'some' : 'none'
}

/**
 * How completely a product is set up, from 0 to 75 percent: 25 for a name, 25 for a recipe or wage tiers, and
 * up to 25 for the share of tiers that have a price.
 */
export function completenessOf(product?: FactoryProduct): number {
  if (!product) return 0
  const { name, bom_item_count = 0, total_tiers = 0, priced_tiers = 0 } = product
  const priced = total_tiers > 0 && priced_tiers > 0 ? Math.round((25 * priced_tiers) / total_tiers) : 0
  return Math.min(75, (name ? 25 : 0) + (bom_item_count > 0 || total_tiers > 0 ? 25 : 0) + priced)
}

/** Percentage of products that have a price or a recipe, not counting unpaid waste. */
export function coverageOf(products: readonly FactoryProduct[]): number {
  const paying = products.filter((product) => !isUnpaidWaste(product))
  const covered = paying.filter(
    (product) =>
      hasOwnPrice(product) || isPositive(product.priced_tiers) || isPositive(product.bom_item_count),
  )
  return paying.length ? Math.round((100 * covered.length) / paying.length) : 0
}

/** Whether the product is in use, which is also assumed if it has no status. */
export const isActive = ({ status = 'active' }: FactoryProduct) => status === 'active'
