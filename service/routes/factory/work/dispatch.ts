import type { DispatchOrder, NewDispatchOrder, OrderChange } from '../../../../src/core/model/work/dispatch'
import type { ScanResolution } from '../../../../src/core/model/work/production'
import { formatPrice } from '../../../../src/core/format/money'
import { oneOf, since } from '../../../conditions'
import Decimal from 'decimal.js'
import type { Api, ApiRequest } from '../../../api'
import { now } from '../../../clock'
import type { Fields, StoredForm, Row, AllFields } from '../../../database'
import { text, roundQuantity, allowedWord, without } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { rounded } from '../base/measures'
import { sendMessage } from '../../messages'
import { peopleWithVisibleWages } from '../base/managedPeople'
import { bossesOf, memberOf, membersOf } from '../base/members'
import { updateCompletedQuantity, productAtWork, notifyOfLeaverOutput } from './output'
import { updateStockAndCredits } from './byproducts'
import { bookOutput } from './booking'
import { isMonthClosed } from '../pay/payMonths'
import { payFor, priceOfOrder } from '../pay/prices'
import { updateWages } from '../pay/statements'
import { isWeighed, ownProduct, unitsPerKilogram } from '../base/products'
import { steps } from '../base/steps'
import { audit, byId, needBoss, notNegative, ownRow, ownPage, ownRows, positive } from '../base/shared'
import { notAvailable } from '../../notAvailable'

declare module '../../../database' {
  interface Kinds {
    dispatch_order: StoredForm<NewDispatchOrder, Order>
  }
}

type Order = {
  product_id: number
  product_name: string
  unit: string
  target_quantity: number
  completed_quantity: number
  /** The missing quantity when the order was closed early. */
  shortfall_quantity: number
  unit_price: number
  assignee_id: number | null
  status: DispatchOrder['status']
  /** People who declined an order that is open to everyone. */
  declined_by?: number[]
  /** If this order replaces one that a colleague had taken meanwhile: the id of that order. */
  taken_with?: number
  /** Set if the order was closed before it was completed. */
  close_reason: string | null
  completed_at: string | null
  deadline: string | null
  priority: DispatchOrder['priority']
  issuer_name: string | null
  remark: string | null
  idempotency_key: string
  factory_id?: number
}
/** States in which a worker has accepted the order. */
const ACCEPTED_STATES = ['accepted', 'in_progress']
const OPEN_STATES = ['pending', ...ACCEPTED_STATES]

/** Parses the body of each kind of change. */
const parseChange: { [Change in keyof OrderChange]: (body: Fields) => AllFields<OrderChange[Change]> } = {
  done: ({ quantity }) => ({ quantity: positive(quantity, '请填写完成数量') }),
  plan: ({ target_quantity, reason }) => ({
    target_quantity: positive(target_quantity, '请填写计划数量'),
    reason: text(reason) || refuse('请填写调整原因'),
  }),
  price: ({ unit_price }) => ({ unit_price: notNegative(unit_price, '请填写有效单价') }),
  end: ({ reason }) => ({ reason: text(reason) || refuse('请填写平账原因') }),
}

const requestedStates = ({ query: { status } }: ApiRequest) =>
  status && status !== 'all' ? { status: oneOf(status.split(',')) } : {}

function withAssigneeNames(request: ApiRequest, { list, total }: { list: Row<Order>[]; total: number }) {
  const people = byId(membersOf(request))
  const named = (order: Row<Order>): AllFields<DispatchOrder> => ({
    ...order,
    assignee_name: people.get(order.assignee_id ?? 0)?.nickname ?? null,
  })
  return { list: list.map(named), total }
}

/** The user's orders, and pending ones that are open to everyone. */
function ownOrders(request: ApiRequest) {
  const ofMine = ownRows(request, 'dispatch_order', {
    assignee_id: request.user.id,
    ...requestedStates(request),
  })
  const forAnybody = ownRows(request, 'dispatch_order', {
    assignee_id: null,
    ...requestedStates(request),
  }).filter(({ status, declined_by }) => status === 'pending' && !declined_by?.includes(request.user.id))
  const newest = [...ofMine, ...forAnybody].sort((one, other) => other.id - one.id)
  return withAssigneeNames(request, paged(newest, request.query, 20))
}

function createOrder(request: ApiRequest) {
  needBoss(request)
  const { body } = request
  const product = ownRow(request, 'product', body.product_id, '请选择产品')
  audit(request, '派工', `下发工单：${product.name}`)
  return request.db.insert('dispatch_order', {
    factory_id: request.factoryId,
    product_id: product.id,
    product_name: product.name,
    unit: product.unit,
    target_quantity: positive(body.target_quantity, '请填写计划数量'),
    completed_quantity: 0,
    shortfall_quantity: 0,
    unit_price: notNegative(body.unit_price, '请填写有效单价'),
    deadline: text(body.deadline) || null,
    priority: allowedWord(body.priority, 'normal', 'urgent'),
    assignee_id: body.assignee_id ? memberOf(request, body.assignee_id).id : null,
    issuer_name: request.user.nickname,
    remark: text(body.remark) || null,
    status: 'pending',
    close_reason: null,
    completed_at: null,
    idempotency_key: request.writeKey,
  })
}

