/*
 * Compares the price stored on output records of open months with the price that applies now, and
 * offers a correction for each group of records whose total would change. Listing only reads:
 * records are filtered, grouped by price, and priced again to get the difference. Writing waits in
 * the replace callback of each correction, which passes the records captured while listing to
 * payByCurrentPrice. That function rewrites the records first, then the wages that depend on them,
 * and last drops the former prices.
 */
import { formatPrice } from '../../../../src/core/format/money'
import { formatQuantity } from '../../../../src/core/format/quantity'
import type { FormerPayQuery } from '../../../../src/core/model/pay/wages'
import type { ApiRequest } from '../../../api'
import { since } from '../../../conditions'
import type { Row } from '../../../database'
import { fenOf, sum, roundQuantity } from '../../../fields'
import { tiersOn } from '../base/members'
import type { OutputRecord } from '../base/output'
import { isWeighed, ownProduct, outputUnit } from '../base/products'
import { byId, groupBy, ownRows, yuanOf } from '../base/shared'
import type { FormerPayCorrection } from './replaceable'
import { firstOpenMonth, isMonthClosed } from './payMonths'
import { type PayRate, payRate, listedPrices, payAt, withDefectiveShare } from './prices'
import { updateWages } from './statements'

/**
 * Tests with has rather than by value, so a computed false or null is also remembered. Keys are
 * compared as in a Map, so they should be primitives; objects would match only by reference.
 */
function memoize<Key, Value>(compute: (key: Key) => Value) {
  const cache = new Map<Key, Value>()
  return (key: Key) => {
    if (!cache.has(key)) cache.set(key, compute(key))
    return cache.get(key)!
  }
}

/** Includes the percentage for defective output if that is corrected too. */
type CorrectPrice = PayRate & Pick<OutputRecord, 'defective_settle_pct'>

/** Applies the current price to the records, and to entries for the same period that arrive later. */
function payByCurrentPrice(
  request: ApiRequest,
  tier_id: number | null,
  current: CorrectPrice,
  records: Row<OutputRecord>[],
) {
  // Needs at least one record, and all of them of one product, which the grouping in formerPrices
  // ensures.
  const product = ownProduct(request, records[0]!.product_id)
  for (const record of records) {
    const amount = payAt(product, record, current)
    // Price and amount are written together, so a record's stored price keeps explaining its
    // amount.
    request.db.change('output', record.id, { ...current, amount })
  }
  // Runs after all records are changed, because wages are derived from them. Three records of one
  // person in the same month cause one update.
  for (const [user_id, ofPerson] of groupBy(records, (record) => record.user_id))
    for (const month of new Set(ofPerson.map(({ salary_month }) => salary_month)))
      updateWages(request, user_id, month)
  // The earliest creation time, in milliseconds. Date.parse is only guaranteed to read the form
  // with a T between date and time.
  const first = Math.min(...records.map(({ created_at }) => Date.parse(created_at.replace(' ', 'T'))))
  // If the tier has its own price, the product's price applies to other people.
  if (!listedPrices(request, tier_id)(product).isOfTier)
    request.db.forgetFormer('product', product.id, 'unit_price', first)
  // Without a tier the list is empty and only the product's own price is handled.
  for (const price of tier_id ? ownRows(request, 'tier_price', { tier_id, product_id: product.id }) : [])
    for (const field of ['unit_price', 'rate_unit_id'] as const)
      request.db.forgetFormer('tier_price', price.id, field, first)
}

/**
 * Output of open months that was paid by a former list price or percentage for defective output, grouped by
 * tier, product and former price. Output with a price of its order is excluded.
 */
