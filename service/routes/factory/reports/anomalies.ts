/*
 * Finds a month's anomalies in the factory's records anew for each request, and stores just how
 * far each one has been handled. The finders turn failed checks, low stock, open payrolls, overdue
 * debts and late orders into one shape; `anomaliesOf` joins them with the stored `anomaly` rows by
 * id and sorts them. Reading a source and handling an anomaly both search that same list, so
 * neither works once the data no longer shows the anomaly. Ids must stay the same from request to
 * request, since they alone link an anomaly to its stored status.
 */
import { yuanText } from '../../../../src/core/format/money'
import { formatQuantity } from '../../../../src/core/format/quantity'
import { monthText, shortDayText } from '../../../../src/core/format/dates'
import {
  type AnomalyPriority,
  type AnomalySourceType,
  type AnomalyStatus,
  type AnomalyStep,
  handlesAnomaly,
  type ProductionAnomaly,
} from '../../../../src/core/model/reports/anomalies'
import type { ApiRequest } from '../../../api'
import { addDays, monthAfter, monthOf, today } from '../../../clock'
import { below, oneOf, since } from '../../../conditions'
import type { Fields, StoredForm, AllFields } from '../../../database'
import { requestedMonth, plainText, text, without } from '../../../fields'
import { refuse } from '../../../refusal'
import { groupBy, ownRow, ownRows } from '../base/shared'
import { isSettled, UNSETTLED } from '../pay/payMonths'
import { membersOf } from '../base/members'
import { lowStock } from '../stock/inventory'
import { openDebts } from '../trade/debts'
import type { Side } from '../trade/sides'
import { checksOf } from './inspections'
import { monthSpan } from './reporting'

/**
 * Merges the `anomaly` rows into the database's kinds, so that the calls below that read, insert
 * and change them are typed.
 */
declare module '../../../database' {
  interface Kinds {
    anomaly: StoredForm<AnomalyStep, Handled>
  }
}
/** How far an anomaly has been handled. */
type Handled = {
  /**
   * The id of the found anomaly, such as `sales_receivable_overdue-7`, not the id of a database
   * row.
   */
  anomaly: string
  status: AnomalyStatus
  next_action: string
  handled_by: number
}

/** Fields that only some anomalies have. */
type OptionalField = 'owner_name' | 'due_at'
/**
 * An anomaly found in the factory's data. `fact` contains the fields of the record behind it, with readable
 * names.
 */
interface FoundAnomaly
  extends
    AllFields<ProductionAnomaly, 'owner' | 'status' | OptionalField>,
    Pick<ProductionAnomaly, OptionalField> {
  /**
   * A day or a timestamp. It must begin with the day as `YYYY-MM-DD`, because the month filter
   * cuts it to ten characters and the sort compares it as text.
   */
  occurred_at: string
  priority: AnomalyPriority
  /**
   * Left out of the list and returned by `anomalySource` alone.
   */
  fact: Fields
}
/**
 * Builds the id from type and record id, as in `salary_review-2027-02`. Changing this form would
 * cut existing anomalies off from their stored status.
 */
const createAnomaly = (
  type: AnomalySourceType,
  id: number | string,
  details: Omit<FoundAnomaly, 'id' | 'source'>,
): FoundAnomaly => ({
  id: `${type}-${id}`,
  source: { type, id },
  ...details,
})

const RESULT = { pass: '合格', fail: '不合格', pending: '待检' }

function failedChecks(request: ApiRequest, month: string) {
  const people = namesOf(request)
  return checksOf(request, month)
    .filter(({ result }) => result === 'fail')
    .map((check) =>
      createAnomaly('quality_check', check.id, {
        title: `${check.product_name} 质检不合格`,
        impact: { description: `抽检 ${check.total_qty}，不良 ${check.defect_qty}` },
        occurred_at: check.created_at,
        priority: 'high',
        owner_name: people.get(Number(check.user_id)),
        next_action: '安排返工或报废，再复检',
        fact: {
          批次号: check.batch_no,
          产品: check.product_name,
          检验数量: check.total_qty,
          合格数量: check.pass_qty,
          不良数量: check.defect_qty,
          结果: RESULT[check.result],
          检验时间: check.created_at,
        },
      }),
    )
}

