import Decimal from 'decimal.js'
import { rateUnitAliases, rateUnitIdOf, rateUnits } from '../../../../src/core/format/units'
import type { ChangedPrice, TierPriceEntry } from '../../../../src/core/model/pay/wages'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Account } from '../../../accounts'
import type { Ask } from '../../../api'
import { lastMonths, today } from '../../../clock'
import { since } from '../../../conditions'
import type { StoredForm, Row } from '../../../database'
import { MOST_FEN } from '../../../fields'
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

export type TierPrice = {
  product_id: number
  process_step_id: number | null
  tier_id: number
  unit_price: number
  /** What the price is for one of; none: one of the product's own unit. */
  rate_unit_id: number | null
}

/** How many priced units one of the product's own makes; every piece is one "个 / 件", whatever it is called. */
export function ratesPerUnit({ unit }: Pick<Product, 'unit'>, rateUnitId: number | null) {
  if (!rateUnitId) return new Decimal(1)
  const measured = ['weight', 'volume', 'length'].includes(measureOf(unit)?.kind ?? '')
  return rateUnitId === PIECE && !measured ? new Decimal(1) : unitsIn(unit, rateUnitId)
}

export function unitLabel(unit: Unit) {
  const id = typeof unit === 'number' ? unit : rateUnitIdOf(unit)
  const known = rateUnits.find(({ code }) => rateUnitIdOf(code) === id)
  if (typeof unit === 'string') return known && id !== PIECE ? known.label : unit
  // What no price list offers has its code first, then its name.
  return known?.label ?? [...rateUnitAliases].filter(([, each]) => each === id)[1]?.[0] ?? ''
}

/** A price as it was agreed on; for weighed products also how many paid units make one kilogram. */
export interface AgreedPrice {
  unit_price: number
  weight_factor: number
  rate_unit: string
}

/** What people are told and paid: weighed output by the price's unit, counted output by the product's own. */
export function agreedPrice(product: Product, unitPrice: number, rateUnitId: number | null): AgreedPrice {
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

/** A dispatch order may have a price of its own, for one of the product's own unit. */
export const priceOfOrder = (product: Product, { unit_price }: { unit_price: number }) =>
  unit_price ? agreedPrice(product, unit_price, null) : undefined

/** A price for something that the product's output can't be counted or weighed in pays nothing: it is as good as none. */
export const canPay = (product: Product, { unit_price, rate_unit_id }: Price) =>
  unit_price > 0 &&
  (isWeighed(product)
    ? agreedPrice(product, unit_price, rate_unit_id).weight_factor > 0
    : Boolean(ratesPerUnit(product, rate_unit_id)))

type Price = Pick<TierPrice, 'unit_price' | 'rate_unit_id'>

/** What the price lists say for the people of a tier, or for those without one: now, or as of a moment. */
export function listedPrices(books: Books, tier_id?: number | null, moment = Number.MAX_SAFE_INTEGER) {
  const tierPrices = tier_id ? ownRows(books, 'tier_price', { tier_id, process_step_id: null }) : []
  return (product: Row<Product>) => {
    const then = books.db.asOf('product', product.id, moment)
    /** Where there was no price yet, or none that can pay this unit, the present one holds. */
    const held = (now: Price, before?: Price) =>
      before && then?.unit === product.unit && canPay(product, before) ? before : now
    const ownOf = ({ unit_price }: Product) => ({ unit_price, rate_unit_id: null })
    const ofTier = tierPrices
      .filter((price) => price.product_id === product.id)
      .map((price) => held(price, books.db.asOf('tier_price', price.id, moment)))
      .find((price) => canPay(product, price))
    const { unit_price, rate_unit_id } = ofTier ?? held(ownOf(product), then && ownOf(then))
    return { unit_price, rate_unit_id, isOfTier: Boolean(ofTier) }
  }
}

/**
 * Work told late is paid by the prices of its day. What is told now is paid by those of now, also in the very moment in which
 * they were changed.
 */
const momentOf = (ask: Ask, day: string) =>
  Math.min(ask.hasWaited ? ask.enteredMs : Infinity, Date.parse(`${day}T23:59:59`))

/** What one unit of a product pays this person on that day. Whoever is paid by time earns nothing by the piece. */
export function pricesFor(ask: Ask, userId: number, day = today()) {
  const person = ask.db.get('account', userId)
  const byPiece = !person || memberTerms(ask, person)(day).salary_type === 'piece'
  const listed = listedPrices(ask, tiersOn(ask, day).get(userId), momentOf(ask, day))
  return (product: Row<Product>) => {
    const { unit_price, rate_unit_id, isOfTier } = listed(product)
    const price = agreedPrice(product, byPiece ? unit_price : 0, rate_unit_id)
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

/** Good output pays in full, defective output the product's share, returned output nothing. */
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

/** The product with the share that it pays for this output if it is defective: as corrected, or that of its day. */
export function withShareOf(
  ask: Ask,
  product: Row<Product>,
  { work_date, defective_settle_pct: corrected }: Pick<Output, 'work_date' | 'defective_settle_pct'>,
): Row<Product> {
  const ofDay = ask.db.asOf('product', product.id, momentOf(ask, work_date)) ?? product
  return { ...product, defective_settle_pct: corrected ?? ofDay.defective_settle_pct }
}

/** What output of a product comes to at a price. */
export function payAt(
  product: Product,
  output: { quantity?: unknown; quality?: unknown },
  price: AgreedPrice,
) {
  const units = new Decimal(Number(output.quantity)).times(isWeighed(product) ? price.weight_factor : 1)
  const amount = timesPrice(units, price.unit_price, sharePaid(product, output.quality))
  return amount > yuanOf(MOST_FEN) ? refuse('金额过大，请核对数量和单价') : amount
}

/**
 * What the output pays. The service works it out; what a device thought it would be does not count. A price that was
 * agreed on holds, whatever the price list says by now, but nobody is paid by the piece and by the day as well.
 */
export function payFor(ask: Ask, output: Output, agreed?: AgreedPrice) {
  const product = ownProduct(ask, output.product_id)
  const listed = pricesFor(ask, output.user_id, output.work_date)(product)
  const price = listed.price_source === 'fixed' ? listed : (agreed ?? listed)
  const { unit_price, weight_factor, rate_unit } = price
  return {
    unit_price,
    weight_factor,
    rate_unit,
    amount: payAt(withShareOf(ask, product, output), output, price),
  }
}

/** Whether somebody tells work of his own, and earns by what there is of it. */
export const reportsWork = (ask: Ask, { id: user_id, factory_role }: Account) =>
  isShopFloor(factory_role) ||
  ownRows(ask, 'output', { user_id, work_date: since(`${lastMonths(2)[0]!}-01`) }).length > 0

/** What a product pays is not for somebody to say who is paid by that very price. */
export function needOthersPrice(ask: Ask, product: Row<Product>) {
  if (!reportsWork(ask, ask.user)) return
  if (pricesFor(ask, ask.user.id)(product).price_source === 'product')
    needSuperior(ask, ask.user.id, '计件单价')
}