const requestedOrder = (request: ApiRequest) => ownRow(request, 'dispatch_order', request.id, '工单不存在')

/** Returns the order if the user may work on it and it is in one of these states. */
function needOwnOrder(request: ApiRequest, order: Row<Order>, ...states: string[]) {
  if (order.assignee_id && order.assignee_id !== request.user.id) refuse('工单已由其他人接单', 403)
  return states.includes(order.status) ? order : refuse('工单状态已变化，请刷新后重试')
}

const changeOrder = (request: ApiRequest, id: number, fields: Partial<Order>) =>
  request.db.change('dispatch_order', id, fields)

/** The user's replacement for an order that was no longer available. */
const replacementOrderOf = (request: ApiRequest, { id }: Row<Order>) =>
  ownRows(request, 'dispatch_order', { assignee_id: request.user.id, taken_with: id })[0]

/**
 * Creates a replacement for an order that the user accepted offline, but that a colleague has taken or the
 * boss has closed meanwhile. The user may have worked on it for hours. The bosses are notified, and decide
 * about the surplus.
 */
function createReplacementOrder(request: ApiRequest, order: Row<Order>, orderAtEntry: Row<Order>) {
  const existing = replacementOrderOf(request, order)
  if (existing) return existing
  const { product_id, product_name, unit, target_quantity, unit_price } = orderAtEntry
  const { deadline, priority, issuer_name, remark } = orderAtEntry
  const other = order.assignee_id !== request.user.id && request.db.get('account', Number(order.assignee_id))
  const meanwhile = other ? `${other.nickname}也接了` : '这张工单后来结束了'
  const content = `${request.user.nickname}没有网络时接了「${product_name}」${target_quantity}${unit}的工单，${meanwhile}。已给${request.user.nickname}另开一张，做了的照常报工；多出来的请在派工工单里改计划或平账。`
  sendMessage(request.db, bossesOf(request), { type: 'system', title: '离线接的工单已另开一张', content })
  return request.db.insert('dispatch_order', {
    product_id,
    product_name,
    unit,
    target_quantity,
    unit_price,
    deadline,
    priority,
    issuer_name,
    remark,
    factory_id: request.factoryId,
    completed_quantity: 0,
    shortfall_quantity: 0,
    assignee_id: request.user.id,
    status: 'accepted',
    close_reason: null,
    completed_at: null,
    taken_with: order.id,
    idempotency_key: '',
  })
}

function accept(request: ApiRequest) {
  const currentOrder = requestedOrder(request)
  const orderAtEntry = request.asEntered('dispatch_order', currentOrder)
  const isFor = ({ assignee_id }: Row<Order>) => !assignee_id || assignee_id === request.user.id
  const isUnavailable = !isFor(currentOrder) || currentOrder.status === 'completed'
  if (isUnavailable && orderAtEntry.status === 'pending' && isFor(orderAtEntry))
    return createReplacementOrder(request, currentOrder, orderAtEntry)
  const order = needOwnOrder(request, currentOrder, ...OPEN_STATES)
  if (order.status !== 'pending') return order
  return changeOrder(request, order.id, { status: 'accepted', assignee_id: request.user.id })
}

function reject(request: ApiRequest) {
  const order = needOwnOrder(request, requestedOrder(request), 'pending', 'rejected')
  if (order.assignee_id) return changeOrder(request, order.id, { status: 'rejected' })
  // The order stays open for the others.
  const declined_by = [...new Set([...(order.declined_by ?? []), request.user.id])]
  return changeOrder(request, order.id, { declined_by })
}

function complete(request: ApiRequest) {
  const requested = requestedOrder(request)
  const currentOrder = replacementOrderOf(request, requested) ?? requested
  const orderAtEntry = request.asEntered('dispatch_order', currentOrder)
  // If the worker accepted the order offline, its state at that time counts.
  const order = needOwnOrder(
    request,
    ACCEPTED_STATES.includes(orderAtEntry.status) ? orderAtEntry : currentOrder,
    ...ACCEPTED_STATES,
  )
  const { quantity } = parseChange.done(request.body)
  const rest = roundQuantity(order.target_quantity - order.completed_quantity)
  if (quantity > rest) refuse(`完成数量超过未完成的 ${rest}${order.unit}`)
  // Work on an order is paid even if its product has been deactivated.
  const product = { ...ownProduct(request, order.product_id), status: 'active' }
  const agreed = priceOfOrder(product, order)
  const made = isWeighed(product)
    ? rounded(new Decimal(quantity).div(unitsPerKilogram(product) ?? 1), 2)
    : quantity
  const record = bookOutput(
    request,
    request.user,
    product,
    { quantity: made, dispatch_order_id: order.id, order_quantity: quantity },
    agreed,
  )
  updateStockAndCredits(request, record, [request.user])
  notifyOfLeaverOutput(request, record)
  return updateCompletedQuantity(request, currentOrder, quantity)
}

