import Decimal from 'decimal.js'
import { rateUnitAliases, rateUnitIdOf, rateUnits } from '../../../../src/core/format/units'
import type { ChangedPrice, TierPriceEntry } from '../../../../src/core/model/pay/wages'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Account } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import { lastMonths, today } from '../../../clock'
import { since } from '../../../conditions'
import type { StoredForm, Row } from '../../../database'
import { MAX_FEN } from '../../../fields'
import { refuse } from '../../../refusal'
import { KILOGRAM, measureOf, PIECE, type Unit, unitsIn } from '../base/measures'
import { memberTerms, tiersOn } from '../base/members'
import { needSuperior } from '../base/managedPeople'
import { type Books, ownRows, timesPrice, yuanOf } from '../base/shared'
import { isWeighed, ownProduct, type Product, unitsPerKilogram } from '../base/products'

declare module '../../../database' {
  interface Kinds {
    tier_price: StoredForm<TierPriceEntry & Omit<ChangedPrice, 'id'>, TierPrice>
  }
}

/** A tier's own price for a product; 0 if it was removed. */
export type TierPrice = {
  product_id: number
  process_step_id: number | null
  tier_id: number
  unit_price: number
  /** Id of the unit that the price refers to; null for the product's own unit. */
  rate_unit_id: number | null
}

/**
 * How many price units one unit of the product contains; undefined if they can't be converted. A price per
 * 个 / 件 is a price per unit of any counted product, even if that is a dozen.
 */
export function ratesPerUnit({ unit }: Pick<Product, 'unit'>, rateUnitId: number | null) {
  if (!rateUnitId) return new Decimal(1)
  const measured = ['weight', 'volume', 'length'].includes(measureOf(unit)?.kind ?? '')
  return rateUnitId === PIECE && !measured ? new Decimal(1) : unitsIn(unit, rateUnitId)
}

/** The display name for a unit's name or id. An unknown name stays, an unknown id gives an empty text. */
export function unitLabel(unit: Unit) {
  const id = typeof unit === 'number' ? unit : rateUnitIdOf(unit)
  const known = rateUnits.find(({ code }) => rateUnitIdOf(code) === id)
  if (typeof unit === 'string') return known && id !== PIECE ? known.label : unit
  // Units that no price list offers have two aliases: the code, then the name.
  return known?.label ?? [...rateUnitAliases].filter(([, each]) => each === id)[1]?.[0] ?? ''
}

/**
 * The price at which output is paid, and its unit. For weighed products, `weight_factor` is the number of
 * these units in one kilogram, or 0 if that is unknown.
 */
export interface PayRate {
  unit_price: number
  weight_factor: number
  rate_unit: string
}

/**
 * Converts a price to the unit in which output is paid: for weighed products the price's own unit, for
 * counted ones the product's. If a counted product's price can't be converted, it becomes 0.
 */
export function payRate(product: Product, unitPrice: number, rateUnitId: number | null): PayRate {
  const perUnit = ratesPerUnit(product, rateUnitId)
  if (!isWeighed(product))
    return {
      unit_price: perUnit?.times(unitPrice).toNumber() ?? 0,
      weight_factor: 0,
      rate_unit: unitLabel(product.unit),
    }
  const perKilogram =
    (rateUnitId && unitsIn(KILOGRAM, rateUnitId)) ||
    (perUnit && unitsPerKilogram(product)?.times(perUnit)) ||
    undefined
  return {
    unit_price: unitPrice,
    weight_factor: perKilogram?.toNumber() ?? 0,
    rate_unit: unitLabel(rateUnitId ?? product.unit),
  }
}

/** The order's own price, which refers to the product's own unit; undefined if it has none. */
export const priceOfOrder = (product: Product, { unit_price }: { unit_price: number }) =>
  unit_price ? payRate(product, unit_price, null) : undefined

/** Whether a price can pay for output of the product: above 0, and with a unit that can be converted. */
export const canPay = (product: Product, { unit_price, rate_unit_id }: Price) =>
  unit_price > 0 &&
  (isWeighed(product)
    ? payRate(product, unit_price, rate_unit_id).weight_factor > 0
    : Boolean(ratesPerUnit(product, rate_unit_id)))

type Price = Pick<TierPrice, 'unit_price' | 'rate_unit_id'>

/**
 * Returns a function that gives a product's price for a wage tier, now or at a past moment. Without a tier,
 * or if the tier has no usable price for the product, it is the product's own price.
 */
