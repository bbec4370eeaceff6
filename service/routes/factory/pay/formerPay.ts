import { formatPrice } from '../../../../src/core/format/money'
import { wageText } from '../../../../src/core/model/pay/agreedWage'
import type { FormerPrice, FormerWage } from '../../../../src/core/model/pay/wages'
import type { Account } from '../../../accounts'
import type { Api, Ask } from '../../../api'
import { lastMonths, monthAfter, monthOf, monthsBetween, today } from '../../../clock'
import { since } from '../../../conditions'
import type { Row } from '../../../database'
import { fenOf, number, sum, text, tidy, without } from '../../../fields'
import { formerTerms, type FormerTerms, replaceFormerTerms } from '../../../payTerms'
import { refuse } from '../../../refusal'
import { audit, byId, groupBy, own, ownRows, yuanOf } from '../base/shared'
import { isWeighed, ownProduct } from '../base/products'
import { inCharge, needAbove, subordinate } from '../base/inCharge'
import { membersOf, tiersOn } from '../base/members'
import type { OutputRecord } from '../base/output'
import { firstOpenMonth, isClosed, MONTHS_BACK } from './payMonths'
import { type AgreedPrice, agreedPrice, listedPrices, payAt } from './prices'
import { reprice } from './reprice'
import { noteWages } from './statements'

/**
 * A new price or wage counts from the day on which it is set. What was worked before it, in months that nobody has approved
 * yet, is told here and can be put right: a slip in a price would else be paid.
 */

/** What weighed output is counted in. */
const KILOGRAM_NAME = '千克'

function remembered<Key, Value>(workOut: (key: Key) => Value) {
  const known = new Map<Key, Value>()
  return (key: Key) => {
    if (!known.has(key)) known.set(key, workOut(key))
    return known.get(key)!
  }
}

// ---- prices

interface PaidFormerly extends FormerPrice {
  records: Row<OutputRecord>[]
  present: AgreedPrice
}

/** Output of open months that was booked at another price than the lists say now, by tier, product and former price. */
function formerPrices(ask: Ask, productId?: number, tierId?: number): PaidFormerly[] {
  const salary_month = since(firstOpenMonth(ask))
  const hasOwnPrice = remembered((id: number) => Boolean(ask.db.get('dispatch_order', id)?.unit_price))
  const isPaid = remembered((key: string) => isClosed(ask, Number(key.slice(8)), key.slice(0, 7)))
  const open = ownRows(ask, 'output', { salary_month, ...(productId && { product_id: productId }) }).filter(
    (record) =>
      record.unit_price &&
      !hasOwnPrice(Number(record.dispatch_order_id)) &&
      !isPaid(`${record.salary_month} ${record.user_id}`),
  )
  const tiersOfDay = remembered((day: string) => tiersOn(ask, day))
  const pricesOf = remembered((tier: number | null) => listedPrices(ask, tier))
  const tiers = byId(ownRows(ask, 'tier'))
  const productOf = remembered((id: number) => ownProduct(ask, id))
  const tierOf = ({ user_id, work_date }: OutputRecord) => tiersOfDay(work_date).get(user_id) ?? null
  const paidAlike = groupBy(
    open.filter((record) => !tierId || tierOf(record) === tierId),
    (record) => [tierOf(record), record.product_id, record.unit_price, record.rate_unit].join(' '),
  )
  return [...paidAlike.values()].flatMap((records) => {
    const { product_id, product_name, unit, unit_price, rate_unit } = records[0]!
    const tier_id = tierOf(records[0]!)
    const product = productOf(product_id)
    const listed = pricesOf(tier_id)(product)
    const present = agreedPrice(product, listed.unit_price, listed.rate_unit_id)
    const isSame = present.unit_price === unit_price && present.rate_unit === rate_unit
    // Counted by another unit since, or without a weight, it has no present price.
    const isPriced = isWeighed(product)
      ? unit === KILOGRAM_NAME && present.weight_factor > 0
      : unit === product.unit
    if (isSame || !isPriced || !present.unit_price) return []
    const fen = sum(records, (record) => fenOf(payAt(product, record, present)) - fenOf(record.amount))
    if (!fen) return []
    const worked = records.map(({ work_date }) => work_date).sort()
    return {
      records,
      present,
      product_id,
      product_name,
      tier_id,
      tier_name: tiers.get(tier_id ?? 0)?.tier_name ?? null,
      from: worked[0]!,
      until: worked.at(-1)!,
      quantity: tidy(sum(records, ({ quantity }) => quantity)),
      unit,
      unit_price,
      rate_unit,
      now_price: present.unit_price,
      now_rate_unit: present.rate_unit,
      difference: yuanOf(fen),
    }
  })
}