/** The movement that took an item below its safety stock. Each such movement is a separate anomaly. */
function movementBelowSafetyStock(
  { db, factoryId: factory_id }: ApiRequest,
  row: ReturnType<typeof lowStock>[number],
) {
  // Looks for the latest movement that still left enough, then for the first one from there on
  // that left too little. With a threshold of 10 and quantities of 12, 8 and 5 after each
  // movement, that is the one that left 8. If 15 and 6 follow, it becomes the one that left 6.
  const { material_id, warehouse_id, threshold } = row
  const moves = { factory_id, material_id, warehouse_id }
  const enough = { ...moves, quantity_after: since(threshold) }
  const [last] = db.page('inventory_log', enough, { newest: 'created_at', size: 1 }).list
  return db.first('inventory_log', {
    ...moves,
    created_at: since(last?.created_at ?? ''),
    quantity_after: below(threshold),
  })
}

const shortItems = (request: ApiRequest) =>
  lowStock(request).map((row) => {
    const { material_name, warehouse_name, unit = '', quantity, threshold, shortage } = row
    // Without such a movement the anomaly is dated today, so it appears in the current month's
    // list but not in those of past months.
    const fall = movementBelowSafetyStock(request, row)
    // The `id` after the spread replaces the one from `createAnomaly` and adds the movement's id,
    // or 0 without a movement. Further withdrawals keep the id and its status, while a new fall
    // after restocking gets a new id and starts as open.
    return {
      ...createAnomaly('inventory_low_stock', row.id, {
        title: `${material_name} 低于安全库存`,
        impact: {
          description: `${warehouse_name ?? '仓库'}现存 ${formatQuantity(quantity)}${unit}，安全库存 ${formatQuantity(threshold)}${unit}`,
        },
        occurred_at: fall?.created_at ?? today(),
        priority: quantity ? 'high' : 'critical',
        next_action: `补货 ${formatQuantity(shortage)}${unit}`,
        fact: {
          物料: material_name,
          仓库: warehouse_name,
          现存: `${formatQuantity(quantity)}${unit}`,
          安全库存: `${formatQuantity(threshold)}${unit}`,
          缺口: `${formatQuantity(shortage)}${unit}`,
        },
      }),
      id: `inventory_low_stock-${row.id}-${fall?.id ?? 0}`,
    }
  })

/** Past months whose wages haven't been approved. */
function openPayrolls(request: ApiRequest) {
  // Months are compared as text in the form `YYYY-MM`. The current month is left out.
  const open = ownRows(request, 'salary', { status: oneOf(UNSETTLED) }).filter(
    (row) => !isSettled(row) && row.salary_month < monthOf(today()),
  )
  // One anomaly stands for the whole month, so its status survives while single payslips are
  // approved. It dates from the first day of the next month: wages for 2027-02 count from
  // 2027-03-01 and are not in February's list.
  return [...groupBy(open, ({ salary_month }) => salary_month)].map(([month, rows]) =>
    createAnomaly('salary_review', month, {
      title: `${monthText(month)}工资单待审核`,
      impact: { description: `还有 ${rows.length} 人的工资单没有审核` },
      occurred_at: `${monthAfter(month)}-01`,
      priority: 'normal',
      next_action: '核对并审核工资单',
      fact: { 工资月份: monthText(month), 待审核: `${rows.length} 份` },
    }),
  )
}

/**
 * `party` and `settled` also serve as field names in `fact`, so the two sides show different
 * labels for the same values.
 */
const DEBTS = {
  sale: {
    type: 'sales_receivable_overdue',
    name: '应收',
    party: '客户',
    settled: '已收',
    next: '联系客户催收，登记回款',
  },
  purchase: {
    type: 'purchase_payable_overdue',
    name: '应付',
    party: '供应商',
    settled: '已付',
    next: '核对账单，安排付款',
  },
} as const
const DAYS_MUCH_TOO_LATE = 30

