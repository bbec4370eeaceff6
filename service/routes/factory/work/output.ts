import { given, within } from '../../../conditions'
import Decimal from 'decimal.js'
import type { Account } from '../../../accounts'
import { type Api, type Ask, DAYS_LATE } from '../../../api'
import { addDays, minutesFromNow, monthOf, now, today } from '../../../clock'
import type { Fields, Kinds, Row } from '../../../database'
import { flag, isDay, number, pick, sum, text, tidy, workDay } from '../../../fields'
import { checkSnapshot, refuse } from '../../../refusal'
import { tell } from '../../messages'
import { converted, KILOGRAM, rounded, unitsIn } from '../base/measures'
import { bossesOf, inSight, memberTerms, memberThen, needTeamInCharge, wagesInSight } from '../people/members'
import { dayWages, personOf } from '../pay/payLines'
import { isClosed, payingMonth } from '../pay/payMonths'
import { noteWages } from '../pay/statements'
import { excuse } from '../people/attendance'
import {
  type AgreedPrice,
  isWeighed,
  ownProduct,
  payFor,
  priceOfOrder,
  pricesFor,
  type Product,
  unitsPerKilogram,
} from '../products/prices'
import { byproductsOf, moveMade } from '../products/recipes'
import { changeConfig, configOf } from '../office/settings'
import { audit, groupBy, isBoss, needBoss, own, ownPage, ownRows, positive, yuanOf } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    output: OutputRecord
    deleted_output: Fields
  }
}

export interface OutputRecord extends Fields {
  user_id: number
  user_name: string
  group_id: number | null
  product_id: number
  product_name: string
  /** Weighed output counts its net kilograms. */
  quantity: number
  unit: string
  unit_price: number
  weight_factor: number
  rate_unit: string
  amount: number
  work_date: string
  /** The month whose wages pay for it. */
  salary_month: string
  quality: string
  group_report_id?: number
  /** A by-product that came with the output of this record, or of this team report. */
  byproduct_of?: number
  /** The order that it was done for, and how much of it, in the order's own unit. */
  dispatch_order_id?: number
  order_quantity?: number
  /** The number of its work ticket, once it has one, and whether that is on paper ("pending", "printed"). */
  ticket_no?: string
  ticket_status?: string
}

/** A report begun before midnight and sent after it counts as entered later, and may then wait over a weekend. */
const DAYS_PAST_MIDNIGHT = 3

const QUALITIES = ['good', 'defective', 'returned']
const qualityAsked = (value: unknown) =>
  QUALITIES.includes(text(value)) ? text(value) : refuse('品质只能是好品、次品或退回品')

const mayEnterPast = (ask: Ask) =>
  isBoss(ask) ||
  ask.user.can_retro_record ||
  ask.may('member_mgmt') ||
  configOf(ask).values.backfill_enabled === '1'

/** The measured part of a report: a count, or the net of two weights in kilograms. */
export function measured(product: Product, body: Fields, quantity: unknown) {
  if (!isWeighed(product)) {
    const { name, unit } = product
    const told = text(body.unit) || unit
    const each = unitsIn(told, unit) ?? refuse(`「${name}」按「${unit}」计量，不能按「${told}」录入`)
    return { quantity: rounded(each.times(positive(quantity, '请填写有效数量'))) }
  }
  const [gross, tare] = [number(body.gross_weight), number(body.tare_weight)]
  if (!(gross > 0) || !(tare >= 0)) refuse('请填写毛重和皮重')
  if (gross <= tare) refuse('毛重必须大于皮重')
  const net = positive(Math.round((gross - tare) * 100) / 100, '净重必须大于0')
  return { quantity: net, gross_weight: gross, tare_weight: tare, net_weight: net }
}

/** Who enters a day further back needs the right to it. */
export function reportedDay(
  ask: Ask,
  asked: unknown = ask.body.work_date || ask.enteredAt.slice(0, 10),
  daysBack = DAYS_LATE,
) {
  const day = workDay(asked)
  // A price that held when it was entered holds for no work after that.
  if (day > ask.enteredAt.slice(0, 10)) refuse('不能选择未来时间')
  if (day < addDays(today(), -daysBack) && !mayEnterPast(ask)) refuse('没有补记权限，请联系老板开通')
  return day
}

