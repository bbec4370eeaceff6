import { reactive } from 'vue'
import { anomalyApi } from '@/core/api/factory/reports'
import { formatDateTimeShort } from '@/core/format/dates'
import { errorText } from '@/core/http/errors'
import {
  type AnomalyPriority,
  type AnomalySourceType,
  type AnomalyStatus,
  handlesAnomaly,
  type ProductionAnomaly,
} from '@/core/model/reports/anomalies'
import { timeKey } from '@/platform/device/keys'
import { ask } from '@/ui/forms/ask'
import { toast } from '@/ui/overlays/toast'
import { type ReportApi, requireReportResponse, unwrapReportData } from './useReportApi'

const STATUS_LABELS: Record<AnomalyStatus, string> = {
  open: '待处理',
  in_progress: '处理中',
  resolved: '已解决',
  ignored: '已忽略',
}
const PRIORITY_LABELS: Record<AnomalyPriority, string> = {
  critical: '紧急',
  high: '高',
  normal: '普通',
  low: '低',
}

const page = (path: string, query: (id: string) => Record<string, string>) => ({ path, query })
const dispatch = page('/factory/dispatch', (dispatchId) => ({ dispatchId }))
/** Page of the record that caused an anomaly. */
const ANOMALY_SOURCE_ROUTES: Partial<Record<AnomalySourceType, ReturnType<typeof page>>> = {
  quality_check: page('/factory/quality', (checkId) => ({ checkId })),
  inventory_low_stock: page('/factory/inventory', (inventoryId) => ({ inventoryId })),
  salary_review: page('/factory/salary-center', (sourceId) => ({ tab: 'report', sourceId })),
  purchase_payable_overdue: page('/factory/purchases', (payableId) => ({ payableId })),
  sales_receivable_overdue: page('/factory/sales', (receivableId) => ({ receivableId })),
  production_delivery_overdue: dispatch,
  unreported_work: dispatch,
}

const labelIn = (labels: Record<string, string>, key: string | undefined, none: string) =>
  (key && (Object.hasOwn(labels, key) ? labels[key] : key)) || none
/** Label of a status. An unknown code stays as it is; a missing one is "未知状态". */
export const anomalyStatusLabel = (status?: string) => labelIn(STATUS_LABELS, status, '未知状态')
/** Label of a priority. An unknown code stays as it is; a missing one is "未设置". */
export const anomalyPriorityLabel = (priority?: string) => labelIn(PRIORITY_LABELS, priority, '未设置')

/** Deadline without seconds; "未设置" if there is none. */
export const formatAnomalyDueAt = (moment?: string | null) => formatDateTimeShort(moment) || '未设置'
/** Time without seconds; "时间未记录" if there is none. */
export const anomalyTime = (moment?: string | null) => formatDateTimeShort(moment) || '时间未记录'

/** Name of the person in charge; "未指派" if there is none. */
export function anomalyOwner({ owner_name, owner }: ProductionAnomaly): string {
  return owner_name || (typeof owner === 'string' ? owner : owner?.name) || '未指派'
}

/** Link to the record that caused an anomaly, or null if it has no page. */
export function resolveAnomalySourceTarget({ source }: ProductionAnomaly) {
  const { type = '', id } = source ?? {}
  const route = Object.hasOwn(ANOMALY_SOURCE_ROUTES, type)
    ? ANOMALY_SOURCE_ROUTES[type as AnomalySourceType]
    : undefined
  return route && id ? { path: route.path, query: route.query(String(id)) } : null
}

/** The source record as text, with a line for each field that isn't empty; a message if all are empty. */
export function factText(fact: Record<string, unknown> = {}): string {
  const known = Object.entries(fact).filter(([, value]) => value != null && value !== '')
  return known.map(([name, value]) => `${name}: ${String(value)}`).join('\n') || '原始记录暂无可显示字段'
}

/**
 * Loads the month's anomalies, and the names of the metrics, which may be missing. Throws if the anomalies
 * can't be loaded.
 */
export async function fetchProductionB4Context(api: ReportApi, month: string) {
  const [metrics, list] = await Promise.all([
    api.fetchProductionMetrics(),
    api.fetchProductionAnomalies({ month }),
  ])
  const { anomalies } = requireReportResponse(list, '生产异常加载失败')
  return { dictionary: metrics ? unwrapReportData(metrics) : null, anomalies: anomalies ?? [] }
}

const STEPS = {
  in_progress: { next: '继续核对原始质检记录', done: '异常已进入处理中', other: 'resolved' },
  resolved: { next: '已完成处理并复核结果', done: '异常已标记为已解决', other: 'in_progress' },
} as const

/** Shows the source record of an anomaly in a dialog, and changes the anomaly's status. */
export function useProductionAnomalies({
  factoryRole,
  refreshProductionContext,
}: {
  factoryRole: () => string | null | undefined
  refreshProductionContext: () => Promise<unknown>
}) {
  const anomalyActionLoading = reactive(new Set<string>())
  const anomalyActionErrorById = reactive<Record<string, string>>({})
  /**
   * Idempotency keys by anomaly and new status. A retry reuses the key until the opposite change has
   * succeeded.
   */
  const keys = new Map<string, string>()

  const isAnomalyActionLoading = (id: string) => anomalyActionLoading.has(id)
  const canHandleAnomaly = ({ source }: ProductionAnomaly) => handlesAnomaly(factoryRole(), source?.type)

  function fail(id: string, failure: unknown, otherwise: string) {
    anomalyActionErrorById[id] = errorText(failure, otherwise)
    toast.fail(anomalyActionErrorById[id])
  }

  async function openAnomalySource(anomaly: ProductionAnomaly) {
    const { id } = anomaly
    if (!resolveAnomalySourceTarget(anomaly)) {
      anomalyActionErrorById[id] = '来源待定位，暂不能跳转到未确认的详情路由'
      return
    }
    try {
      const response = await anomalyApi.getSource(id)
      const { fact } = response.data ?? response
      await ask({ title: '异常原始记录', message: factText(fact), confirm: '知道了', cancel: '' })
    } catch (failure) {
      fail(id, failure, '原始异常记录加载失败')
    }
  }

  async function updateAnomaly(anomaly: ProductionAnomaly, status: keyof typeof STEPS) {
    const { id } = anomaly
    if (!id || !canHandleAnomaly(anomaly) || anomalyActionLoading.has(id)) return
    const { next, done, other } = STEPS[status]
    // Starting to handle an anomaly keeps its next step, except for quality checks.
    const advice = status === 'in_progress' && anomaly.source?.type !== 'quality_check' && anomaly.next_action
    const step = `${id}:${status}`
    const idempotencyKey = keys.get(step) ?? timeKey(`report-anomaly:${step}:`)
    keys.set(step, idempotencyKey)
    anomalyActionErrorById[id] = ''
    anomalyActionLoading.add(id)
    try {
      await anomalyApi.change(id, { status, next_action: advice || next }, { idempotencyKey, quiet: true })
      // From now on the opposite change is a new one, not a retry.
      keys.delete(`${id}:${other}`)
      await refreshProductionContext()
      toast.success(done)
    } catch (failure) {
      fail(id, failure, '异常处理失败')
    } finally {
      anomalyActionLoading.delete(id)
    }
  }

  return {
    anomalyActionLoading,
    anomalyActionErrorById,
    isAnomalyActionLoading,
    canHandleAnomaly,
    openAnomalySource,
    updateAnomaly,
  }
}