function overdueDebts(request: ApiRequest, side: Side) {
  const { type, name, party, settled, next } = DEBTS[side]
  // On 31 March this is 1 March. A debt due on 1 March still has priority `high`, and one due on
  // 28 February is `critical`.
  const veryLate = addDays(today(), -DAYS_MUCH_TOO_LATE)
  return openDebts(request, side)
    .filter(({ status }) => status === 'overdue')
    .map((debt) => {
      const who = debt.party_name || '未记名'
      const unpaid = yuanText(debt.unpaid_amount)
      // A debt is late from the day after its due date, so one due on 31 March first belongs to
      // April's list.
      return createAnomaly(type, debt.id, {
        title: `${name}逾期：${who}`,
        impact: { description: `${unpaid}，${shortDayText(debt.due_date)}到期` },
        occurred_at: addDays(debt.due_date, 1),
        priority: debt.due_date < veryLate ? 'critical' : 'high',
        due_at: debt.due_date,
        next_action: next,
        fact: {
          [party]: who,
          货品: debt.product_name,
          金额: yuanText(debt.total_amount),
          [settled]: yuanText(debt.settled_amount),
          未结: unpaid,
          到期日: debt.due_date,
        },
      })
    })
}

const DAYS_WITHOUT_REPORTS = 3

/** Orders that are overdue, and accepted orders whose worker has reported nothing for days. */
function lateOrders(request: ApiRequest) {
  const people = namesOf(request)
  const quietSince = addDays(today(), -DAYS_WITHOUT_REPORTS)
  // Reports are gathered by worker and not by order. One report since `quietSince` keeps all of
  // that worker's orders from being listed as quiet.
  const reporting = new Set(
    ownRows(request, 'output', { work_date: since(quietSince) }).map(({ user_id }) => user_id),
  )
  return ownRows(request, 'dispatch_order', {
    status: oneOf(['pending', 'accepted', 'in_progress']),
  }).flatMap((order) => {
    const { id, product_name, unit, target_quantity, completed_quantity, assignee_id, created_at } = order
    const deadline = plainText(order.deadline)
    const progress = `计划 ${formatQuantity(target_quantity)}${unit}，完成 ${formatQuantity(completed_quantity)}${unit}`
    const common = {
      owner_name: people.get(assignee_id ?? 0),
      due_at: deadline || null,
      fact: {
        产品: product_name,
        计划数量: `${formatQuantity(target_quantity)}${unit}`,
        已完成: `${formatQuantity(completed_quantity)}${unit}`,
        负责人: people.get(assignee_id ?? 0),
        交期: deadline,
        下发时间: created_at,
      },
    }
    // Returning here keeps an overdue order from being listed a second time as unreported. Just
    // the day counts, so an order due today is not late until tomorrow.
    if (deadline && deadline.slice(0, 10) < today())
      return createAnomaly('production_delivery_overdue', id, {
        ...common,
        title: `${product_name} 交期已过`,
        impact: { description: progress },
        occurred_at: addDays(deadline.slice(0, 10), 1),
        priority: order.priority === 'urgent' ? 'critical' : 'high',
        next_action: '确认进度，重新约定交期',
      })
    // An order that is still pending or has no worker can't be quiet. `created_at` is compared
    // with a day as text, so an order created at any time on the day `quietSince` is not yet old
    // enough.
    const isQuiet =
      order.status !== 'pending' && created_at < quietSince && assignee_id && !reporting.has(assignee_id)
    if (!isQuiet) return []
    // The title names the limit of 3 days, not the real gap: after seven days without a report it
    // still says 3.
    return createAnomaly('unreported_work', id, {
      ...common,
      title: completed_quantity
        ? `${product_name} 已有 ${DAYS_WITHOUT_REPORTS} 天没有报工`
        : `${product_name} 接单后没有报工`,
      impact: { description: progress },
      occurred_at: created_at,
      priority: 'normal',
      next_action: '确认是否开工，补报产量',
    })
  })
}

const namesOf = (request: ApiRequest) => new Map(membersOf(request).map(({ id, nickname }) => [id, nickname]))

/** Anomalies that exist until they are fixed, whenever they began. */
const unfixedAnomalies = (request: ApiRequest) => [
  ...shortItems(request),
  ...openPayrolls(request),
  ...overdueDebts(request, 'purchase'),
  ...overdueDebts(request, 'sale'),
  ...lateOrders(request),
]

/**
 * The position in this list is the rank used for sorting, so the order matters.
 */
const PRIORITIES: AnomalyPriority[] = ['critical', 'high', 'normal', 'low']