/** When the work was done, by the worker's own clock; night work may pay more, so it can't lie ahead. */
function momentTold(value: unknown) {
  const moment = text(value, 16)
  const isMoment = isDay(moment.slice(0, 10)) && /^T([01]\d|2[0-3]):[0-5]\d$/.test(moment.slice(10))
  return isMoment && moment.replace('T', ' ') <= minutesFromNow(60) ? moment : null
}

type Made = Fields & { quantity: number }

/** When the work was done: as it was told, or when its own people reported it. The office's entries tell no time. */
function workTime({ body, user, enteredAt }: Ask, worker: Account, { group_report_id }: Made, day: string) {
  const isOwn = worker.id === user.id || (group_report_id && worker.group_id === user.group_id)
  const told = momentTold(body.work_time)
  return told ?? (isOwn && enteredAt.startsWith(day) ? enteredAt.slice(0, 16).replace(' ', 'T') : null)
}

/** Work changes the wages that pay for it, and those of its own month: being there, or there at night, may pay by itself. */
function noteWork(ask: Ask, ...records: OutputRecord[]) {
  const months = records.flatMap(({ work_date, salary_month }) => [monthOf(work_date), salary_month])
  for (const month of new Set(months)) noteWages(ask, records[0]!.user_id, month)
}

/** Writes down what a worker made, and what it pays; a dispatch order has a price of its own. */
export function book(ask: Ask, worker: Account, product: Row<Product>, made: Made, agreed?: AgreedPrice) {
  const { body, db, factoryId } = ask
  if (product.status !== 'active') refuse('产品已停用，不能报工')
  if (worker.id !== ask.user.id) needTeamInCharge(ask, worker.group_id)
  // A form opened on that very day and finished after midnight may wait on the phone as long as any other.
  const isBegunThen = Boolean(body.work_date) && text(body.work_time).startsWith(text(body.work_date))
  const isOwnPast = flag(body.is_retroactive) && worker.id === ask.user.id && !isBegunThen
  const work_date =
    text(made.work_date) || reportedDay(ask, undefined, isOwnPast ? DAYS_PAST_MIDNIGHT : DAYS_LATE)
  const output = {
    factory_id: factoryId,
    user_id: worker.id,
    user_name: worker.nickname,
    reported_by: ask.user.id,
    group_id: worker.group_id ?? null,
    product_id: product.id,
    product_name: product.name,
    unit: isWeighed(product) ? '千克' : product.unit,
    work_date,
    salary_month: payingMonth(ask, worker.id, work_date.slice(0, 7)),
    work_time: workTime(ask, worker, made, work_date),
    is_retroactive: Number(flag(body.is_retroactive)),
    quality: QUALITIES.includes(text(body.quality)) ? text(body.quality) : 'good',
    privacy: Number(flag(body.privacy)),
    idempotency_key: ask.writeKey,
    ...made,
  }
  const record = db.insert('output', { ...output, ...payFor(ask, output, agreed) })
  excuse(ask, worker.id, [work_date])
  noteWork(ask, record)
  return record
}

/** How many of its own units a product's output comes to. */
export const unitsMade = (product: Product, quantity: number) =>
  new Decimal(quantity).times(isWeighed(product) ? (unitsPerKilogram(product) ?? 1) : 1)

/**
 * By-products that pay are credited to a worker by what his records of a report say, at the price that they had. What a
 * settled month has paid of them stands: only more than that is credited beside it.
 */
function creditByproducts(ask: Ask, worker: Account, report: number, records: Row<OutputRecord>[]) {
  const creditedWith = (byproduct_of: number) => ownRows(ask, 'output', { byproduct_of, user_id: worker.id })
  const before = creditedWith(report)
  const isPaid = ({ salary_month }: OutputRecord) => isClosed(ask, worker.id, salary_month)
  const paid = new Map(
    [...groupBy(before.filter(isPaid), ({ product_id }) => product_id)].map(([id, rows]) => [
      id,
      sum(rows, ({ quantity }) => quantity),
    ]),
  )
  const open = before.filter((row) => !isPaid(row))
  for (const { id } of open) ask.db.remove('output', id)
  if (open.length) noteWork(ask, ...open)
  for (const { product_id, quantity: made, work_date, split_from } of records) {
    const known = [...before, ...(split_from ? creditedWith(Number(split_from)) : [])]
    const units = unitsMade(ownProduct(ask, product_id), made)
    for (const line of byproductsOf(ask, product_id).filter(({ payable }) => payable)) {
      const product = own(ask, 'product', line.product_id)
      const unit = isWeighed(product) ? KILOGRAM : product.unit
      const due = rounded(converted(units.times(line.quantity), line.unit, unit))
      const covered = Math.min(due, paid.get(product.id) ?? 0)
      paid.set(product.id, (paid.get(product.id) ?? 0) - covered)
      const quantity = rounded(due - covered)
      if (!quantity) continue
      const agreed = known.find((row) => row.product_id === product.id && row.unit_price)
      const credited = { quantity, quality: 'good', work_date, byproduct_of: report }
      book(ask, worker, { ...product, status: 'active' }, credited, agreed)
    }
  }
}

