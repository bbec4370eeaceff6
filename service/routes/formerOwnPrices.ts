/*
 * Lists recent piecework of one product that keeps an earlier price, and corrects it on request.
 * Both endpoints run formerPrices anew, which groups the unpaid records by the price stored in
 * them. A correction rewrites the records of one such group at the product's current price, so the
 * next search doesn't find them again.
 */
import type { FormerPrice } from '../../src/core/model/pay/wages'
import type { Api, Ask } from '../api'
import { lastMonths } from '../clock'
import type { Row } from '../database'
import { groupBy } from '../../src/core/groupBy.ts'
import { number, sum, text, tidy, without } from '../fields'
import { refuse } from '../refusal'
import { piecePay } from '../wages'
import { isPiece, recordsOf, workDone, type WorkRecord } from '../workBook'

/**
 * The records are needed for the correction and are taken out before the list is sent to the
 * client.
 */
interface PaidFormerly extends FormerPrice {
  records: WorkRecord[]
}

const isByWeight = ({ settlement_mode }: WorkRecord) => settlement_mode === 'piece_weight'
const payNow = (record: WorkRecord, price: number) => piecePay(price, { ...record }, isByWeight(record))

function ownProduct({ db, user }: Ask, id: unknown): Row {
  const product = db.first('work_product', { user_id: user.id, id: number(id) || 0 })
  return product ?? refuse('产品不存在或已删除', 404)
}

/** Work of this month and the last that keeps a price which was changed since. What has been paid for stays. */
function formerPrices(ask: Ask, product: Row): PaidFormerly[] {
  const first = `${lastMonths(2)[0]}-01`
  const now_price = Number(product.unit_price)
  const way = product.piece_rate_type === 'weight'
  // Records must match the product in both the way of counting and the unit, since its price holds
  // for those alone.
  const open = recordsOf(ask.db, ask.user.id).filter(
    (record) =>
      isPiece(record) &&
      record.product_id === product.id &&
      record.work_date >= first &&
      !record.paid_cents &&
      !record.paid_on_workday &&
      isByWeight(record) === way &&
      record.unit === product.unit &&
      record.unit_price_snapshot !== now_price,
  )
  // Records of 12 and 14 March at the same old price make one entry from the 12th to the 14th. If
  // they hold 3,000 fen and would now earn 3,600, the difference is 6.
  return [...groupBy(open, ({ unit_price_snapshot }) => unit_price_snapshot)].map(([unit_price, records]) => {
    const days = records.map(({ work_date }) => work_date).sort()
    const unit = text(product.unit)
    return {
      records,
      product_id: product.id,
      product_name: text(product.product_name),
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

/** An independent worker's new price counts from now on; what he has told before can be put right with one word. */
export function answerFormerOwnPrices(api: Api) {
  api.get('/independent/former-prices', (ask) => {
    const found = formerPrices(ask, ownProduct(ask, ask.query.product_id))
    const list = found.map((former): FormerPrice => without(former, 'records'))
    return { list, total: list.length }
  })
  api.post('/independent/former-prices/replace', (ask) => {
    const { body, db } = ask
    const product = ownProduct(ask, body.product_id)
    // The old price picks the group, so it must equal the listed one exactly.
    const former = formerPrices(ask, product).find(({ unit_price }) => unit_price === number(body.unit_price))
    // Pressed twice, it is done already.
    if (!former) return { quantity: 0 }
    const { now_price, quantity, records } = former
    // The client sends the new price it showed. If the product was repriced in the meantime,
    // nothing is written.
    if (now_price !== number(body.now_price)) refuse('单价刚在别处改过，请核对后再更正')
    // Pay and price snapshot change together; with the old snapshot, a corrected record would be
    // found again.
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
