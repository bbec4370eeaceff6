/*
 * Finds an independent worker's recent work that still counts at an earlier price or wage, and
 * corrects it to the current one. formerPrices and formerWagesOf return entries of the same form,
 * each with a replace function that makes its correction. Listing strips that function before
 * answering; replacing builds the entries again, finds one by its key and calls the function.
 * Nothing is kept between the two requests, so the client sends back the current price or wage it
 * was shown, and a change in between is refused.
 */
import { formatPrice } from '../../src/core/format/money'
import { formatQuantity } from '../../src/core/format/quantity'
import { weighedIn } from '../../src/core/format/units'
import { groupBy } from '../../src/core/groupBy.ts'
import { wageOf, wageText } from '../../src/core/model/pay/agreedWage'
import type { FormerPay } from '../../src/core/model/pay/wages'
import { ownPayTerms } from '../accounts'
import type { Api, ApiRequest } from '../api'
import { lastMonths, monthsBetween } from '../clock'
import type { Fields } from '../database'
import { earningsOf, total } from '../earnings'
import { fenOf, number, sum, text, without } from '../fields'
import { type FormerWage, formerWages, replaceFormerWage } from '../payTerms'
import { refuse } from '../refusal'
import { piecePay, priceEntry } from '../wages'
import { isPiece, recordsOf, unitOf, workDone, type WorkRecord } from '../workBook'

interface Replaceable extends FormerPay {
  replace: () => void
}

const isByWeight = ({ settlement_mode }: WorkRecord) => settlement_mode === 'piece_weight'
const payNow = (record: WorkRecord, price: number) => piecePay(price, { ...record }, isByWeight(record))

function ownProduct({ db, user }: ApiRequest, id: unknown) {
  const product = db.first('work_product', { user_id: user.id, id: number(id) || 0 })
  return product ?? refuse('产品不存在或已删除', 404)
}

/**
 * In March 2025 this is '2025-02-01'. Being a function, it follows the date while the service
 * keeps running.
 */
const openSince = () => `${lastMonths(2)[0]}-01`

/** Unpaid piecework of this month and the last at an earlier price of the product. */
function formerPrices(request: ApiRequest, fields: Fields): Replaceable[] {
  const product = ownProduct(request, fields.product_id)
  const { unit_price: now } = product
  const isWeighed = product.piece_rate_type === 'weight'
  const unit = isWeighed ? weighedIn(product.unit) : product.unit
  // Work that has been paid stays as it is. Work counted in another way or unit is left out too,
  // since the present price doesn't apply to it: a price per piece says nothing about work
  // recorded by weight.
  const open = recordsOf(request.db, request.user.id).filter(
    (record) =>
      isPiece(record) &&
      record.product_id === product.id &&
      record.work_date >= openSince() &&
      !record.paid_cents &&
      !record.paid_on_workday &&
      isByWeight(record) === isWeighed &&
      unitOf(record) === unit &&
      record.unit_price_snapshot !== now,
  )
  // Makes one entry for each earlier price. Records that hold 5,000 fen and would now earn 5,500
  // give a difference of 5.
  return [...groupBy(open, ({ unit_price_snapshot }) => unit_price_snapshot)].map(([was, records]) => {
    const days = records.map(({ work_date }) => work_date).sort()
    return {
      key: String(was),
      product_id: product.id,
      from: days[0]!,
      until: days.at(-1)!,
      what: `${formatQuantity(sum(records, (record) => workDone(record).quantity))}${unit}`,
      was: `${formatPrice(was)}/${unit}`,
      now: `${formatPrice(now)}/${unit}`,
      difference: sum(records, (record) => payNow(record, now).amount_cents - record.amount_cents) / 100,
      replace() {
        for (const record of records)
          request.db.change('work_record', record.id, {
            ...payNow(record, now),
            unit_price_snapshot: now,
            edit_reason: '单价更正',
          })
        // With a T for the space, the time has the ISO form that Date.parse is specified to read.
        // forgetFormer gets the earliest creation time among the corrected records.
        const first = Math.min(...records.map(({ created_at }) => Date.parse(created_at.replace(' ', 'T'))))
        request.db.forgetFormer('work_product', product.id, 'unit_price', first)
      },
    }
  })
}

