/*
 * Answers the wage routes: estimates and statements, sealed months, allowances, budgets, and the
 * wage tiers with their people and prices. A person's tier comes from tier_binding rows with a
 * first and a last day; bind and unbind write these days, and tiersOn reads them to tell who
 * belongs where today. Some tier routes exist both plain and under the factory's number; within
 * compares that number with the asker's factory and passes on to the shared handler. Price changes
 * under a tier run through change, which gathers the new prices first, stores them with
 * setTierPrice and answers with the tier's fresh price list.
 */
import type { AccountFields } from '../accounts'
import type { Api, Ask } from '../api'
import { addDays, today } from '../clock'
import type { Fields } from '../database'
import { dayAsked, fenOf, flag, isMonth, listOf, number, sum, text } from '../fields'
import { refuse } from '../refusal'
import { paged, resource } from '../resource'
import { type OutputRecord, sealOf } from './factoryOutput'
import type { Product, TierPrice } from './factoryPrices'
import { setTierPrice } from './factoryProducts'
import {
  above0,
  byId,
  idsOf,
  memberOf,
  membersOf,
  note,
  own,
  ownRows,
  from0,
  readsWages,
  rosterView,
  type TierBinding,
  tiersOn,
  yuanOf,
} from './factoryShared'
import { setWages } from './factoryStaff'
import { later } from './later'

/**
 * A tier that is removed stays as a row with status inactive, so older bindings can still find its
 * name and rates.
 */
interface Tier extends Fields {
  tier_name: string
  daily_wage: number
  piece_rate: number
  effective_date: string
  status: string
}
/**
 * salary_month is text that begins with year and month; filtering by prefix and sorting as text
 * both depend on that.
 */
export interface Salary extends Fields {
  user_id: number
  salary_month: string
  status: string
  locked?: number
}

/** A worker sees his own statements, those who read wages see all. */
export const salaryVisible = (ask: Ask, { user_id }: { user_id: number }) =>
  user_id === ask.user.id || readsWages(ask)

/**
 * An empty month is refused, not replaced by the current one; a caller that wants a default must
 * test for it first, as the preview does.
 */
const needMonth = (value: unknown) => (isMonth(text(value)) ? text(value) : refuse('月份不正确'))