export function formerPrices(
  request: ApiRequest,
  { product_id: productId, tier_id: tierId }: FormerPayQuery,
): FormerPayCorrection[] {
  const salary_month = since(firstOpenMonth(request))
  // A missing order or an order price of 0 counts as no own price, so such output stays in the
  // comparison.
  const hasOwnPrice = memoize((id: number) => Boolean(request.db.get('dispatch_order', id)?.unit_price))
  // Month and person are joined into one string because the cache needs a primitive key: "2027-03
  // 17" is split into month 2027-03 and person 17.
  const isClosed = memoize((key: string) => isMonthClosed(request, Number(key.slice(8)), key.slice(0, 7)))
  // The month range alone isn't enough, because months are closed for each person separately.
  // Records without a stored price are left out.
  const open = ownRows(request, 'output', {
    salary_month,
    ...(productId && { product_id: productId }),
  }).filter(
    (record) =>
      record.unit_price &&
      !hasOwnPrice(Number(record.dispatch_order_id)) &&
      !isClosed(`${record.salary_month} ${record.user_id}`),
  )
  const tiersOfDay = memoize((day: string) => tiersOn(request, day))
  const pricesOf = memoize((tier: number | null) => listedPrices(request, tier))
  const tiers = byId(ownRows(request, 'tier'))
  const productOf = memoize((id: number) => ownProduct(request, id))
  // Uses the tier on the day of the work, so a later change of tier doesn't move old output to
  // another price. Null means no tier.
  const tierOf = ({ user_id, work_date }: OutputRecord) => tiersOfDay(work_date).get(user_id) ?? null
  /** The former percentage for defective output as text; empty if it hasn't changed. */
  function formerShare(record: OutputRecord) {
    if (record.quality !== 'defective') return ''
    const product = productOf(record.product_id)
    const { defective_settle_pct: share = 0 } = withDefectiveShare(request, product, record)
    // If the record was settled at 50% and the product now says 40%, this gives the text for 50%.
    // It becomes part of the grouping key and of the displayed former price.
    return share !== (product.defective_settle_pct ?? 0) ? `，次品 ${share}%` : ''
  }
  // Everything that decides the price is in the key, so the first record can stand for its group
  // below. A missing tier leaves an empty place: product 1 at price 2 per 个 gives "1  2 个".
  const recordsByPrice = groupBy(
    open.filter((record) => !tierId || tierOf(record) === tierId),
    (record) =>
      [record.product_id, tierOf(record), record.unit_price, record.rate_unit].join(' ') +
      formerShare(record),
  )
  return [...recordsByPrice].flatMap(([key, records]) => {
    const { product_id, product_name, unit, unit_price, rate_unit } = records[0]!
    const tier_id = tierOf(records[0]!)
    const product = productOf(product_id)
    const { defective_settle_pct = 0 } = product
    const listed = pricesOf(tier_id)(product)
    const current = payRate(product, listed.unit_price, listed.rate_unit_id)
    const share = formerShare(records[0]!)
    const isSame = !share && current.unit_price === unit_price && current.rate_unit === rate_unit
    // There is no current price if the unit has changed or the weight is missing.
    const isPriced = unit === outputUnit(product) && (!isWeighed(product) || current.weight_factor > 0)
    if (isSame || !isPriced || !current.unit_price) return []
    // Positive if the current price pays more. Adding whole fen avoids rounding errors: 200.00
    // yuan stored and 210.00 now add 1000 fen.
    const fen = sum(records, (record) => fenOf(payAt(product, record, current)) - fenOf(record.amount))
    // A changed price can still lead to the same total; then there is nothing to correct.
    if (!fen) return []
    // Dates written as year, month and day sort chronologically as text, so the first and last
    // entries bound the period.
    const days = records.map(({ work_date }) => work_date).sort()
    const quantity = roundQuantity(sum(records, (record) => record.quantity))
    return {
      key,
      about: product_name,
      product_id,
      product_name,
      tier_id,
      tier_name: tiers.get(tier_id ?? 0)?.tier_name ?? null,
      from: days[0]!,
      until: days.at(-1)!,
      what: `${formatQuantity(quantity)}${unit}`,
      was: `${formatPrice(unit_price)}/${rate_unit}${share}`,
      now: `${formatPrice(current.unit_price)}/${current.rate_unit}${share && `，次品 ${defective_settle_pct}%`}`,
      difference: yuanOf(fen),
      // The percentage is passed on only if it has changed. Otherwise the empty text spreads to
      // nothing and the field on the records isn't written.
      replace: () =>
        payByCurrentPrice(request, tier_id, { ...current, ...(share && { defective_settle_pct }) }, records),
    }
  })
}
