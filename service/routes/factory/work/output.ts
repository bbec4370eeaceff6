import type { FactoryProduct } from '../../../../src/core/model/products/products'
import type {
  OutputToday,
  PricePreview,
  ProductionRecord,
  RecordDeletion,
} from '../../../../src/core/model/work/production'
import { ENTERS_FOR_OTHERS } from '../../../../src/core/model/work/shopFloor'
import { definedOnly, within } from '../../../conditions'
import type { Api, ApiRequest } from '../../../api'
import { now, today } from '../../../clock'
import type { StoredForm, Kinds, Row, AllFields } from '../../../database'
import { flag, text, roundQuantity, without } from '../../../fields'
import { checkSnapshot, refuse } from '../../../refusal'
import { sendMessage } from '../../messages'
import { bossesOf, memberAtEntry } from '../base/members'
import {
  visiblePeople,
  needSuperior,
  needManagedTeam,
  peopleWithVisibleWages,
  teamsWithin,
} from '../base/managedPeople'
import { dayWages } from '../pay/payLines'
import { isMonthClosed, payingMonth } from '../pay/payMonths'
import { payFor, pricesFor } from '../pay/prices'
import { isWeighed, ownProduct, type Product, outputUnit } from '../base/products'
import { changeConfig, configOf } from '../base/config'
import { audit, isBoss, needBoss, ownRow, ownPage, ownRows, positive, yuanOf } from '../base/shared'
import { type OutputRecord, quantitiesOf } from '../base/output'
import { priceAgreed } from '../pay/reprice'
import {
  bookOutput,
  requestedQuantity,
  updateWagesOfRecords,
  requestedQuality,
  reportedDay,
  notifyOfPastOutput,
} from './booking'
import { recordsOfSameReport, updateStockAndCredits } from './byproducts'

declare module '../../../database' {
  interface Kinds {
    deleted_output: OutputRecord & StoredForm<RecordDeletion> & { record_id: number }
  }
}

/**
 * A filter (`has`, `rows`) for the people whose output the user may see. Without the right to view factory
 * reports, these are the teams to which his right to production reports is limited, or else only himself.
 */
export function peopleWithVisibleOutput(request: ApiRequest) {
  const leadsTeam =
    !request.may('factory.reports.view') && teamsWithin(request, 'production.report.view') !== undefined
  return visiblePeople(request, leadsTeam ? 'production.report.view' : 'factory.reports.view')
}

/**
 * Returns a function that removes price and pay from a record unless the user may see the worker's wages.
 */
export function outputView(request: ApiRequest) {
  const wages = peopleWithVisibleWages(request)
  return (record: Row<OutputRecord>) => {
    const whole = record satisfies AllFields<
      ProductionRecord,
      'photo_url' | 'work_hours' | 'reported_by' | 'group_report_id'
    >
    const { unit_price, amount, ...others } = whole
    return wages.has(record.user_id) ? { ...others, unit_price, amount } : others
  }
}

/** Refuses changes to output that a closed month has paid. */
function needOpenMonth(request: ApiRequest, { user_id, salary_month }: OutputRecord) {
  if (isMonthClosed(request, user_id, salary_month))
    refuse('该员工这个月的工资已批准、发放或封存，不能再改动产量')
}

/**
 * Returns the requested record if the user may correct it. Workers can't; they delete it and report again.
 */
function correctableRecord(request: ApiRequest) {
  const record = ownRow(request, 'output', request.id)
  if (!request.may('member_mgmt')) refuse('已报的产量不能修改，请删除后重新报工', 403)
  checkSnapshot(outputView(request)(record), request.body.expected_snapshot)
  needOpenMonth(request, record)
  return record
}

/** The worker of a record, even if he has left the factory. */
const workerOf = (request: ApiRequest, { user_id }: OutputRecord) =>
  request.db.get('account', user_id) ?? refuse('员工不存在', 404)

function changeRecord(request: ApiRequest, record: Row<OutputRecord>, changes: Partial<OutputRecord>) {
  if (record.user_id !== request.user.id) needManagedTeam(request, record.group_id)
  const next = { ...record, ...changes }
  needOpenMonth(request, next)
  const agreed = next.product_id === record.product_id ? priceAgreed(request, record) : undefined
  const changed = request.db.change('output', record.id, { ...changes, ...payFor(request, next, agreed) })
  updateWagesOfRecords(request, record, next)
  return changed
}