/** Fields of an order that is closed early: the missing quantity and the reason. */
const closingFields = (order: Row<Order>, request: ApiRequest) => ({
  close_reason: parseChange.end(request.body).reason,
  completed_at: now(),
  shortfall_quantity: Math.max(0, roundQuantity(order.target_quantity - order.completed_quantity)),
})

function changePlan(request: ApiRequest) {
  needBoss(request)
  const order = requestedOrder(request)
  if (!OPEN_STATES.includes(order.status)) refuse('工单已结束')
  const { target_quantity, reason } = parseChange.plan(request.body)
  if (target_quantity < order.completed_quantity) refuse('计划数量不能少于已完成数量')
  audit(
    request,
    '派工',
    `工单 ${order.id} 计划由 ${order.target_quantity} 改为 ${target_quantity}：${reason}`,
  )
  const planned = changeOrder(request, order.id, { target_quantity })
  // If the new target is already reached, the order is completed.
  return planned.completed_quantity ? updateCompletedQuantity(request, planned, 0) : planned
}

/** Changes the price of an order. It also applies to earlier output of the order, except in closed months. */
function changePrice(request: ApiRequest) {
  needBoss(request)
  const before = requestedOrder(request)
  const { unit_price } = parseChange.price(request.body)
  if (unit_price === before.unit_price) return before
  const order = changeOrder(request, before.id, { unit_price })
  request.db.forgetFormer('dispatch_order', order.id, 'unit_price', 0)
  const agreed = priceOfOrder(ownProduct(request, order.product_id), order)
  const done = ownRows(request, 'output', {
    product_id: order.product_id,
    work_date: since(order.created_at.slice(0, 10)),
  }).filter((record) => record.dispatch_order_id === order.id)
  for (const record of done.filter(
    ({ user_id, salary_month }) => !isMonthClosed(request, user_id, salary_month),
  )) {
    request.db.change('output', record.id, payFor(request, record, agreed))
    updateWages(request, record.user_id, record.salary_month)
  }
  audit(
    request,
    '派工',
    `工单 ${order.id} 工价由 ${formatPrice(before.unit_price)}元 改为 ${formatPrice(unit_price)}元`,
  )
  return order
}

function closeAll(request: ApiRequest) {
  needBoss(request)
  const open = ownRows(request, 'dispatch_order', { status: oneOf(OPEN_STATES) })
  for (const order of open)
    changeOrder(request, order.id, { ...closingFields(order, request), status: 'completed' })
  if (open.length) audit(request, '派工', `月结平账 ${open.length} 张工单：${text(request.body.reason)}`)
  return { message: `已结清 ${open.length} 张工单`, count: open.length }
}

/** Resolves the scanned label of a product or a work order. */
function readCode(request: ApiRequest): ScanResolution {
  const [, kind, id] =
    /^TLX:([WP]):(\d+)$/.exec(text(request.body.code)) ?? refuse('无法识别这个码，请核对后重试')
  if (kind === 'P') {
    const product = ownProduct(request, id)
    if (product.status !== 'active') refuse(`产品「${product.name}」已停用`)
    return { code_type: 'product', product: productAtWork(request)(product), hint: `产品：${product.name}` }
  }
  const order = ownRow(request, 'dispatch_order', id, '工单不存在')
  // Only the worker of an order sees its price, not everyone who scans the label.
  return {
    code_type: 'dispatch_order',
    order: { id: order.id, status: order.status },
    hint: `工单：${order.product_name}`,
  }
}

/** Endpoints for work orders, and one that reads the scanned label of a product or an order. */
export function addDispatchRoutes(api: Api) {
  const path = '/factory/dispatch-orders'
  api.get(`${path}/my`, ownOrders)
  api.get(`${path}/gantt`, notAvailable('排产图'))
  api.get(path, (request) => {
    const orders = ownPage(request, 'dispatch_order', requestedStates(request), {
      newest: 'created_at',
      defaultSize: 20,
    })
    const { list, total } = withAssigneeNames(request, orders)
    // Price and completed quantity add up to the worker's wage.
    const wages = peopleWithVisibleWages(request)
    const show = (order: DispatchOrder) =>
      wages.has(order.assignee_id ?? 0) ? order : without(order, 'unit_price')
    return { list: list.map(show), total }
  })
  api.post(path, createOrder)
  api.post(`${path}/:id/accept`, accept)
  api.post(`${path}/:id/reject`, reject)
  api.post(`${path}/:id/complete`, (request) => complete(request.asOfEntry))
  api.put(`${path}/:id/plan`, changePlan)
  api.put(`${path}/:id/price`, changePrice)
  steps(api, path, 'dispatch_order', {
    'short-close': {
      from: ACCEPTED_STATES,
      to: 'completed',
      take(order, request) {
        const closed = closingFields(order, request)
        audit(request, '派工', `工单 ${order.id} 平账：${closed.close_reason}`)
        return closed
      },
    },
  })
  api.post(`${path}/settle`, closeAll)
  api.post('/factory/scan-code/resolve', readCode)
}
