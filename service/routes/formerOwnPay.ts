import { wageOf, wageText } from '../../src/core/model/pay/agreedWage'
import type { FormerPrice, FormerWage } from '../../src/core/model/pay/wages'
import { ownPay } from '../accounts'
import type { Api, Ask } from '../api'
import { lastMonths } from '../clock'
import type { Row } from '../database'
import { groupBy } from '../../src/core/groupBy.ts'
import { fenOf, number, sum, text, tidy, without } from '../fields'
import { formerTerms, type FormerTerms, replaceFormerTerms } from '../payTerms'
import { refuse } from '../refusal'
import { piecePay, priceEntry } from '../wages'
import { isPiece, recordsOf, workDone, type WorkProduct, type WorkRecord } from '../workBook'

interface PaidFormerly extends FormerPrice {
  records: WorkRecord[]
}

const isByWeight = ({ settlement_mode }: WorkRecord) => settlement_mode === 'piece_weight'
const payNow = (record: WorkRecord, price: number) => piecePay(price, { ...record }, isByWeight(record))

function ownProduct({ db, user }: Ask, id: unknown) {
  const product = db.first('work_product', { user_id: user.id, id: number(id) || 0 })
  return product ?? refuse('产品不存在或已删除', 404)
}

/** Work of this month and the last that keeps a price which was changed since. What has been paid for stays. */
function formerPrices(ask: Ask, product: Row<WorkProduct>): PaidFormerly[] {
  const first = `${lastMonths(2)[0]}-01`
  const { unit, unit_price: now_price } = product
  const way = product.piece_rate_type === 'weight'
  const open = recordsOf(ask.db, ask.user.id).filter(
    (record) =>
      isPiece(record) &&
      record.product_id === product.id &&
      record.work_date >= first &&
      !record.paid_cents &&
      !record.paid_on_workday &&
      isByWeight(record) === way &&
      record.unit === unit &&
      record.unit_price_snapshot !== now_price,
  )
  return [...groupBy(open, ({ unit_price_snapshot }) => unit_price_snapshot)].map(([unit_price, records]) => {
    const days = records.map(({ work_date }) => work_date).sort()
    return {
      records,
      product_id: product.id,
      product_name: product.product_name,
      tier_id: null,
      tier_name: null,
      from: days[0]!,
      until: days.at(-1)!,
      quantity: tidy(sum(records, (record) => workDone(record).quantity)),
      unit,
      unit_price: unit_price ?? 0,
      rate_unit: unit,
      now_price,
      now_rate_unit: unit,
      difference:
        sum(records, (record) => payNow(record, now_price).amount_cents - record.amount_cents) / 100,
    }
  })
}

const partiesOf = ({ user }: Ask) => ({ user_id: user.id, factory_id: null })

/** Days of this month and the last that are still paid by another wage than the one agreed on since. */
const formerWages = (ask: Ask) =>
  formerTerms(ask.db, partiesOf(ask), `${lastMonths(2)[0]}-01`).filter(({ terms }) => wageOf(terms))

const RATES = { daily: 'daily_salary', hourly: 'hourly_rate' } as const

/** The present wage pays those days too, and the entries that were priced by the former one. */
function replaceWage(ask: Ask, former: FormerTerms) {
  const { db, user } = ask
  const present = ownPay(user)
  replaceFormerTerms(db, partiesOf(ask), former)
  const entries = recordsOf(db, user.id).filter(
    ({ work_date }) => former.from <= work_date && work_date <= former.until,
  )
  for (const record of entries) {
    const rate = RATES[record.settlement_mode as keyof typeof RATES]
    const [was, now] = [former.terms, present].map((terms) => fenOf(rate && terms[rate]))
    const isByIt = record.input_mode === 'rate' && record.rate_cents === was && !record.paid_cents
    if (!now || !isByIt || record.paid_on_workday) continue
    db.change('work_record', record.id, {
      ...priceEntry({ ...record, amount_cents: undefined, rate_cents: now }, {}),
      edit_reason: '工资标准更正',
    })
  }
}

/** An independent worker's new price or wage counts from now on; what it leaves out can be put right with one word. */
export function answerFormerOwnPay(api: Api) {
  api.get('/independent/former-wages', (ask) => {
    const now_wage = wageText(ownPay(ask.user))
    const list = formerWages(ask).map(({ from, until, terms }): FormerWage => ({
      user_id: ask.user.id,
      from,
      until,
      wage: wageText(terms),
      now_wage,
    }))
    return { list, total: list.length }
  })
  api.post('/independent/former-wages/replace', (ask) => {
    const former = formerWages(ask).find(({ from }) => from === text(ask.body.from))
    if (!former) return { replaced: false }
    if (wageText(ownPay(ask.user)) !== text(ask.body.now_wage)) refuse('工资标准刚在别处改过，请核对后再更正')
    replaceWage(ask, former)
    return { replaced: true }
  })
  api.get('/independent/former-prices', (ask) => {
    const found = formerPrices(ask, ownProduct(ask, ask.query.product_id))
    const list = found.map((former): FormerPrice => without(former, 'records'))
    return { list, total: list.length }
  })
  api.post('/independent/former-prices/replace', (ask) => {
    const { body, db } = ask
    const product = ownProduct(ask, body.product_id)
    const former = formerPrices(ask, product).find(({ unit_price }) => unit_price === number(body.unit_price))
    // Pressed twice, it is done already.
    if (!former) return { quantity: 0 }
    const { now_price, quantity, records } = former
    if (now_price !== number(body.now_price)) refuse('单价刚在别处改过，请核对后再更正')
    for (const record of records)
      db.change('work_record', record.id, {
        ...payNow(record, now_price),
        unit_price_snapshot: now_price,
        edit_reason: '单价更正',
      })
    const first = Math.min(...records.map(({ created_at }) => Date.parse(created_at.replace(' ', 'T'))))
    db.forgetFormer('work_product', product.id, 'unit_price', first)
    return { quantity }
  })
}