function changeOutput(request: ApiRequest, record: Row<OutputRecord>, changes: Partial<OutputRecord>) {
  const before = recordsOfSameReport(request, record)
  const changed = changeRecord(request, record, changes)
  const isQualityOnly = (['product_id', 'quantity', 'work_date'] as const).every(
    (field) => changed[field] === record[field],
  )
  // By-products depend on another record, which the stock already follows.
  if (!record.byproduct_of)
    updateStockAndCredits(request, changed, isQualityOnly ? [] : [workerOf(request, record)], before)
  return outputView(request)(changed)
}

/** Returns the requested record if the user may judge its quality. */
function judgeableRecord(request: ApiRequest) {
  const record = ownRow(request, 'output', request.id)
  needSuperior(request, record.user_id, '产品质量')
  checkSnapshot(outputView(request)(record), request.body.expected_snapshot)
  return record
}

/**
 * Returns a function that formats a product for the user, with the price that he is paid; 0 if he is paid by
 * time.
 */
export function productAtWork(request: ApiRequest) {
  const price = pricesFor(request, request.user.id)
  return (product: Row<Product>): FactoryProduct => ({
    id: product.id,
    name: product.name,
    category: product.category,
    specification: product.specification,
    unit: product.unit,
    price_mode: product.price_mode,
    wage_mode: product.wage_mode,
    unit_price: price(product).unit_price,
  })
}

function myProducts(request: ApiRequest) {
  const list = ownRows(request, 'product', { status: 'active' })
    .filter(({ product_type }) => !['material', 'raw_material'].includes(product_type))
    .map(productAtWork(request))
  return { list, total: list.length }
}

function myToday(request: ApiRequest): OutputToday {
  const records = ownRows(request, 'output', { user_id: request.user.id, work_date: today() })
  const { quantity, unit, quantities } = quantitiesOf(records)
  return {
    total_quantity: quantity,
    unit,
    quantities,
    total_amount: yuanOf(dayWages(request, today(), request.user.id).get(request.user.id) ?? 0),
    count: records.length,
  }
}

/**
 * Lists output records. A month contains the records that its wages pay, so that they add up to the
 * statement.
 */
function listRecords(request: ApiRequest) {
  const { user_id, product_id, group_id, work_date, year, month } = request.query
  const period = year && month ? `${year}-${month.padStart(2, '0')}` : month || year
  const where = {
    work_date: work_date?.slice(0, 10) || undefined,
    salary_month: period ? within(period) : undefined,
    product_id: Number(product_id) || undefined,
    group_id: Number(group_id) || undefined,
  }
  const { list, total } = ownPage(
    request,
    'output',
    { ...definedOnly(where), ...peopleWithVisibleOutput(request).rows(Number(user_id) || undefined) },
    { newest: 'created_at', defaultSize: 20, searched: ['product_name', 'user_name'] },
  )
  return { list: list.map(outputView(request)), total }
}

const QUALITY_NAMES: Record<string, string> = { good: '好品', defective: '次品', returned: '退回品' }

const recordText = ({ user_name, work_date, product_name, quantity, unit }: OutputRecord) =>
  `${user_name} ${work_date} ${product_name} ${quantity}${unit}`

/**
 * Notifies the bosses if the user has left the factory since entering the record, which is paid all the same.
 */
export function notifyOfLeaverOutput(request: ApiRequest, record: OutputRecord) {
  if (request.db.get('account', request.user.id)?.factory_id === request.factoryId) return
  const content = `${request.user.nickname}离职前在手机上报、刚刚上传：${recordText(record)}`
  sendMessage(request.db, bossesOf(request), { type: 'record', title: '离职员工的报工已补到', content })
}

/** The selected product, or the one whose name was entered. */
function reportedProduct(request: ApiRequest) {
  const { product_id, product_name } = request.body
  const name = text(product_name)
  if (product_id || !name) return ownProduct(request, product_id)
  const [product, other] = ownRows(request, 'product', { name, status: 'active' })
  if (!product) return refuse(`没有找到产品「${name}」，请核对名称，或请老板先添加`)
  // A name isn't enough for weighed goods, or if two products have it.
  if (other || isWeighed(product)) refuse(`「${name}」请在首页点「报 工」，选好产品再填写`)
  return product
}

/**
 * Refuses individual reports of products that a line makes together, because team reports already pay for
 * them.
 */
function needIndividualProduct(request: ApiRequest, product: Row<Product>) {
  if (request.asEntered('product', product).wage_mode === 'pipeline')
    refuse(`「${product.name}」是流水线共享产量，请用「集体上报」，全组一起记`)
}