/** Pays the work by the present price, as if there had been no other since, and what is still to arrive of it as well. */
function payByPresentPrice(ask: Ask, { records, present, product_id, tier_id }: PaidFormerly) {
  const product = ownProduct(ask, product_id)
  for (const record of records) {
    const amount = payAt(product, record, present)
    ask.db.change('output', record.id, { ...present, amount })
  }
  for (const [user_id, ofPerson] of groupBy(records, (record) => record.user_id))
    for (const month of new Set(ofPerson.map(({ salary_month }) => salary_month)))
      noteWages(ask, user_id, month)
  const first = Math.min(...records.map(({ created_at }) => Date.parse(created_at.replace(' ', 'T'))))
  ask.db.forgetFormer('product', product_id, 'unit_price', first)
  for (const price of tier_id ? ownRows(ask, 'tier_price', { tier_id, product_id }) : [])
    for (const field of ['unit_price', 'rate_unit_id'] as const)
      ask.db.forgetFormer('tier_price', price.id, field, first)
}

function replacePrice(ask: Ask) {
  const { body } = ask
  const [productId, tierId] = [number(body.product_id), number(body.tier_id) || null]
  const former = formerPrices(ask, own(ask, 'product', productId).id).find(
    (each) =>
      each.tier_id === tierId &&
      each.unit_price === number(body.unit_price) &&
      each.rate_unit === text(body.rate_unit),
  )
  // Pressed twice, it is done already.
  if (!former) return { quantity: 0 }
  const { quantity, unit, unit_price, now_price, product_name } = former
  if (now_price !== number(body.now_price)) refuse('单价刚被他人修改，请核对后再更正')
  payByPresentPrice(ask, former)
  audit(
    ask,
    '工资',
    `${product_name} ${quantity}${unit}的单价由 ${formatPrice(unit_price)}元 更正为 ${formatPrice(now_price)}元`,
  )
  return { quantity }
}

// ---- wages

/** The first day whose wage can still be put right: what is approved stays. */
function openSince(ask: Ask, { id, joined_at }: Account) {
  const joined = text(joined_at).slice(0, 10)
  const months = lastMonths(MONTHS_BACK).filter((month) => month >= monthOf(joined))
  const last = months.findLast((month) => isClosed(ask, id, month))
  const open = `${last ? monthAfter(last) : (months[0] ?? monthOf(today()))}-01`
  return open > joined ? open : joined
}

const partiesOf = ({ factoryId }: Ask, { id }: Account) => ({ user_id: id, factory_id: factoryId })
const formerWages = (ask: Ask, person: Account) =>
  formerTerms(ask.db, partiesOf(ask, person), openSince(ask, person))
const wageView =
  (person: Account) =>
  ({ from, until, terms }: FormerTerms): FormerWage => ({
    user_id: person.id,
    from,
    until,
    wage: wageText(terms),
    now_wage: wageText(person),
  })

function replaceWage(ask: Ask) {
  const person = subordinate(ask, ask.body.user_id)
  needAbove(ask, person.id, '工资')
  const former = formerWages(ask, person).find(({ from }) => from === text(ask.body.from))
  if (!former) return { replaced: false }
  if (wageText(person) !== text(ask.body.now_wage)) refuse('工资刚被他人修改，请核对后再更正')
  const { from, until, terms } = former
  replaceFormerTerms(ask.db, partiesOf(ask, person), former)
  // Who was paid by the piece by mistake has records with a price, and the other way round.
  reprice(
    ask,
    ownRows(ask, 'output', { user_id: person.id, work_date: since(from) }).filter(
      ({ work_date }) => work_date <= until,
    ),
  )
  for (const month of monthsBetween(from, until)) noteWages(ask, person.id, month)
  audit(
    ask,
    '工资',
    `${person.nickname} ${from} 至 ${until} 的工资由${wageText(terms)}更正为${wageText(person)}`,
  )
  return { replaced: true }
}

/** What former prices and wages still pay, for whoever decides about them. */
export function answerFormerPay(api: Api) {
  const manages = 'salary.rate.manage'
  api.get('/factory/former-prices', (ask) => {
    ask.demand(manages)
    const { product_id, tier_id } = ask.query
    const found = formerPrices(ask, Number(product_id) || undefined, Number(tier_id) || undefined)
    const list = found.map((former): FormerPrice => without(former, 'records', 'present'))
    return { list, total: list.length }
  })
  api.post('/factory/former-prices/replace', (ask) => {
    ask.demand(manages)
    return replacePrice(ask)
  })
  api.get('/factory/former-wages', (ask) => {
    ask.demand(manages)
    const { user_id } = ask.query
    const people = inCharge(ask)
    const asked = user_id ? [subordinate(ask, user_id)] : membersOf(ask).filter(({ id }) => people.has(id))
    const list = asked.flatMap((person) => formerWages(ask, person).map(wageView(person)))
    return { list, total: list.length }
  })
  api.post('/factory/former-wages/replace', (ask) => {
    ask.demand(manages)
    return replaceWage(ask)
  })
}