/**
 * Has the stock, and what these workers are credited with, follow the records of one report. A team made its goods once,
 * however many are paid for them. Without workers, the goods were only judged.
 */
export function storeMade(ask: Ask, { id, group_report_id }: Row<OutputRecord>, workers: Account[]) {
  const report = group_report_id ?? id
  const records = ownRows(ask, 'output', group_report_id ? { group_report_id } : { id })
  const goods = madeOnce(records).map(({ product_id, quantity, quality }) => {
    const product = ownProduct(ask, product_id)
    return { product, units: unitsMade(product, quantity), isGood: quality === 'good' }
  })
  moveMade(ask, goods, report, !workers.length)
  for (const worker of workers)
    creditByproducts(
      ask,
      worker,
      report,
      records.filter(({ user_id }) => user_id === worker.id),
    )
}

/** Whoever runs the factory sees what everybody made, a worker only his own. */
export const outputInSight = (ask: Ask) => inSight(ask, 'factory.reports.view')

/** A price is a wage: others see quantities only, unless they may read wages. */
export function outputView(ask: Ask) {
  const wages = wagesInSight(ask)
  return ({ unit_price, amount, ...record }: Row<OutputRecord>) =>
    wages.has(record.user_id) ? { ...record, unit_price, amount } : record
}

/** What a settled month was paid by must stay as it is. */
function needOpenMonth(ask: Ask, { user_id, salary_month }: OutputRecord) {
  if (isClosed(ask, user_id, salary_month)) refuse('该员工这个月的工资已批准、发放或封存，不能再改动产量')
}

/** A worker who has mistyped deletes the record, with a reason, and reports anew. */
function changeable(ask: Ask) {
  const record = own(ask, 'output', ask.id)
  if (!ask.may('member_mgmt')) refuse('已报的产量不能修改，请删除后重新报工', 403)
  checkSnapshot(outputView(ask)(record), ask.body.expected_snapshot)
  needOpenMonth(ask, record)
  return record
}

/** Whose record it is, also after he has left. */
const workerOf = (ask: Ask, { user_id }: OutputRecord) =>
  ask.db.get('account', user_id) ?? refuse('员工不存在', 404)

/** The price that a record was booked at; whoever was paid by time then has none, but his order may. */
function priceAgreed(ask: Ask, record: OutputRecord): AgreedPrice | undefined {
  if (record.unit_price) return record
  const [order] = ownRows(ask, 'dispatch_order', { id: Number(record.dispatch_order_id) || 0 })
  return order && priceOfOrder(ownProduct(ask, record.product_id), order)
}

function changeOutput(ask: Ask, record: Row<OutputRecord>, changes: Partial<OutputRecord>) {
  if (record.user_id !== ask.user.id) needTeamInCharge(ask, record.group_id)
  const next = { ...record, ...changes }
  needOpenMonth(ask, next)
  const agreed = next.product_id === record.product_id ? priceAgreed(ask, record) : undefined
  const changed = ask.db.change('output', record.id, {
    ...changes,
    ...payFor(ask, next, agreed),
  })
  noteWork(ask, record, next)
  // By-products came with the goods of another record.
  const isJudged = (['product_id', 'quantity', 'work_date'] as const).every(
    (field) => next[field] === record[field],
  )
  if (!record.byproduct_of) storeMade(ask, changed, isJudged ? [] : [workerOf(ask, record)])
  return outputView(ask)(changed)
}

/**
 * Works out anew what records pay, where other terms hold now or a price was missing. What a closed month has paid
 * stands; what it held without a price is paid with the next.
 */