export function listedPrices(books: Books, tier_id?: number | null, moment = Number.MAX_SAFE_INTEGER) {
  const tierPrices = tier_id ? ownRows(books, 'tier_price', { tier_id, process_step_id: null }) : []
  return (product: Row<Product>) => {
    const productThen = books.db.asOf('product', product.id, moment)
    /** The former price; the current one if there was none or if its unit no longer fits. */
    const priceThen = (now: Price, before?: Price) =>
      before && productThen?.unit === product.unit && canPay(product, before) ? before : now
    const ownOf = ({ unit_price }: Product) => ({ unit_price, rate_unit_id: null })
    const ofTier = tierPrices
      .filter((price) => price.product_id === product.id)
      .map((price) => priceThen(price, books.db.asOf('tier_price', price.id, moment)))
      .find((price) => canPay(product, price))
    const { unit_price, rate_unit_id } =
      ofTier ?? priceThen(ownOf(product), productThen && ownOf(productThen))
    return { unit_price, rate_unit_id, isOfTier: Boolean(ofTier) }
  }
}

/**
 * The moment whose prices apply to work of that day: the end of the day, or the time of entry if a delayed
 * request was entered before that.
 */
const momentOf = (request: ApiRequest, day: string) =>
  Math.min(request.wasQueued ? request.enteredMs : Infinity, Date.parse(`${day}T23:59:59`))

/**
 * Returns a function that gives the price of a product for a person on a day; 0 if the person is paid by
 * time. `preview_incomplete` means that the weight of output can't be converted to the unit of the price.
 */
export function pricesFor(request: ApiRequest, userId: number, day = today()) {
  const person = request.db.get('account', userId)
  const byPiece = !person || memberTerms(request, person)(day).salary_type === 'piece'
  const listed = listedPrices(request, tiersOn(request, day).get(userId), momentOf(request, day))
  return (product: Row<Product>) => {
    const { unit_price, rate_unit_id, isOfTier } = listed(product)
    const price = payRate(product, byPiece ? unit_price : 0, rate_unit_id)
    const incomplete = isWeighed(product) && !price.weight_factor
    return {
      ...price,
      price_source: !byPiece ? 'fixed' : isOfTier ? 'tier' : 'product',
      preview_incomplete: incomplete,
      preview_message: !byPiece
        ? '您按固定工资计薪，报工只记产量'
        : incomplete
          ? '该产品的计价单位不能由重量换算，提交后按实际结算为准'
          : '',
    }
  }
}

/** Percentage of the price that is paid for this quality. */
const sharePaid = (product: Product, quality: unknown) =>
  quality === 'returned' ? 0 : quality === 'defective' ? (product.defective_settle_pct ?? 0) : 100

type Output = {
  user_id: number
  product_id: number
  work_date: string
  quantity?: unknown
  quality?: string | null
  defective_settle_pct?: number
}

/**
 * The product with the percentage for defective output that applies to this record: the corrected one, or
 * that of its day.
 */
export function withDefectiveShare(
  request: ApiRequest,
  product: Row<Product>,
  { work_date, defective_settle_pct: corrected }: Pick<Output, 'work_date' | 'defective_settle_pct'>,
): Row<Product> {
  const ofDay = request.db.asOf('product', product.id, momentOf(request, work_date)) ?? product
  return { ...product, defective_settle_pct: corrected ?? ofDay.defective_settle_pct }
}

/**
 * Pay for output at the given price, in yuan. Defective output is paid in part, returned output not at all.
 * Refuses amounts that are too large.
 */
export function payAt(product: Product, output: { quantity?: unknown; quality?: unknown }, price: PayRate) {
  const units = new Decimal(Number(output.quantity)).times(isWeighed(product) ? price.weight_factor : 1)
  const amount = timesPrice(units, price.unit_price, sharePaid(product, output.quality))
  return amount > yuanOf(MAX_FEN) ? refuse('金额过大，请核对数量和单价') : amount
}

/**
 * Calculates price and pay of an output record. An agreed price, such as that of a work order, takes
 * precedence over the price list, unless the person is paid by time. Amounts sent by the client are ignored.
 */
export function payFor(request: ApiRequest, output: Output, agreed?: PayRate) {
  const product = ownProduct(request, output.product_id)
  const listed = pricesFor(request, output.user_id, output.work_date)(product)
  const price = listed.price_source === 'fixed' ? listed : (agreed ?? listed)
  const { unit_price, weight_factor, rate_unit } = price
  return {
    unit_price,
    weight_factor,
    rate_unit,
    amount: payAt(withDefectiveShare(request, product, output), output, price),
  }
}

/** Whether the person works on the shop floor or has reported output recently. */
export const mayEarnByPiece = (request: ApiRequest, { id: user_id, factory_role }: Account) =>
  isShopFloor(factory_role) ||
  ownRows(request, 'output', { user_id, work_date: since(`${lastMonths(2)[0]!}-01`) }).length > 0

/** Refuses a change of the product's price if the user is paid at that price and isn't the boss. */
export function needSuperiorForOwnPrice(request: ApiRequest, product: Row<Product>) {
  if (!mayEarnByPiece(request, request.user)) return
  if (pricesFor(request, request.user.id)(product).price_source === 'product')
    needSuperior(request, request.user.id, '计件单价')
}