const RATES = { daily: 'daily_salary', hourly: 'hourly_rate' } as const

/** Applies the current wage to the earlier days, and to records calculated with the former one. */
function replaceWage({ db, user }: ApiRequest, former: FormerWage) {
  const present = ownPayTerms(user)
  replaceFormerWage(db, { user_id: user.id, factory_id: null }, former)
  const entries = recordsOf(db, user.id).filter(
    ({ work_date }) => former.from <= work_date && work_date <= former.until,
  )
  for (const record of entries) {
    const rate = RATES[record.settlement_mode as keyof typeof RATES]
    // Both rates are in fen, like rate_cents. A record changes only if it was priced by exactly
    // the former rate and is still unpaid, so a rate agreed for a single day stays.
    const [was, now] = [former.terms, present].map((terms) => fenOf(rate && terms[rate]))
    const isByIt = record.input_mode === 'rate' && record.rate_cents === was && !record.paid_cents
    if (!now || !isByIt || record.paid_on_workday) continue
    // The old amount is blanked, so that priceEntry isn't handed the one calculated at the former
    // rate.
    db.change('work_record', record.id, {
      ...priceEntry({ ...record, amount_cents: undefined, rate_cents: now }, {}),
      edit_reason: '工资标准更正',
    })
  }
}

/**
 * Days of this month and the last that are paid at an earlier wage. Only a wage of the same type can correct
 * them: a monthly salary for days with daily records would pay them twice.
 */
function formerWagesOf(request: ApiRequest): Replaceable[] {
  const { db, user } = request
  const found = formerWages(db, { user_id: user.id, factory_id: null }, openSince())
  return found
    .filter(({ terms, now }) => wageOf(terms) && terms.salary_type === now.salary_type)
    .map((former) => {
      const { from, until, terms } = former
      const replace = () => replaceWage(request, former)
      // Adds up whole months: a span from 20 February to 5 March takes in February and March. Pay
      // outside the span is in both sums and cancels out in the difference.
      const earned = () => sum(monthsBetween(from, until), (month) => total(earningsOf(db, user, month)))
      const before = earned()
      // Carries out the correction to see what would be earned with it. Listing comes through here
      // too, so it relies on dryRun to leave the data as it was. before must be computed ahead of
      // this.
      const after = db.dryRun(() => {
        replace()
        return earned()
      })
      const difference = (after - before) / 100
      const [was, now] = [wageText(terms), wageText(ownPayTerms(user))]
      return { key: from, from, until, what: '', was, now, difference, replace }
    })
}

const replaceablePay = (request: ApiRequest, fields: Fields) =>
  fields.of === 'prices' ? formerPrices(request, fields) : formerWagesOf(request)

/**
 * Endpoints that list an independent worker's recent work at an earlier price or wage, and correct it to the
 * current one.
 */
export function addFormerOwnPayRoutes(api: Api) {
  api.get('/independent/former-pay', (request) => {
    const list = replaceablePay(request, request.query)
      .filter(({ difference }) => difference)
      .map((former): FormerPay => without(former, 'replace'))
    return { list, total: list.length }
  })
  api.post('/independent/former-pay/replace', (request) => {
    // The key is the earlier price, or for wages the first day of the span. Both routes use
    // replaceablePay, so a key from the list is found again while the work is uncorrected.
    const former = replaceablePay(request, request.body).find(({ key }) => key === text(request.body.key))
    // A repeated request finds nothing left to correct.
    if (!former) return { replaced: false }
    if (former.now !== text(request.body.now)) refuse('刚在别处改过，请核对后再更正')
    former.replace()
    return { replaced: true }
  })
}