export function reprice(ask: Ask, records: Row<OutputRecord>[]) {
  const termsOf = new Map(
    [...new Set(records.map(({ user_id }) => user_id))].map((id) => [
      id,
      memberTerms(ask, personOf(ask, id)),
    ]),
  )
  for (const record of records) {
    const { id, user_id, unit_price, amount, work_date } = record
    const isByTime = termsOf.get(user_id)!(work_date).salary_type !== 'piece'
    if (isByTime && !unit_price) continue
    const salary_month = payingMonth(ask, user_id, record.salary_month)
    if (salary_month !== record.salary_month && unit_price) continue
    const pay = payFor(ask, record, priceAgreed(ask, record))
    if (pay.amount === amount) continue
    ask.db.change('output', id, { ...pay, salary_month })
    noteWages(ask, user_id, salary_month)
  }
}

/** What was made before there was a price for it is paid by the first one, however long ago it was. */
export const payUnpriced = (ask: Ask, of: { product_id: number } | { user_id: number }) =>
  reprice(ask, ownRows(ask, 'output', { ...of, unit_price: 0 }))

/** A record that the asker may judge. */
function inspected(ask: Ask) {
  ask.demand('quality.result.submit', 'member_mgmt')
  const record = own(ask, 'output', ask.id)
  checkSnapshot(outputView(ask)(record), ask.body.expected_snapshot)
  return record
}

/** What workers choose from, each product at their own price. */
function myProducts(ask: Ask) {
  const price = pricesFor(ask, ask.user.id)
  const list = ownRows(ask, 'product', { status: 'active' })
    .filter(({ product_type }) => !['material', 'raw_material'].includes(product_type))
    .map((product) => ({
      ...pick(product, 'id', 'name', 'specification', 'unit', 'price_mode', 'wage_mode', 'category'),
      unit_price: price(product).unit_price,
    }))
  return { list, total: list.length }
}

/**
 * A team is credited person by person with goods that it made once. Whoever has most tells how much: the others may have
 * been there for a part of it only.
 */
export function madeOnce<T extends OutputRecord>(records: T[]) {
  const reportOf = ({ group_report_id, byproduct_of }: T) => group_report_id ?? byproduct_of
  const tellers = new Map(
    [...groupBy(records.filter(reportOf), reportOf)].map(([report, rows]) => {
      const shares = [...groupBy(rows, ({ user_id }) => user_id)].map(([user_id, own]) => ({
        user_id,
        made: tidy(sum(own, ({ quantity }) => quantity)),
      }))
      return [report, shares.sort((one, other) => other.made - one.made)[0]!.user_id]
    }),
  )
  return records.filter((record) => {
    const report = reportOf(record)
    return !report || tellers.get(report) === record.user_id
  })
}

/** What is counted in several units has no one figure, and no one line: the unit that most of it uses has. */
export function usualUnit(counted: { unit: string }[]): string | undefined {
  const [usual] = [...groupBy(counted, ({ unit }) => unit)].sort(([, a], [, b]) => b.length - a.length)
  return usual?.[0]
}

/** What was made, one figure a unit, and in all when there is but one. */
export function quantitiesOf(records: OutputRecord[]) {
  const units = [...groupBy(madeOnce(records), ({ unit }) => unit)].map(([unit, rows]) => ({
    unit,
    quantity: tidy(sum(rows, ({ quantity }) => quantity)),
  }))
  const [only = { unit: '件', quantity: 0 }, ...others] = units
  return { quantities: units, ...(others.length ? { unit: '多单位', quantity: null } : only) }
}

function myToday(ask: Ask) {
  const records = ownRows(ask, 'output', { user_id: ask.user.id, work_date: today() })
  const { quantity, unit, quantities } = quantitiesOf(records)
  return {
    total_quantity: quantity,
    unit,
    quantities,
    total_amount: yuanOf(dayWages(ask, today(), ask.user.id).get(ask.user.id) ?? 0),
    count: records.length,
  }
}

/** A month lists what its wages pay, so that its rows add up to the statement. */
function listRecords(ask: Ask) {
  const { user_id, product_id, group_id, work_date, year, month } = ask.query
  const asked = year && month ? `${year}-${month.padStart(2, '0')}` : month || year
  const where = {
    work_date: work_date?.slice(0, 10) || undefined,
    salary_month: asked ? within(asked) : undefined,
    product_id: Number(product_id) || undefined,
    group_id: Number(group_id) || undefined,
  }
  const { list, total } = ownPage(
    ask,
    'output',
    { ...given(where), ...outputInSight(ask).rows(Number(user_id) || undefined) },
    { newest: 'created_at', usual: 20, searched: ['product_name', 'user_name'] },
  )
  return { list: list.map(outputView(ask)), total }
}

