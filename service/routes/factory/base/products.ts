import Decimal from 'decimal.js'
import type { FactoryProduct, NewProduct, PriceMode } from '../../../../src/core/model/products/products'
import type { ApiRequest } from '../../../api'
import type { StoredForm } from '../../../database'
import { unitsIn, KILOGRAM } from './measures'
import { ownRow } from './shared'

declare module '../../../database' {
  interface Kinds {
    product: StoredForm<Omit<NewProduct, 'expected_snapshot'>, Product>
  }
}

export type Product = {
  name: string
  category: string
  specification: string
  unit: string
  /** Id of `unit` in the list of wage units. */
  unit_id: number | null | undefined
  unit_price: number
  product_type: string
  price_mode: PriceMode
  wage_mode: FactoryProduct['wage_mode']
  status: string
  default_weight_per_unit: number | null | undefined
  defective_settle_pct: number | undefined
  scrap_settle_pct: number | undefined
  default_warehouse_id: number | null | undefined
  spec?: string
}

/** Returns a product of the factory, also a disabled one, as it was when the request was entered. */
export const ownProduct = (request: ApiRequest, id: unknown) =>
  request.asEntered('product', ownRow(request, 'product', id, '产品不存在或已停用'))

/** Whether output of the product is weighed and paid by weight. */
export const isWeighed = ({ price_mode }: Pick<Product, 'price_mode'>) => price_mode === 'per_weight'

/** The unit in which output of the product is reported: 千克 if it's weighed. */
export const outputUnit = (product: Product) => (isWeighed(product) ? '千克' : product.unit)

/**
 * How many of the product's units one kilogram makes, by unit conversion or by the weight of one piece;
 * undefined if that is unknown.
 */
export function unitsPerKilogram({ unit, default_weight_per_unit: weight }: Product) {
  return unitsIn(KILOGRAM, unit) ?? (Number(weight) > 0 ? new Decimal(1).div(Number(weight)) : undefined)
}

/** Converts reported output to the product's own unit; unchanged if the weight of a unit is unknown. */
export const toProductUnits = (product: Product, quantity: number) =>
  new Decimal(quantity).times(isWeighed(product) ? (unitsPerKilogram(product) ?? 1) : 1)