function report(request: ApiRequest) {
  const { body, user } = request
  const other = body.reported_for_user_id ?? body.user_id
  const isOther = Boolean(other) && Number(other) !== user.id
  if (isOther) request.demand(...ENTERS_FOR_OTHERS)
  const worker = isOther ? memberAtEntry(request, other) : user
  const product = reportedProduct(request)
  needIndividualProduct(request, product)
  const record = bookOutput(request, worker, product, requestedQuantity(product, body, body.quantity))
  updateStockAndCredits(request, record, [worker])
  notifyOfLeaverOutput(request, record)
  if (isOther) audit(request, '产量', `代填产量：${recordText(record)}`)
  else notifyOfPastOutput(request, recordText(record), [record])
  return outputView(request)(record)
}

/** The quantity of the work order that a record covers after its own quantity has changed. */
const shareOfOrder = ({ order_quantity, quantity }: OutputRecord, next: number) =>
  order_quantity ? roundQuantity((order_quantity * next) / quantity) : undefined

/** Changes the completed quantity of an order by `more`, which may complete or reopen it. */
export function updateCompletedQuantity(
  request: ApiRequest,
  order: Row<Kinds['dispatch_order']>,
  more: number,
) {
  const completed_quantity = roundQuantity(Math.max(0, order.completed_quantity + more))
  const missing = roundQuantity(Math.max(0, order.target_quantity - completed_quantity))
  // An order that was closed early stays closed; only its missing quantity changes.
  const state: Partial<Kinds['dispatch_order']> = order.close_reason
    ? { shortfall_quantity: missing }
    : missing
      ? { status: 'in_progress', completed_at: null }
      : { status: 'completed', completed_at: order.completed_at ?? now() }
  return request.db.change('dispatch_order', order.id, { completed_quantity, ...state })
}

/** Updates the work order of a record that was corrected or deleted. */
function recountOrder(
  request: ApiRequest,
  { dispatch_order_id, order_quantity = 0 }: OutputRecord,
  next = 0,
) {
  const [order] = ownRows(request, 'dispatch_order', { id: Number(dispatch_order_id) })
  if (order && next !== order_quantity) updateCompletedQuantity(request, order, next - order_quantity)
}

/** Sets the quality of a record, on which its pay depends. */
function judge(request: ApiRequest, changes: { quality: string; status?: string }) {
  const record = judgeableRecord(request)
  audit(request, '品质', `${recordText(record)} 判为${QUALITY_NAMES[changes.quality]}`)
  return changeOutput(request, record, { ...changes, judged_by: request.user.id })
}

function correct(request: ApiRequest) {
  const record = correctableRecord(request)
  const { body } = request
  const product = ownProduct(request, body.product_id ?? record.product_id)
  if (product.id !== record.product_id && !record.group_report_id) needIndividualProduct(request, product)
  const changes: Partial<OutputRecord> = {
    product_id: product.id,
    product_name: product.name,
    unit: outputUnit(product),
  }
  if (product.id !== record.product_id) changes.defective_settle_pct = undefined
  if (body.quantity !== undefined || body.gross_weight !== undefined)
    Object.assign(changes, requestedQuantity(product, body, body.quantity))
  if (text(body.work_date || record.work_date) !== record.work_date) {
    changes.work_date = reportedDay(request, body.work_date)
    changes.salary_month = payingMonth(request, record.user_id, changes.work_date.slice(0, 7))
  }
  if (body.quality !== undefined) changes.quality = requestedQuality(body.quality)
  if ((changes.quality ?? record.quality) !== record.quality) {
    needSuperior(request, record.user_id, '产品质量')
    changes.judged_by = request.user.id
  }
  if (record.dispatch_order_id) {
    const isSame = product.id === record.product_id
    changes.order_quantity = isSame ? shareOfOrder(record, changes.quantity ?? record.quantity) : 0
    recountOrder(request, record, changes.order_quantity)
  }
  const changed = changeOutput(request, record, changes)
  audit(request, '产量', `修改报工记录：${recordText(record)} → ${recordText({ ...record, ...changes })}`)
  return changed
}

