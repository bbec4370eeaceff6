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
import type { Api, Ask, Handler } from '../../../api'
import type { Fields, StoredForm, Row, AllFields } from '../../../database'
import { dayAsked, listOf, number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { membersOf, tiersOn } from '../base/members'
import { needSuperior, managedMember, peopleWithVisibleWages } from '../base/managedPeople'
import { rosterView } from '../base/roster'
import { PIECE } from '../base/measures'
import { type TierPrice, unitLabel } from './prices'
import type { Product } from '../base/products'
import { setTierPrice } from './tierPrices'
import { audit, byId, idsOf, notNegative, ownRow, ownRows } from '../base/shared'
import { changeMember, dayWageOf, applyTierWage, applyChangedTierWage, changedPayFields } from './agreedWages'
import { bindToTier, peopleWithNewerTier, needOthersTier, ownTier, endTierBindings } from './tierBindings'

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

function tierPrices(ask: Ask, tierId: number) {
  const prices = new Map(
    ownRows(ask, 'tier_price', { tier_id: tierId, process_step_id: null }).map((price) => [
      price.product_id,
      price,
    ]),
  )
  // One row per product, even without a price, so the product's id identifies the row.
  return ownRows(ask, 'product', { status: 'active' }).map(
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

function tierView(ask: Ask) {
  const bound = [...tiersOn(ask).values()]
  return (tier: Row<Tier>): AllFields<SalaryTier, 'factory_id'> => {
    const prices = tierPrices(ask, tier.id)
    const priced = prices.filter(({ unit_price }) => unit_price).length
    return {
      ...tier,
      employee_count: bound.filter((id) => id === tier.id).length,
      pricing_coverage: prices.length ? Math.round((priced / prices.length) * 100) : 0,
    }
  }
}

function listTiers(ask: Ask) {
  const list = ownRows(ask, 'tier', { status: 'active' }).map(tierView(ask))
  return { list, total: list.length }
}

const tierFields = (fields: Fields) => ({
  tier_name: text(fields.tier_name, 'word') || refuse('请输入档位名称'),
  daily_wage: notNegative(fields.daily_wage),
  piece_rate: notNegative(fields.piece_rate),
  effective_date: dayAsked(fields.effective_date),
})

function createTier(ask: Ask) {
  const fields = tierFields(ask.body)
  if (ownRows(ask, 'tier', { tier_name: fields.tier_name, status: 'active' }).length) refuse('已有同名档位')
  return tierView(ask)(ask.db.insert('tier', { factory_id: ask.factoryId, ...fields, status: 'active' }))
}

/** Hides a tier from the lists. People who have it are still paid by it. */
function retireTier(ask: Ask, id: unknown) {
  return tierView(ask)(ask.db.change('tier', ownTier(ask, id).id, { status: 'inactive' }))
}

/**
 * Ignores the request's `product_ids`, because the prices of a tier apply to everything that its people make.
 */
const peopleAsked = ({ body }: Ask, tier_id: number): AllFields<TierPeople, 'product_ids'> => ({
  tier_id,
  user_ids: idsOf(body.user_ids),
})

function assignTier(ask: Ask, ids: number[]) {
  const { tier_id, effective_date } = ask.body
  const decided = peopleWithNewerTier(ask)
  return ids.map((id) =>
    decided.has(id)
      ? ownRows(ask, 'tier_binding', { user_id: id }).at(-1)
      : bindToTier(ask, id, tier_id, effective_date),
  )
}

function answerSalaryRates(api: Api) {
  api.get('/salary-rate/tiers', listTiers)
  api.post('/salary-rate/tiers', createTier)
  api.put('/salary-rate/tiers/:id', (ask) => {
    const tier = ownTier(ask, ask.id)
    needOthersTier(ask, tier.id)
    const fields = tierFields({ ...tier, ...ask.body })
    audit(ask, '工价', `修改${fields.tier_name}档：日薪 ${yuanText(fields.daily_wage)}`)
    const formerWage = dayWageOf(ask, tier)
    const changed = ask.db.change('tier', tier.id, fields)
    applyChangedTierWage(ask, changed, formerWage)
    return tierView(ask)(changed)
  })
  api.delete('/salary-rate/tiers/:id', (ask) => retireTier(ask, ask.id))
  api.get('/salary-rate/tier-prices', (ask) => {
    const { product_id, tier_id } = ask.query
    const list = ownRows(ask, 'tier_price')
      .filter((price) => !product_id || price.product_id === Number(product_id))
      .filter((price) => !tier_id || price.tier_id === Number(tier_id))
    return { list, total: list.length }
  })
  api.post('/salary-rate/tier-prices', (ask) => {
    const { product_id, process_step_id, prices } = ask.body
    if (!Array.isArray(prices)) refuse('没有要保存的单价')
    return {
      list: listOf(prices).map((price) =>
        setTierPrice(ask, ownRow(ask, 'product', price.product_id ?? product_id).id, price, process_step_id),
      ),
    }
  })

  api.get('/salary-rate/bindings', (ask) => {
    const userId = Number(ask.query.user_id) || undefined
    if (userId !== ask.user.id) ask.demand('payroll.review')
    const known = byId(ownRows(ask, 'tier'))
    const people = byId(membersOf(ask))
    const list = ownRows(ask, 'tier_binding', peopleWithVisibleWages(ask).rows(userId)).map(
      (binding): AllFields<TierBinding> => {
        const { tier_name = null, daily_wage = null, piece_rate = null } = known.get(binding.tier_id) ?? {}
        const { monthly_salary = null, salary_type, daily_salary } = people.get(binding.user_id) ?? {}
        // The person's own daily wage takes precedence over the tier's.
        const day = salary_type === 'daily' ? daily_salary : daily_wage
        return { ...binding, tier_name, daily_wage: day, piece_rate, monthly_salary }
      },
    )
    return { list: list.reverse(), total: list.length }
  })
  api.post('/salary-rate/bindings', (ask) => {
    return assignTier(ask, [Number(ask.body.user_id)])[0]
  })
  api.post('/salary-rate/bindings/batch', (ask) => {
    const ids = idsOf(ask.body.user_ids)
    if (!ids.length) refuse('请选择员工')
    return { list: assignTier(ask, ids) }
  })
}

function changeWage(ask: Ask, id: unknown) {
  const member = managedMember(ask, id)
  ask.needUnchanged(rosterView(ask)(member))
  return rosterView(ask)(changeMember(ask, member.id, changedPayFields(ask, member)))
}

/** Wraps handlers of addresses that contain a factory id: refuses any but the asker's factory. */
const forOwnFactory = (handler: Handler) => (ask: Ask) =>
  ask.id === ask.factoryId ? handler(ask) : refuse('没有权限查看其他工厂', 403)

const tierOf = (ask: Ask) => ownTier(ask, ask.params.tierId)

function employeesOf(ask: Ask, members: Account[]) {
  const list: AllFields<TierEmployee, 'real_name'>[] = members.map(rosterView(ask))
  return { list, total: list.length }
}

function listEmployees(ask: Ask) {
  const { id } = tierOf(ask)
  const bound = tiersOn(ask)
  return employeesOf(
    ask,
    membersOf(ask).filter((member) => bound.get(member.id) === id),
  )
}

function listPrices(ask: Ask) {
  const list = tierPrices(ask, tierOf(ask).id)
  return { list, total: list.length }
}

function factorAsked(value: unknown) {
  const times = number(value ?? 1)
  return times > 0 && times <= 100 ? times : refuse('请填写有效倍数')
}

const adjustmentAsked = ({ body }: Ask): AllFields<PriceAdjustment> => ({ factor: factorAsked(body.factor) })
const copyAsked = (ask: Ask): AllFields<PriceCopy> => ({
  source_tier_id: ownRow(ask, 'tier', ask.body.source_tier_id, '请选择来源档位').id,
  ratio: factorAsked(ask.body.ratio),
})

const scaledPrices = (ask: Ask, tierId: number, times: number) =>
  tierPrices(ask, tierId)
    .filter(({ unit_price }) => unit_price > 0)
    .map(({ product_id, unit_price, rate_unit_id }): [number, Fields] => [
      product_id,
      { unit_price: Math.round(unit_price * times * 10_000) / 10_000, rate_unit_id },
    ])

/** Replaces the people of a tier with the given ones. */
function replaceTierPeople(ask: Ask) {
  const tier = tierOf(ask)
  const { tier_id: id, user_ids: wanted } = peopleAsked(ask, tier.id)
  const bound = tiersOn(ask)
  const decided = peopleWithNewerTier(ask)
  for (const member of membersOf(ask))
    if (bound.get(member.id) === id && !wanted.includes(member.id) && !decided.has(member.id)) {
      needSuperior(ask, member.id, '工资等级')
      endTierBindings(ask, member.id)
      applyTierWage(ask, member, undefined, dayWageOf(ask, tier))
    }
  for (const userId of wanted)
    if (bound.get(userId) !== id && !decided.has(userId)) bindToTier(ask, userId, id)
  return listEmployees(ask)
}

/** The tier endpoints with the factory's id in their address, as the wage screens call them. */
function answerFactoryTiers(api: Api) {
  const path = '/factory/:id/salary-tiers'
  api.get('/factory/salary-tiers', listTiers)
  api.get(path, forOwnFactory(listTiers))
  api.post(path, forOwnFactory(createTier))
  api.delete(
    `${path}/:tierId`,
    forOwnFactory((ask) => retireTier(ask, ask.params.tierId)),
  )
  api.get(`${path}/:tierId/employees`, forOwnFactory(listEmployees))
  api.post(`${path}/:tierId/bind-employees`, forOwnFactory(replaceTierPeople))
  const change = (of: (ask: Ask) => [productId: number, price: Fields][]) =>
    forOwnFactory((ask) => {
      const { id } = tierOf(ask)
      for (const [productId, price] of of(ask)) setTierPrice(ask, productId, { ...price, tier_id: id })
      return listPrices(ask)
    })
  api.get(`${path}/:tierId/prices`, forOwnFactory(listPrices))
  api.put(
    `${path}/:tierId/prices`,
    change((ask) => {
      if (!Array.isArray(ask.body.prices)) refuse('没有要保存的单价')
      return listOf(ask.body.prices).map((price) => [
        ownRow(ask, 'product', price.id ?? price.product_id).id,
        price,
      ])
    }),
  )
  api.post(
    `${path}/:tierId/batch-adjust`,
    change((ask) => scaledPrices(ask, tierOf(ask).id, adjustmentAsked(ask).factor)),
  )
  api.post(
    `${path}/:tierId/copy-prices`,
    change((ask) => {
      const { source_tier_id, ratio } = copyAsked(ask)
      return scaledPrices(ask, source_tier_id, ratio)
    }),
  )

  api.get(
    '/factory/:id/fixed-salary-employees',
    forOwnFactory((ask) => employeesOf(ask, membersOf(ask).filter(wageOf))),
  )
  api.put(
    '/factory/:id/fixed-salary-employees/:employeeId',
    forOwnFactory((ask) => changeWage(ask, ask.params.employeeId)),
  )
}

/** Endpoints for wage tiers, which pay people of the same skill by the piece or by the day. */
export function answerTiers(api: Api) {
  answerSalaryRates(api)
  answerFactoryTiers(api)
  api.put('/factory/wages/:id', (ask) => changeWage(ask, ask.id))
}