function answerStatements(api: Api) {
  api.get('/factory/salaries/preview', (ask) => {
    // A missing, zero or non-numeric id becomes undefined. That never equals the asker's id, so
    // without the right to read wages he has to name himself.
    const userId = Number(ask.query.user_id) || undefined
    if (userId !== ask.user.id && !readsWages(ask)) refuse('没有权限查看他人工资', 403)
    // Only piece wages are worked out below; other wage types, and a request that names nobody,
    // leave here.
    if (!userId || memberOf(ask, userId).salary_type !== 'piece') return later('工资预估')()
    const month = ask.query.month ? needMonth(ask.query.month) : today().slice(0, 7)
    const records = ownRows<OutputRecord>(ask, 'output', { user_id: userId }).filter(({ work_date }) =>
      work_date.startsWith(month),
    )
    // Counts distinct days: three records on one day are one work day.
    const days = new Set(records.map(({ work_date }) => work_date)).size
    // Added up in whole fen and turned into yuan at the end. With 30001 fen over 2 days the
    // average is 15000.5, rounded to 15001 fen, which is 150.01 yuan. Without records the average
    // is set to 0, as dividing by 0 days would give NaN.
    const total = sum(records, ({ amount }) => fenOf(amount))
    return {
      total_amount: yuanOf(total),
      total_estimate: yuanOf(total),
      piece_income: yuanOf(total),
      daily_income: 0,
      other_income: 0,
      borrow_deduct: 0,
      work_days: days,
      avg_daily: days ? yuanOf(Math.round(total / days)) : 0,
      reported_count: records.length ? 1 : 0,
    }
  })
  api.post('/factory/salaries/generate', later('工资生成'))
  api.post('/factory/salaries/:id/reverse', later('工资冲销'))
  api.put('/factory/salaries/:id', later('工资扣款调整'))
  // Makes the handler for both directions, each with its own right. A paid statement can be
  // neither locked nor unlocked, and as the refusals come before note, a refused attempt leaves no
  // audit entry.
  const lock = (locked: number, right: string) => (ask: Ask) => {
    ask.demand(right)
    const statement = own<Salary>(ask, 'salary', ask.id, '工资单不存在')
    if (statement.status === 'paid') refuse('工资已发放')
    note(ask, '工资', `${locked ? '锁定' : '解锁'}${String(statement.name)}${statement.salary_month}工资单`)
    return ask.db.change<Salary>('salary', statement.id, { locked })
  }
  api.put('/factory/salaries/:id/lock', lock(1, 'payroll.lock'))
  api.put('/factory/salaries/:id/unlock', lock(0, 'payroll.unlock'))
  api.get('/factory/salaries', (ask) => {
    // An empty month matches every statement, since any text starts with ''. Cutting to seven
    // characters lets a full day stand for its month.
    const { month = '', user_id } = ask.query
    // Visibility is applied before paging, so total counts only what the asker may see. The newest
    // month comes first, and within a month the highest id.
    const rows = ownRows<Salary>(ask, 'salary')
      .filter((row) => salaryVisible(ask, row) && row.salary_month.startsWith(month.slice(0, 7)))
      .filter((row) => !user_id || row.user_id === Number(user_id))
      .sort((a, b) => b.salary_month.localeCompare(a.salary_month) || b.id - a.id)
    return paged(rows, ask.query, 20)
  })

  api.get('/factory/person-seal', (ask) => {
    ask.demand('payroll.review')
    const rows = ownRows(ask, 'person_seal').filter(
      ({ month }) => !ask.query.month || month === ask.query.month,
    )
    return { list: rows, total: rows.length }
  })
  api.post('/factory/person-seal', (ask) => {
    ask.demand('payroll.lock')
    const month = needMonth(ask.body.month)
    const { id: user_id, nickname } = memberOf(ask, ask.body.user_id)
    const reason = text(ask.body.reason)
    note(ask, '工资', `封存${nickname}${month}工资：${reason}`)
    const seal = { factory_id: ask.factoryId, user_id, user_name: nickname, month, reason }
    // If the month is sealed already, the standing seal is returned and no second one is inserted.
    return sealOf(ask, user_id, month) ?? ask.db.insert('person_seal', seal)
  })
  api.delete('/factory/person-seal', (ask) => {
    ask.demand('payroll.unlock')
    const month = needMonth(ask.body.month)
    // The person is not looked up among the members here, and the audit entry takes the name from
    // the seal, so a seal can be lifted after he has left the factory.
    const seal = sealOf(ask, Number(ask.body.user_id), month) ?? refuse('该员工这个月没有封存', 404)
    ask.db.remove('person_seal', seal.id)
    note(ask, '工资', `解封${String(seal.user_name)}${month}工资：${text(ask.body.reason)}`)
    return { id: seal.id }
  })

  // The amount must be above 0 and below 1e8, and enabled is stored as 1 or 0 whatever form the
  // flag came in.
  const allowance = (fields: Fields) => ({
    ...fields,
    amount: above0(fields.amount, '请填写津贴金额'),
    enabled: Number(flag(fields.enabled)),
  })
  resource(api, '/factory/allowances', 'allowance', {
    read: ['factory.settings'],
    required: { name: '请填写津贴名称', start_time: '请填写时段', end_time: '请填写时段' },
    defaults: { enabled: 1 },
    check: allowance,
  })
  api.get('/factory/budgets', (ask) => {
    ask.demand('finance.report.view')
    // A full day is accepted as well and cut to its month; without a period the current month is
    // taken.
    const period = (ask.query.period || today()).slice(0, 7)
    return { period, list: ownRows(ask, 'budget', { period }) }
  })
}

/** From the given day on the person belongs to the tier, and to no other. */
function bind(ask: Ask, userId: unknown, tierId: unknown, from?: unknown) {
  const member = memberOf(ask, userId)
  const tier = own<Tier>(ask, 'tier', tierId, '工资档位不存在')
  const effective_date = dayAsked(from)
  // Must run before the insert: unbind removes bindings that start on this day or later, so it
  // would take the new one away again.
  unbind(ask, member.id, effective_date)
  const binding = {
    factory_id: ask.factoryId,
    user_id: member.id,
    tier_id: tier.id,
    effective_date,
    expired_at: null,
  }
  return { ...ask.db.insert<TierBinding>('tier_binding', binding), tier_name: tier.tier_name }
}
/**
 * Ends whatever tier the person has from the given day on; what lies before that day stays as
 * history. Without a day it works from today, so the person is out of the tier at once.
 */
