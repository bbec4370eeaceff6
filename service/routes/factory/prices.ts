import { rateUnitCodeFromId, rateUnitIdOf, rateUnits } from '../../../src/factory/products/units.ts'
import type { Ask } from '../../api'
import type { Fields, Row } from '../../database'
import { MOST_FEN } from '../../fields'
import { refuse } from '../../refusal'
import { tiersOn } from './members'
import { own, ownRows, timesPrice, yuanOf } from './shared'

export interface Product extends Fields {
  name: string
  category: string
  specification: string
  unit: string
  unit_price: number
  product_type: string
  price_mode: string
  status: string
  defective_settle_pct?: number | null
}

export const ownProduct = (ask: Ask, id: unknown) => own<Product>(ask, 'product', id, '产品不存在或已停用')

export interface TierPrice extends Fields {
  product_id: number
  process_step_id: number | null
  tier_id: number
  unit_price: number
  rate_unit_id: number | null
}

/** How many of a unit of weight make one kilogram. */
const PER_KILOGRAM: Readonly<Record<string, number>> = {
  kg: 1,
  ton: 0.001,
  jin: 2,
  g: 1000,
  liang: 20,
  qian: 200,
  lb: 1 / 0.45359237,
  oz: 16 / 0.45359237,
}

/** What one unit of a product pays this person on that day, and how net kilograms become paid units. */
export function pricesFor(ask: Ask, userId: number, day?: string) {
  const tier_id = tiersOn(ask, day).get(userId)
  const tierPrices = tier_id ? ownRows<TierPrice>(ask, 'tier_price', { tier_id, process_step_id: null }) : []
  return (product: Row<Product>) => {
    const ofTier = tierPrices.find((price) => price.product_id === product.id && price.unit_price > 0)
    const weighed = product.price_mode === 'per_weight'
    const code = rateUnitCodeFromId(ofTier?.rate_unit_id ?? rateUnitIdOf(product.unit))
    const perKilogram = PER_KILOGRAM[code]
    return {
      unit_price: ofTier?.unit_price ?? product.unit_price,
      price_source: ofTier ? 'tier' : 'product',
      rate_unit: weighed && perKilogram ? rateUnits.find((unit) => unit.code === code)!.label : product.unit,
      weight_factor: weighed ? (perKilogram ?? 0) : 0,
      preview_incomplete: weighed && !perKilogram,
      preview_message: weighed && !perKilogram ? '该产品的计价单位不能由重量换算，提交后按实际结算为准' : '',
    }
  }
}

/** Good output pays in full, defective output the product's share, returned output nothing. */
const sharePaid = (product: Product, quality: unknown) =>
  quality === 'returned' ? 0 : quality === 'defective' ? (product.defective_settle_pct ?? 50) : 100

interface Output extends Fields {
  user_id: number
  product_id: number
  work_date: string
  quantity?: unknown
}

/** A price as it was agreed on; for weighed products also how many paid units make one kilogram. */
interface AgreedPrice {
  unit_price: number
  weight_factor?: number
}

/**
 * What the output pays. The service works it out; what a device thought it would be does not count. A price that was
 * agreed on holds, whatever the price list says by now.
 */
export function payFor(ask: Ask, output: Output, agreed?: AgreedPrice) {
  const product = ownProduct(ask, output.product_id)
  const { unit_price, weight_factor = 1 } =
    agreed ?? pricesFor(ask, output.user_id, output.work_date)(product)
  const units = Number(output.quantity) * (product.price_mode === 'per_weight' ? weight_factor : 1)
  const amount = timesPrice(units, unit_price, sharePaid(product, output.quality))
  if (amount > yuanOf(MOST_FEN)) refuse('金额过大，请核对数量和单价')
  return { unit_price, weight_factor, amount }
}