/**
 * The anomalies of the month, and older ones that still exist, with their status: the most urgent first,
 * resolved ones last.
 */
function anomaliesOf(request: ApiRequest, month: string) {
  const { end } = monthSpan(month)
  // Failed checks come from the requested month itself. The others are worked out as of today and
  // kept if they began by the end of that month, so a past month shows what still exists now, not
  // what existed then. A future month gets none of them.
  const all = [
    ...failedChecks(request, month),
    ...(month <= monthOf(today()) ? unfixedAnomalies(request) : []).filter(
      ({ occurred_at }) => occurred_at.slice(0, 10) <= end,
    ),
  ]
  const handled = new Map(
    ownRows(request, 'anomaly', { anomaly: oneOf(all.map(({ id }) => id)) }).map((row) => [row.anomaly, row]),
  )
  // With four priorities, unresolved anomalies rank from 0 to 3 and resolved ones from 4 to 7, so
  // a resolved critical one comes after an open low one. Equal ranks are sorted newest first.
  const rank = ({ status, priority }: { status: AnomalyStatus; priority: AnomalyPriority }) =>
    Number(status === 'resolved') * PRIORITIES.length + PRIORITIES.indexOf(priority)
  return all
    .map((anomaly) => {
      // Without a stored row the anomaly is open and keeps the suggested next action. Otherwise
      // the text entered by the user replaces the suggestion.
      const { status = 'open' as const, next_action = anomaly.next_action } = handled.get(anomaly.id) ?? {}
      return { ...anomaly, status, next_action }
    })
    .sort((one, other) => rank(one) - rank(other) || other.occurred_at.localeCompare(one.occurred_at))
}

/** The requested month's anomalies, and older ones that still exist, even if marked as resolved. */
export const anomalies = (request: ApiRequest) => ({
  anomalies: anomaliesOf(request, requestedMonth(request.query)).map((anomaly) => without(anomaly, 'fact')),
})

/** The requested anomaly in its current state. */
function requestedAnomaly(request: ApiRequest) {
  const id = request.params.anomaly
  // A failed check appears in its own month alone, so that month must be found from the record
  // first. The other types are listed in the current month for as long as they exist.
  const [, check] = /^quality_check-(\d+)$/.exec(id ?? '') ?? []
  const month = monthOf(check ? ownRow(request, 'quality_check', check).created_at : today())
  return (
    anomaliesOf(request, month).find((anomaly) => anomaly.id === id) ??
    refuse('这条异常已经不存在，请刷新后重试', 404)
  )
}

/** Type and id of the record behind the requested anomaly, and its fields with readable names. */
export function anomalySource(request: ApiRequest) {
  const { source, fact } = requestedAnomaly(request)
  return { source, fact }
}

/**
 * `open` is missing here, so an anomaly that has been handled can't be set back to it.
 */
const STEPS = ['in_progress', 'resolved'] as const

/** Stores how the requested anomaly is being handled. */
export function handleAnomaly(request: ApiRequest) {
  // The anomaly is looked up before the role is checked, because the right to handle it depends on
  // its type. One that is gone gives 404 for everybody.
  const { id, source } = requestedAnomaly(request)
  if (!handlesAnomaly(request.user.factory_role, source?.type)) refuse('没有权限处理这条异常', 403)
  const status = STEPS.find((step) => step === request.body.status) ?? refuse('请选择处理状态')
  const step = { status, next_action: text(request.body.next_action, 'note'), handled_by: request.user.id }
  // Each anomaly has one stored row. A later step overwrites the earlier status, note and user, so
  // no history is kept.
  const [known] = ownRows(request, 'anomaly', { anomaly: id })
  if (known) request.db.change('anomaly', known.id, step)
  else request.db.insert('anomaly', { factory_id: request.factoryId, anomaly: id, ...step })
  return { id, ...step }
}

/** Names and units of the figures in production reports. */
export const productionMetrics = () => ({
  metrics: [
    { key: 'submission_count', label: '上报次数', unit: '次' },
    { key: 'net_weight', label: '总净重', unit: '千克' },
    { key: 'quantity_totals', label: '计件数量', unit: null },
    { key: 'total_amount', label: '应计金额', unit: '元' },
  ],
})