function unbind(ask: Ask, userId: number, from = today()) {
  const until = addDays(from, -1)
  // The roster shows the tier, so the person's row has changed too.
  ask.db.change<AccountFields>('account', userId, {})
  // expired_at is the last day that still counts, hence the day before. With from on the 10th, a
  // binding that starts on the 12th is removed, an open one from the 1st now ends on the 9th, and
  // one that ended on the 5th is left alone.
  for (const binding of ownRows<TierBinding>(ask, 'tier_binding', { user_id: userId }))
    if (binding.effective_date >= from) ask.db.remove('tier_binding', binding.id)
    else if (!binding.expired_at || binding.expired_at > until)
      ask.db.change<TierBinding>('tier_binding', binding.id, { expired_at: until })
}

/**
 * Lists active products with the price that the tier pays for the whole product; prices for single
 * process steps are left out. A unit_price of 0 means that none is set, and callers filter on
 * that.
 */
function tierPrices(ask: Ask, tierId: number) {
  const prices = new Map(
    ownRows<TierPrice>(ask, 'tier_price', { tier_id: tierId, process_step_id: null }).map((price) => [
      price.product_id,
      price,
    ]),
  )
  // One row a product, also where no price stands yet, so the product's id names the row.
  return ownRows<Product>(ask, 'product', { status: 'active' }).map((product) => ({
    id: product.id,
    product_id: product.id,
    product_name: product.name,
    price_type: product.price_mode === 'per_weight' ? 'weight' : 'count',
    unit: product.unit,
    unit_price: prices.get(product.id)?.unit_price ?? 0,
    rate_unit_id: prices.get(product.id)?.rate_unit_id ?? null,
  }))
}