const told = ({ user_name, work_date, product_name, quantity, unit }: OutputRecord) =>
  `${user_name} ${work_date} ${product_name} ${quantity}${unit}`

/** Work that arrives from somebody who has left since is paid like any other, and looked at by the boss. */
export function tellOfLeaver(ask: Ask, record: OutputRecord) {
  if (ask.db.get('account', ask.user.id)?.factory_id === ask.factoryId) return
  const content = `${ask.user.nickname}离职前在手机上报、刚刚上传：${told(record)}`
  tell(ask.db, bossesOf(ask), { type: 'record', title: '离职员工的报工已补到', content })
}

/** The product that was chosen, or the one whose name somebody has typed. */
function productTold(ask: Ask) {
  const { product_id, product_name } = ask.body
  const name = text(product_name)
  if (product_id || !name) return ownProduct(ask, product_id)
  const [product, other] = ownRows(ask, 'product', { name, status: 'active' })
  if (!product) return refuse(`没有找到产品「${name}」，请核对名称，或请老板先添加`)
  // A name tells neither two weights nor which of two prices is meant.
  if (other || isWeighed(product)) refuse(`「${name}」请在首页点「报 工」，选好产品再填写`)
  return product
}

function report(ask: Ask) {
  const { body, user } = ask
  const other = body.reported_for_user_id ?? body.user_id
  const isOther = Boolean(other) && Number(other) !== user.id
  if (isOther) ask.demand('factory.reports.view')
  const worker = isOther ? memberThen(ask, other) : user
  if (isOther) needTeamInCharge(ask, worker.group_id, 'factory.reports.view')
  const product = productTold(ask)
  const record = book(ask, worker, product, measured(product, body, body.quantity))
  storeMade(ask, record, [worker])
  tellOfLeaver(ask, record)
  if (isOther) audit(ask, '产量', `代填产量：${told(record)}`)
  else if (record.is_retroactive)
    tell(ask.db, bossesOf(ask), { type: 'record', title: '补记产量', content: `补记：${told(record)}` })
  return outputView(ask)(record)
}

/** How much of its order a record stands for, once it says another quantity. */
const shareOfOrder = ({ order_quantity, quantity }: OutputRecord, next: number) =>
  order_quantity ? tidy((order_quantity * next) / quantity) : undefined

/** So much more, or less, of an order is done; by its plan of today that ends it, or opens it again. */
export function countDone(ask: Ask, order: Row<Kinds['dispatch_order']>, more: number) {
  const completed_quantity = tidy(Math.max(0, order.completed_quantity + more))
  const missing = tidy(Math.max(0, order.target_quantity - completed_quantity))
  // Closed short, it stays closed, with more or less missing.
  const state = order.close_reason
    ? { shortfall_quantity: missing }
    : missing
      ? { status: 'in_progress', completed_at: null }
      : { status: 'completed', completed_at: order.completed_at ?? now() }
  return ask.db.change('dispatch_order', order.id, { completed_quantity, ...state })
}

/** The order that a record was done for follows what is corrected or taken back. */
function recountOrder(ask: Ask, { dispatch_order_id, order_quantity = 0 }: OutputRecord, next = 0) {
  const [order] = ownRows(ask, 'dispatch_order', { id: Number(dispatch_order_id) })
  if (order && next !== order_quantity) countDone(ask, order, next - order_quantity)
}

function correct(ask: Ask) {
  const record = changeable(ask)
  const { body } = ask
  const product = ownProduct(ask, body.product_id ?? record.product_id)
  const changes: Partial<OutputRecord> = {
    product_id: product.id,
    product_name: product.name,
    unit: isWeighed(product) ? '千克' : product.unit,
  }
  if (body.quantity !== undefined || body.gross_weight !== undefined)
    Object.assign(changes, measured(product, body, body.quantity))
  if (text(body.work_date || record.work_date) !== record.work_date) {
    changes.work_date = reportedDay(ask, body.work_date, 1)
    changes.salary_month = payingMonth(ask, record.user_id, changes.work_date.slice(0, 7))
  }
  if (body.quality !== undefined) changes.quality = qualityAsked(body.quality)
  if (record.dispatch_order_id) {
    const isSame = product.id === record.product_id
    changes.order_quantity = isSame ? shareOfOrder(record, changes.quantity ?? record.quantity) : 0
    recountOrder(ask, record, changes.order_quantity)
  }
  const changed = changeOutput(ask, record, changes)
  audit(ask, '产量', `修改报工记录：${told(record)} → ${told({ ...record, ...changes })}`)
  return changed
}