/** Deletes a record, but keeps a copy. Deleting it again changes nothing. */
function remove(request: ApiRequest) {
  const { db, factoryId, id, user } = request
  const deletedCopy = db.first('deleted_output', { factory_id: factoryId, record_id: id })
  if (deletedCopy) return { id }
  const record = ownRow(request, 'output', id)
  if (record.user_id !== user.id && !isBoss(request)) refuse('只能删除自己的记录', 403)
  // If the worker reported it again, all of it would count as good.
  if (record.judged_by && !isBoss(request)) refuse('质检已判定的产量不能自己删除，请联系老板', 403)
  request.needUnchangedForDeletion(record, outputView(request)(record))
  needOpenMonth(request, record)
  const reason = text(request.body.reason) || refuse('请填写删除原因')
  const before = recordsOfSameReport(request, record)
  db.remove('output', id)
  updateWagesOfRecords(request, record)
  db.insert('deleted_output', { ...without(record, 'id'), record_id: id, reason })
  recountOrder(request, record)
  if (!record.byproduct_of) updateStockAndCredits(request, record, [workerOf(request, record)], before)
  audit(request, '产量', `删除报工记录：${recordText(record)}（${reason}）`)
  const others = record.user_id === user.id ? bossesOf(request) : [workerOf(request, record)]
  const content = `${user.nickname}删除了：${recordText(record)}\n原因：${reason}`
  sendMessage(db, others, { type: 'record', title: '产量记录已删除', content })
  return { id }
}

/** Splits a record into a good and a defective one. */
function splitOffDefective(request: ApiRequest) {
  const record = judgeableRecord(request)
  const defective = positive(request.body.defective_qty, '请填写次品数量')
  if (defective >= record.quantity) refuse('次品数量必须小于记录数量')
  const before = recordsOfSameReport(request, record)
  const order_quantity = shareOfOrder(record, defective)
  const good = changeRecord(request, record, {
    quantity: roundQuantity(record.quantity - defective),
    judged_by: request.user.id,
    ...(order_quantity && { order_quantity: roundQuantity(record.order_quantity! - order_quantity) }),
  })
  const { id: _, created_at: __, ...copy } = record
  const ownTicket = { ticket_no: undefined, ticket_status: undefined }
  const part = {
    ...copy,
    ...ownTicket,
    order_quantity,
    quantity: defective,
    quality: 'defective',
    judged_by: request.user.id,
    split_from: record.split_from ?? record.id,
  }
  const bad = request.db.insert('output', { ...part, ...payFor(request, part, record) })
  audit(request, '品质', `${recordText(record)} 其中 ${defective}${record.unit}判为次品`)
  if (!record.byproduct_of) updateStockAndCredits(request, good, [workerOf(request, record)], before)
  return { good: outputView(request)(good), defective: outputView(request)(bad) }
}

/**
 * Endpoints for output records, for the products and prices that workers see, and for the switch that lets
 * all workers report past days. Team reports are created in `teamWork.ts`.
 */
export function addOutputRoutes(api: Api) {
  api.get('/worker/products', myProducts)
  api.post('/factory/price-preview', (request): PricePreview =>
    pricesFor(request, request.user.id)(ownProduct(request, request.body.product_id)),
  )
  api.get('/factory/records/today', myToday)
  api.get('/factory/records/rework-pending', (request) => {
    const visibleRows = request.may('quality.read') ? {} : peopleWithVisibleOutput(request).rows()
    const { list, total } = ownPage(
      request,
      'output',
      { status: 'rework', ...visibleRows },
      { newest: 'created_at' },
    )
    return { list: list.map(outputView(request)), total }
  })
  api.get('/factory/records/group/:id', (request) => {
    const summary = ownRow(request, 'group_report', request.id)
    const records = ownRows(request, 'output', {
      group_report_id: summary.id,
      ...peopleWithVisibleOutput(request).rows(),
    }).map(outputView(request))
    return { ...summary, records, list: records }
  })
  api.get('/factory/records', listRecords)
  api.post('/factory/records', (request) => report(request.asOfEntry))
  api.put('/factory/records/:id', correct)
  api.delete('/factory/records/:id', remove)
  api.put('/factory/records/:id/quality', (request) =>
    judge(request, { quality: requestedQuality(request.body.quality) }),
  )
  api.post('/factory/records/:id/rework', (request) =>
    judge(request, { quality: 'returned', status: 'rework' }),
  )
  api.post('/factory/records/:id/quality-split', splitOffDefective)

  api.get('/factory/backfill-switch', (request) => ({
    enabled: configOf(request).values.backfill_enabled === '1',
  }))
  api.put('/factory/backfill-switch', (request) => {
    needBoss(request)
    const enabled = flag(request.body.enabled)
    changeConfig(request, { backfill_enabled: enabled ? '1' : '0' })
    audit(request, '权限', enabled ? '允许全员补记产量' : '不再允许全员补记产量')
    return { enabled }
  })
}
