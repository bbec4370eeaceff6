/*
 * Registers the endpoints that manage wage tiers, the people in them, their piece prices and the
 * pay agreed with single members. Two families of addresses share the same helpers: one starts
 * with /salary-rate, the other carries the factory's id, which is checked before the handler runs.
 * Price changes from both go through setTierPrice, and new bindings through bindToTier. Handlers
 * keep nothing between requests; they read the stored rows through the request and build views
 * from them.
 */
import { yuanText } from '../../../../src/core/format/money'
import { wageOf } from '../../../../src/core/model/pay/agreedWage'
import type {
  NewSalaryTier,
  PriceAdjustment,
  PriceCopy,
  PriceInTier,
  SalaryTier,
  TierBinding,
  TierEmployee,
  TierPeople,
} from '../../../../src/core/model/pay/wages'
import type { Account } from '../../../accounts'
import type { Api, ApiRequest, Handler } from '../../../api'
import type { Fields, StoredForm, Row, AllFields } from '../../../database'
import { requestedDay, listOf, number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { membersOf, tiersOn } from '../base/members'
import { needSuperior, managedMember, peopleWithVisibleWages } from '../base/managedPeople'
import { rosterView } from '../base/roster'
import { PIECE } from '../base/measures'
import { type TierPrice, unitLabel } from './prices'
import type { Product } from '../base/products'
import { setTierPrice } from './tierPrices'
import { audit, byId, idsOf, notNegative, ownRow, ownRows } from '../base/shared'
import { changeMember, changedPayFields } from './agreedWages'
import { bindToTier, peopleWithNewerTier, needOthersTier, ownTier, endTierBindings } from './tierBindings'

/**
 * Adds the kind "tier" to the database's own interface by declaration merging, so that calls such
 * as db.insert('tier', …) are checked against these fields.
 */
declare module '../../../database' {
  interface Kinds {
    tier: StoredForm<Omit<NewSalaryTier, 'factory_id'>, Tier>
  }
}

type Tier = {
  tier_name: string
  daily_wage: number
  piece_rate: number
  effective_date: string
  status: string
}

/** Name of the unit that a price refers to, by default the product's own. */
const pricedUnit = (product: Row<Product>, rateUnit?: number | null) =>
  unitLabel(!rateUnit || rateUnit === PIECE ? product.unit : rateUnit)

type ListedPrice = AllFields<PriceInTier> & Pick<TierPrice, 'product_id' | 'rate_unit_id'>

/**
 * Takes just the prices for whole products: rows with a process_step_id are left out, because the
 * map holds one price per product and a step's price would overwrite the product's.
 */
function tierPrices(request: ApiRequest, tierId: number) {
  const prices = new Map(
    ownRows(request, 'tier_price', { tier_id: tierId, process_step_id: null }).map((price) => [
      price.product_id,
      price,
    ]),
  )
  // One row per product, even without a price, so the product's id identifies the row.
  return ownRows(request, 'product', { status: 'active' }).map(
    (product) =>
      ({
        id: product.id,
        product_id: product.id,
        product_name: product.name,
        price_type: product.price_mode === 'per_weight' ? 'weight' : 'count',
        priced_unit: pricedUnit(product, prices.get(product.id)?.rate_unit_id),
        unit_price: prices.get(product.id)?.unit_price ?? 0,
        base_price: product.unit_price,
        product_type: product.product_type,
        rate_unit_id: prices.get(product.id)?.rate_unit_id ?? null,
      }) satisfies ListedPrice,
  )
}

/**
 * Reads everybody's tier once and returns a function that can be mapped over many tiers. The
 * prices are read later, for each tier. In tierView(request)(change), the bindings are therefore
 * read before the change is stored, which is fine as long as the change doesn't touch bindings.
 */
function tierView(request: ApiRequest) {
  const bound = [...tiersOn(request).values()]
  return (tier: Row<Tier>): AllFields<SalaryTier, 'factory_id'> => {
    const prices = tierPrices(request, tier.id)
    // A missing price is listed as 0 and doesn't count as priced. With 3 of 8 active products
    // priced, the coverage is 37.5, rounded to 38; without products it is 0 instead of a division
    // by zero.
    const priced = prices.filter(({ unit_price }) => unit_price).length
    return {
      ...tier,
      employee_count: bound.filter((id) => id === tier.id).length,
      pricing_coverage: prices.length ? Math.round((priced / prices.length) * 100) : 0,
    }
  }
}

function listTiers(request: ApiRequest) {
  const list = ownRows(request, 'tier', { status: 'active' }).map(tierView(request))
  return { list, total: list.length }
}

/**
 * Picks out the four fields that a request may set, so an id, status or factory_id in the body
 * never reaches the database.
 */
const tierFields = (fields: Fields) => ({
  tier_name: text(fields.tier_name, 'word') || refuse('请输入档位名称'),
  daily_wage: notNegative(fields.daily_wage),
  piece_rate: notNegative(fields.piece_rate),
  effective_date: requestedDay(fields.effective_date),
})

function createTier(request: ApiRequest) {
  const fields = tierFields(request.body)
  // Compares with active tiers only, so the name of a retired tier can be used again.
  if (ownRows(request, 'tier', { tier_name: fields.tier_name, status: 'active' }).length)
    refuse('已有同名档位')
  return tierView(request)(
    request.db.insert('tier', { factory_id: request.factoryId, ...fields, status: 'active' }),
  )
}

/** Hides a tier from the lists. People who have it are still paid by it. */
function retireTier(request: ApiRequest, id: unknown) {
  return tierView(request)(request.db.change('tier', ownTier(request, id).id, { status: 'inactive' }))
}

/**
 * The people to assign to the tier. The request's `product_ids` are ignored, because the prices of a tier
 * apply to everything that its people make.
 */
const requestedPeople = ({ body }: ApiRequest, tier_id: number): AllFields<TierPeople, 'product_ids'> => ({
  tier_id,
  user_ids: idsOf(body.user_ids),
})

/**
 * Returns one binding per id, in the order given. Whoever already has a newer tier is left alone,
 * and their last stored binding takes the place of a new one.
 */
function assignTier(request: ApiRequest, ids: number[]) {
  const { tier_id, effective_date } = request.body
  const peopleToSkip = peopleWithNewerTier(request)
  return ids.map((id) =>
    peopleToSkip.has(id)
      ? ownRows(request, 'tier_binding', { user_id: id }).at(-1)
      : bindToTier(request, id, tier_id, effective_date),
  )
}

function addSalaryRateRoutes(api: Api) {
  api.get('/salary-rate/tiers', listTiers)
  api.post('/salary-rate/tiers', createTier)
  api.put('/salary-rate/tiers/:id', (request) => {
    const tier = ownTier(request, request.id)
    needOthersTier(request, tier.id)
    // The stored tier fills in whatever the body omits, so sending just a daily wage keeps the
    // name, the piece rate and the date. The merged values go through the same checks as those of
    // a new tier.
    const fields = tierFields({ ...tier, ...request.body })
    audit(request, '工价', `修改${fields.tier_name}档：日薪 ${yuanText(fields.daily_wage)}`)
    return tierView(request)(request.db.change('tier', tier.id, fields))
  })
  api.delete('/salary-rate/tiers/:id', (request) => retireTier(request, request.id))
  api.get('/salary-rate/tier-prices', (request) => {
    const { product_id, tier_id } = request.query
    // Unlike tierPrices, this also lists prices of single process steps. Query values arrive as
    // text, hence the conversion before comparing; an omitted filter lets every price through.
    const list = ownRows(request, 'tier_price')
      .filter((price) => !product_id || price.product_id === Number(product_id))
      .filter((price) => !tier_id || price.tier_id === Number(tier_id))
    return { list, total: list.length }
  })
  api.post('/salary-rate/tier-prices', (request) => {
    // The product and step given here are shared by the whole list. An entry may name its own
    // product_id, which then wins, but the step is the same for all entries.
    const { product_id, process_step_id, prices } = request.body
    if (!Array.isArray(prices)) refuse('没有要保存的单价')
    return {
      list: listOf(prices).map((price) =>
        setTierPrice(
          request,
          ownRow(request, 'product', price.product_id ?? product_id).id,
          price,
          process_step_id,
        ),
      ),
    }
  })

  api.get('/salary-rate/bindings', (request) => {
    const userId = Number(request.query.user_id) || undefined
    // People may read their own bindings without a permission. Without a user_id, userId is
    // undefined and differs from the user's id, so asking for everybody's bindings needs the
    // permission too.
    if (userId !== request.user.id) request.demand('payroll.review')
    // Not limited to active tiers, so a binding to a retired tier still shows its name.
    const known = byId(ownRows(request, 'tier'))
    const people = byId(membersOf(request))
    const list = ownRows(request, 'tier_binding', peopleWithVisibleWages(request).rows(userId)).map(
      (binding): AllFields<TierBinding> => {
        const { tier_name = null } = known.get(binding.tier_id) ?? {}
        const { monthly_salary = null, salary_type, daily_salary } = people.get(binding.user_id) ?? {}
        // A daily wage is shown only while the member is paid by the day, even if an amount is
        // still stored from before.
        const daily_wage = salary_type === 'daily' ? daily_salary : null
        // The tier's own rates are for reference, and aren't paid.
        return { ...binding, tier_name, daily_wage, piece_rate: null, monthly_salary }
      },
    )
    return { list: list.reverse(), total: list.length }
  })
  // Uses the batch's function with a list of one, so a person with a newer tier is skipped here as
  // well.
  api.post('/salary-rate/bindings', (request) => {
    return assignTier(request, [Number(request.body.user_id)])[0]
  })
  api.post('/salary-rate/bindings/batch', (request) => {
    const ids = idsOf(request.body.user_ids)
    if (!ids.length) refuse('请选择员工')
    return { list: assignTier(request, ids) }
  })
}

function changeWage(request: ApiRequest, id: unknown) {
  const member = managedMember(request, id)
  // Has to run before changeMember, because it is given the member's view as it stands before this
  // change.
  request.needUnchanged(rosterView(request)(member))
  return rosterView(request)(changeMember(request, member.id, changedPayFields(request, member)))
}

/** Wraps handlers of addresses that contain a factory id: refuses any but the user's factory. */
const forOwnFactory = (handler: Handler) => (request: ApiRequest) =>
  request.id === request.factoryId ? handler(request) : refuse('没有权限查看其他工厂', 403)

/**
 * In these addresses request.id is the factory's id, so the tier's id has its own parameter.
 */
const tierOf = (request: ApiRequest) => ownTier(request, request.params.tierId)

function employeesOf(request: ApiRequest, members: Account[]) {
  const list: AllFields<TierEmployee, 'real_name'>[] = members.map(rosterView(request))
  return { list, total: list.length }
}

function listEmployees(request: ApiRequest) {
  const { id } = tierOf(request)
  const bound = tiersOn(request)
  return employeesOf(
    request,
    membersOf(request).filter((member) => bound.get(member.id) === id),
  )
}

function listPrices(request: ApiRequest) {
  const list = tierPrices(request, tierOf(request).id)
  return { list, total: list.length }
}

/**
 * A missing factor counts as 1, which leaves prices as they are. Accepts values above 0 and up to
 * 100; NaN fails both comparisons and is refused as well.
 */
function requestedFactor(value: unknown) {
  const times = number(value ?? 1)
  return times > 0 && times <= 100 ? times : refuse('请填写有效倍数')
}

const requestedAdjustment = ({ body }: ApiRequest): AllFields<PriceAdjustment> => ({
  factor: requestedFactor(body.factor),
})
const requestedCopy = (request: ApiRequest): AllFields<PriceCopy> => ({
  source_tier_id: ownRow(request, 'tier', request.body.source_tier_id, '请选择来源档位').id,
  ratio: requestedFactor(request.body.ratio),
})

/**
 * Skips products without a price: passing on their 0 would remove the price that the target tier
 * has for them. The unit goes along with the amount, so a price per ton stays one. Amounts are
 * rounded to four decimals: 0.3333 × 1.1 = 0.36663 becomes 0.3666.
 */
const scaledPrices = (request: ApiRequest, tierId: number, times: number) =>
  tierPrices(request, tierId)
    .filter(({ unit_price }) => unit_price > 0)
    .map(({ product_id, unit_price, rate_unit_id }): [number, Fields] => [
      product_id,
      { unit_price: Math.round(unit_price * times * 10_000) / 10_000, rate_unit_id },
    ])

/** Replaces the people of a tier with the given ones. */
function replaceTierPeople(request: ApiRequest) {
  const { tier_id: id, user_ids: wanted } = requestedPeople(request, tierOf(request).id)
  // Both loops work from this one reading. If the tier holds 1, 2 and 3 and the request wants 2
  // and 4, the first loop ends the bindings of 1 and 3, the second binds 4, and 2 keeps the
  // existing binding.
  const bound = tiersOn(request)
  const peopleToSkip = peopleWithNewerTier(request)
  for (const member of membersOf(request))
    if (bound.get(member.id) === id && !wanted.includes(member.id) && !peopleToSkip.has(member.id)) {
      // Checked for each person who would leave, before the binding ends; people who stay or are
      // skipped don't need it.
      needSuperior(request, member.id, '工资等级')
      endTierBindings(request, member.id)
    }
  for (const userId of wanted)
    if (bound.get(userId) !== id && !peopleToSkip.has(userId)) bindToTier(request, userId, id)
  return listEmployees(request)
}

/** The tier endpoints with the factory's id in their address, as the wage screens call them. */
function addFactoryTierRoutes(api: Api) {
  const path = '/factory/:id/salary-tiers'
  api.get('/factory/salary-tiers', listTiers)
  api.get(path, forOwnFactory(listTiers))
  api.post(path, forOwnFactory(createTier))
  api.delete(
    `${path}/:tierId`,
    forOwnFactory((request) => retireTier(request, request.params.tierId)),
  )
  api.get(`${path}/:tierId/employees`, forOwnFactory(listEmployees))
  api.post(`${path}/:tierId/bind-employees`, forOwnFactory(replaceTierPeople))
  // Wraps a function that works out product ids and prices into a handler that stores them.
  // pricesOf returns its complete list before the first price is stored, so scaling a tier's own
  // prices never reads one that was already scaled. The tier_id is placed after the spread, so the
  // tier in the address wins over one in the entry.
  const changePrices = (pricesOf: (request: ApiRequest) => [productId: number, price: Fields][]) =>
    forOwnFactory((request) => {
      const { id } = tierOf(request)
      for (const [productId, price] of pricesOf(request))
        setTierPrice(request, productId, { ...price, tier_id: id })
      return listPrices(request)
    })
  api.get(`${path}/:tierId/prices`, forOwnFactory(listPrices))
  api.put(
    `${path}/:tierId/prices`,
    changePrices((request) => {
      if (!Array.isArray(request.body.prices)) refuse('没有要保存的单价')
      // listPrices gives each row the product's id as its id, so a client can send back the rows
      // that it received; product_id is accepted too.
      return listOf(request.body.prices).map((price) => [
        ownRow(request, 'product', price.id ?? price.product_id).id,
        price,
      ])
    }),
  )
  // Scales the tier's own prices: a factor of 1.1 turns 2.5 into 2.75.
  api.post(
    `${path}/:tierId/batch-adjust`,
    changePrices((request) => scaledPrices(request, tierOf(request).id, requestedAdjustment(request).factor)),
  )
  api.post(
    `${path}/:tierId/copy-prices`,
    changePrices((request) => {
      // The ratio applies to the source tier's prices, and the results are stored in the tier of
      // the address. Products that have no price in the source keep what they have in the target.
      const { source_tier_id, ratio } = requestedCopy(request)
      return scaledPrices(request, source_tier_id, ratio)
    }),
  )

  api.get(
    '/factory/:id/fixed-salary-employees',
    forOwnFactory((request) => employeesOf(request, membersOf(request).filter(wageOf))),
  )
  api.put(
    '/factory/:id/fixed-salary-employees/:employeeId',
    forOwnFactory((request) => changeWage(request, request.params.employeeId)),
  )
}

/**
 * Endpoints for wage tiers, which set the piece prices for people of the same skill, and for the wages agreed
 * with single members.
 */
export function addTierRoutes(api: Api) {
  addSalaryRateRoutes(api)
  addFactoryTierRoutes(api)
  // Here the id in the address is the member's, not the factory's, so forOwnFactory would not fit;
  // changeWage looks the member up through managedMember.
  api.put('/factory/wages/:id', (request) => changeWage(request, request.id))
}