function answerTiers(api: Api) {
  const manage = 'salary.rate.manage'
  const tiers = (ask: Ask) => {
    ask.demand('payroll.review', 'price.read')
    // One tier id for each person bound today, so counting equal ids gives the head count of a
    // tier.
    const bound = [...tiersOn(ask).values()]
    const list = ownRows<Tier>(ask, 'tier', { status: 'active' }).map((tier) => {
      const prices = tierPrices(ask, tier.id)
      // Coverage is the share of active products with a price above 0: 3 of 8 is 37.5, shown as
      // 38. Without active products it is 0.
      const priced = prices.filter(({ unit_price }) => unit_price > 0).length
      return {
        ...tier,
        employee_count: bound.filter((id) => id === tier.id).length,
        pricing_coverage: prices.length ? Math.round((priced / prices.length) * 100) : 0,
      }
    })
    return { list, total: list.length }
  }
  const tierFields = (fields: Fields) => ({
    tier_name: text(fields.tier_name, 20) || refuse('请输入档位名称'),
    daily_wage: from0(fields.daily_wage),
    piece_rate: from0(fields.piece_rate),
    effective_date: dayAsked(fields.effective_date),
  })
  const create = (ask: Ask) => {
    ask.demand(manage)
    const fields = tierFields(ask.body)
    // Only active tiers block a name, so the name of a removed tier can be used again.
    if (ownRows(ask, 'tier', { tier_name: fields.tier_name, status: 'active' }).length) refuse('已有同名档位')
    return ask.db.insert('tier', { factory_id: ask.factoryId, ...fields, status: 'active' })
  }
  /** Bound people keep what they earned by the tier; it only takes no new ones. */
  const remove = (ask: Ask, id: unknown) => {
    ask.demand(manage)
    // own refuses an id from another factory before change is called.
    return ask.db.change<Tier>('tier', own(ask, 'tier', id, '工资档位不存在').id, { status: 'inactive' })
  }

  api.get('/salary-rate/tiers', tiers)
  api.post('/salary-rate/tiers', create)
  api.put('/salary-rate/tiers/:id', (ask) => {
    ask.demand(manage)
    const tier = own<Tier>(ask, 'tier', ask.id, '工资档位不存在')
    // The stored row lies beneath the request, so a field left out keeps its value. tierFields
    // then picks its four fields, so status and factory_id cannot be altered this way.
    return ask.db.change<Tier>('tier', tier.id, tierFields({ ...tier, ...ask.body }))
  })
  api.delete('/salary-rate/tiers/:id', (ask) => remove(ask, ask.id))
  api.get('/salary-rate/tier-prices', (ask) => {
    ask.demand('price.read')
    const { product_id, tier_id } = ask.query
    // Unlike tierPrices, this returns the stored rows themselves, with prices for process steps
    // and for inactive products among them.
    const list = ownRows<TierPrice>(ask, 'tier_price')
      .filter((price) => !product_id || price.product_id === Number(product_id))
      .filter((price) => !tier_id || price.tier_id === Number(tier_id))
    return { list, total: list.length }
  })
  api.post('/salary-rate/tier-prices', (ask) => {
    ask.demand(manage)
    const { product_id, process_step_id, prices } = ask.body
    if (!Array.isArray(prices)) refuse('没有要保存的单价')
    // A price may name its own product; otherwise the product_id of the whole request applies.
    // process_step_id is shared by the entire list.
    return {
      list: listOf(prices).map((price) =>
        setTierPrice(ask, own(ask, 'product', price.product_id ?? product_id).id, price, process_step_id),
      ),
    }
  })

  api.get('/salary-rate/bindings', (ask) => {
    const userId = Number(ask.query.user_id) || undefined
    // A person may read his own bindings without a right; naming someone else, or nobody, takes
    // payroll.review.
    if (userId !== ask.user.id) ask.demand('payroll.review')
    // Inactive tiers are included, so a binding to a removed tier still shows its name.
    const known = byId(ownRows<Tier>(ask, 'tier'))
    const people = byId(membersOf(ask))
    const list = ownRows<TierBinding>(ask, 'tier_binding', userId ? { user_id: userId } : {}).map(
      (binding) => {
        // The nulls step in where the tier or, below, the member is not found, so the binding is
        // listed all the same.
        const { tier_name = null, daily_wage = null, piece_rate = null } = known.get(binding.tier_id) ?? {}
        const { monthly_salary = null } = people.get(binding.user_id) ?? {}
        return { ...binding, tier_name, daily_wage, piece_rate, monthly_salary }
      },
    )
    return { list: list.reverse(), total: list.length }
  })
  api.post('/salary-rate/bindings', (ask) => {
    ask.demand(manage)
    return bind(ask, ask.body.user_id, ask.body.tier_id, ask.body.effective_date)
  })
  api.post('/salary-rate/bindings/batch', (ask) => {
    ask.demand(manage)
    // Entries that are not whole numbers drop out, and the request is refused if nothing is left.
    const ids = idsOf(ask.body.user_ids)
    if (!ids.length) refuse('请选择员工')
    return { list: ids.map((id) => bind(ask, id, ask.body.tier_id)) }
  })

  // The same tiers under the factory's own number, as the wage screens ask for them.
  const within = (handler: (ask: Ask) => unknown) => (ask: Ask) =>
    ask.id === ask.factoryId ? handler(ask) : refuse('没有权限查看其他工厂', 403)
  // Under this path ask.id is the factory, so the tier has to come from tierId.
  const tierOf = (ask: Ask) => own<Tier>(ask, 'tier', ask.params.tierId, '工资档位不存在')
  const path = '/factory/:id/salary-tiers'
  api.get('/factory/salary-tiers', tiers)
  api.get(path, within(tiers))
  api.post(path, within(create))
  api.delete(
    `${path}/:tierId`,
    within((ask) => remove(ask, ask.params.tierId)),
  )
  const employees = (ask: Ask) => {
    ask.demand('payroll.review')
    const { id } = tierOf(ask)
    const bound = tiersOn(ask)
    const list = membersOf(ask)
      .filter((member) => bound.get(member.id) === id)
      .map(rosterView(ask))
    return { list, total: list.length }
  }
  api.get(`${path}/:tierId/employees`, within(employees))
  api.post(
    `${path}/:tierId/bind-employees`,
    within((ask) => {
      ask.demand(manage)
      const { id } = tierOf(ask)
      // The list is the complete staff of the tier, not an addition. If the tier holds 1 and 2 and
      // the list says 2 and 3, then 1 is unbound, 3 is bound and 2 keeps his binding with its
      // first day. An empty list unbinds everyone who is in the tier today.
      const wanted = idsOf(ask.body.user_ids)
      // A snapshot from before the changes; employees reads the bindings afresh for the answer.
      const bound = tiersOn(ask)
      for (const [userId, tierId] of bound) if (tierId === id && !wanted.includes(userId)) unbind(ask, userId)
      for (const userId of wanted) if (bound.get(userId) !== id) bind(ask, userId, id)
      return employees(ask)
    }),
  )
  const prices = (ask: Ask) => {
    ask.demand('price.read')
    const list = tierPrices(ask, tierOf(ask).id)
    return { list, total: list.length }
  }
  // Wraps a function that only works out product ids and prices. It runs to its end before the
  // first price is stored, so a refusal in it changes nothing.
  const change = (of: (ask: Ask) => [productId: number, price: Fields][]) =>
    within((ask) => {
      ask.demand(manage)
      const { id } = tierOf(ask)
      // tier_id comes after the spread, so the tier in the path wins over one sent with the price.
      for (const [productId, price] of of(ask)) setTierPrice(ask, productId, { ...price, tier_id: id })
      return prices(ask)
    })
  // A missing factor means 1, which leaves prices as they are; 0, negative numbers and anything
  // above 100 are refused.
  const factor = (value: unknown) => {
    const times = number(value ?? 1)
    return times > 0 && times <= 100 ? times : refuse('请填写有效倍数')
  }
  // Skips products without a price, so copying never overwrites a price of the target tier with 0.
  // Results keep four decimals: 0.3333 times 1.1 is 0.36663 and becomes 0.3666. The rate unit
  // travels along with its price.
  const scaled = (ask: Ask, tierId: number, times: number) =>
    tierPrices(ask, tierId)
      .filter(({ unit_price }) => unit_price > 0)
      .map(({ product_id, unit_price, rate_unit_id }): [number, Fields] => [
        product_id,
        { unit_price: Math.round(unit_price * times * 10_000) / 10_000, rate_unit_id },
      ])
  api.get(`${path}/:tierId/prices`, within(prices))
  api.put(
    `${path}/:tierId/prices`,
    change((ask) => {
      if (!Array.isArray(ask.body.prices)) refuse('没有要保存的单价')
      // The price list uses the product's id as row id, so a row sent back as it came finds its
      // product; product_id is the fallback.
      return listOf(ask.body.prices).map((price) => [
        own(ask, 'product', price.id ?? price.product_id).id,
        price,
      ])
    }),
  )
  api.post(
    `${path}/:tierId/batch-adjust`,
    change((ask) => scaled(ask, tierOf(ask).id, factor(ask.body.factor))),
  )
  api.post(
    `${path}/:tierId/copy-prices`,
    change((ask) => {
      // Only the source is read here; change writes the result to the tier in the path.
      const source = own(ask, 'tier', ask.body.source_tier_id, '请选择来源档位')
      return scaled(ask, source.id, factor(ask.body.ratio))
    }),
  )

  api.get(
    '/factory/:id/fixed-salary-employees',
    within((ask) => {
      ask.demand('payroll.review')
      const list = membersOf(ask)
        .filter(({ salary_type }) => salary_type === 'daily' || salary_type === 'monthly')
        .map(rosterView(ask))
      return { list, total: list.length }
    }),
  )
  api.put(
    '/factory/:id/fixed-salary-employees/:employeeId',
    within((ask) => {
      ask.demand(manage)
      const member = memberOf(ask, ask.params.employeeId)
      // The changed row goes back through rosterView, so the wage fields appear only if the asker
      // may read them.
      return rosterView(ask)(ask.db.change<AccountFields>('account', member.id, setWages(ask, member)))
    }),
  )
}

export function answerPay(api: Api) {
  answerStatements(api)
  answerTiers(api)
}