/** A deleted record is put away, so that it can be brought back; deleting it again changes nothing. */
function remove(ask: Ask) {
  const { db, factoryId, id, user } = ask
  const gone = db.first('deleted_output', { factory_id: factoryId, record_id: id })
  if (gone) return { id }
  const record = own(ask, 'output', id)
  if (record.user_id !== user.id && !isBoss(ask)) refuse('只能删除自己的记录', 403)
  checkSnapshot(outputView(ask)(record), ask.body.expected_snapshot)
  needOpenMonth(ask, record)
  const reason = text(ask.body.reason) || refuse('请填写删除原因')
  db.remove('output', id)
  noteWork(ask, record)
  db.insert('deleted_output', { ...record, id: undefined, record_id: id, reason })
  recountOrder(ask, record)
  if (!record.byproduct_of) storeMade(ask, record, [workerOf(ask, record)])
  audit(ask, '产量', `删除报工记录：${told(record)}（${reason}）`)
  const others = record.user_id === user.id ? bossesOf(ask) : [workerOf(ask, record)]
  const content = `${user.nickname}删除了：${told(record)}\n原因：${reason}`
  tell(db, others, { type: 'record', title: '产量记录已删除', content })
  return { id }
}

/** Takes the defective part out of a record, as a record of its own. */
function splitOffDefective(ask: Ask) {
  const record = inspected(ask)
  const defective = positive(ask.body.defective_qty, '请填写次品数量')
  if (defective >= record.quantity) refuse('次品数量必须小于记录数量')
  // By-products that a settled month has paid can't be shared out any more.
  for (const beside of ownRows(ask, 'output', { byproduct_of: record.id })) needOpenMonth(ask, beside)
  const order_quantity = shareOfOrder(record, defective)
  const good = changeOutput(ask, record, {
    quantity: tidy(record.quantity - defective),
    ...(order_quantity && { order_quantity: tidy(record.order_quantity! - order_quantity) }),
  })
  const { id: _, created_at: __, ...copy } = record
  const ownTicket = { ticket_no: undefined, ticket_status: undefined }
  const part = {
    ...copy,
    ...ownTicket,
    order_quantity,
    quantity: defective,
    quality: 'defective',
    split_from: record.id,
  }
  const bad = ask.db.insert('output', { ...part, ...payFor(ask, part, record) })
  if (!bad.byproduct_of) storeMade(ask, bad, [workerOf(ask, bad)])
  return { good, defective: outputView(ask)(bad) }
}

/** What workers make, day by day, and what it pays. */
export function answerOutput(api: Api) {
  api.get('/worker/products', myProducts)
  api.post('/factory/price-preview', (ask) =>
    pricesFor(ask, ask.user.id)(ownProduct(ask, ask.body.product_id)),
  )
  api.get('/factory/records/today', myToday)
  api.get('/factory/records/rework-pending', (ask) => {
    const whose = ask.may('quality.read') ? {} : outputInSight(ask).rows()
    const { list, total } = ownPage(ask, 'output', { status: 'rework', ...whose }, { newest: 'created_at' })
    return { list: list.map(outputView(ask)), total }
  })
  api.get('/factory/records/group/:id', (ask) => {
    const summary = own(ask, 'group_report', ask.id)
    const records = ownRows(ask, 'output', { group_report_id: summary.id, ...outputInSight(ask).rows() }).map(
      outputView(ask),
    )
    return { ...summary, records, list: records }
  })
  api.get('/factory/records', listRecords)
  api.post('/factory/records', (ask) => report(ask.inTime))
  api.put('/factory/records/:id', correct)
  api.delete('/factory/records/:id', remove)
  api.put('/factory/records/:id/quality', (ask) =>
    changeOutput(ask, inspected(ask), { quality: qualityAsked(ask.body.quality) }),
  )
  api.post('/factory/records/:id/rework', (ask) =>
    changeOutput(ask, inspected(ask), { quality: 'returned', status: 'rework' }),
  )
  api.post('/factory/records/:id/quality-split', splitOffDefective)

  api.get('/factory/backfill-switch', (ask) => ({ enabled: configOf(ask).values.backfill_enabled === '1' }))
  api.put('/factory/backfill-switch', (ask) => {
    needBoss(ask)
    const enabled = flag(ask.body.enabled)
    changeConfig(ask, { backfill_enabled: enabled ? '1' : '0' })
    return { enabled }
  })
}
