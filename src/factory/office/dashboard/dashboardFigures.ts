import {
  BellRing,
  CalendarOff,
  ClipboardPen,
  Clock,
  Coins,
  HandCoins,
  type LucideIcon,
  ReceiptText,
  ShoppingBag,
  Tag,
} from '@lucide/vue'
import { quantitiesText } from '@/core/format/quantity'
import type { DashboardSummary, OutputDay } from '@/core/model/office/factory'

/** Converts the service's summary of the day for display. Without one, `isKnown` is false. */
export function dashOf(summary?: DashboardSummary | null) {
  const {
    today_workers = 0,
    total_staff = 0,
    unrecorded_count = 0,
    today_quantity = 0,
    today_unit = '件',
    today_quantities = [],
    today_value = 0,
    trend14 = [],
  } = summary ?? {}
  const trendUnit = summary?.trend14_unit ?? ''
  const totalTrend = trendOf(today_quantity, summary?.yesterday_quantity)
  const [yesterday, now] = trend14.slice(-2)
  const unitTrend = totalTrend === undefined ? trendOf(now?.quantity, yesterday?.quantity) : undefined
  return {
    isKnown: Boolean(summary),
    factoryName: summary?.factory_name || '工厂',
    todayWorkers: today_workers,
    totalStaff: total_staff,
    unrecordedCount: unrecorded_count,
    /** Null if the output is counted in several units. */
    todayQuantity: today_quantity,
    todayUnit: today_unit,
    /** Output by unit, such as "86件 · 17条"; undefined if there is only one unit. */
    todayQuantities: today_quantities.length > 1 ? quantitiesText(today_quantities) : undefined,
    todayValue: today_value,
    /** Change from yesterday in percent. If there are several units, only the chart's unit is compared. */
    quantityTrend: totalTrend ?? unitTrend,
    quantityCompared: unitTrend === undefined ? '较昨日' : `按${trendUnit}计，较昨日`,
    valueTrend: trendOf(today_value, summary?.yesterday_value),
    trend14,
    trendUnit,
  }
}
type Dash = ReturnType<typeof dashOf>

/** A task for the boss or managers, with the page on which it is done. */
export interface DashboardAlert {
  type: 'warning' | 'danger'
  icon: LucideIcon
  text: string
  action: { route: string; label: string }
  /** Whether an employee waits for this task: a request or report that has to be decided. */
  needsDecision?: boolean
}

interface AlertRule {
  /** The part of the summary that it needs. If the service failed to load that part, there is no alert. */
  domain: 'attendance' | 'salary' | 'inventory' | 'arap' | 'reports'
  needsDecision?: boolean
  type: DashboardAlert['type']
  icon: LucideIcon
  count: (summary: DashboardSummary) => unknown
  text: (count: unknown) => string
  label: string
  route: string
}

const ALERT_RULES: AlertRule[] = [
  {
    domain: 'salary',
    needsDecision: true,
    type: 'warning',
    icon: HandCoins,
    count: (summary) => summary.pending_advance_count,
    text: (count) => `${count}笔借支等您审批`,
    label: '去审批',
    route: '/factory/borrowing',
  },
  {
    domain: 'attendance',
    needsDecision: true,
    type: 'warning',
    icon: CalendarOff,
    count: (summary) => summary.pending_leave_count,
    text: (count) => `${count}份请假等您审批`,
    label: '去审批',
    route: '/factory/leave',
  },
  {
    domain: 'reports',
    needsDecision: true,
    type: 'warning',
    icon: ClipboardPen,
    count: (summary) => summary.pending_report_count,
    text: (count) => `${count}份工作汇报等您处理`,
    label: '去看看',
    route: '/factory/work-reports?view=scope',
  },
  {
    domain: 'attendance',
    type: 'warning',
    icon: Clock,
    count: (summary) => summary.unchecked_attendance_count,
    text: (count) => `${count}人未打卡`,
    label: '查看',
    route: '/factory/attendance',
  },
  {
    domain: 'salary',
    type: 'warning',
    icon: Coins,
    count: (summary) => summary.unpaid_salary_count,
    text: (count) => `${count}人待发工资`,
    label: '去结算',
    route: '/factory/salary-center?tab=report',
  },
  {
    domain: 'salary',
    type: 'danger',
    icon: Tag,
    count: (summary) => summary.unpriced_work_count,
    text: (count) => `${count}笔报工还没有工价`,
    label: '去定价',
    route: '/factory/salary-center?tab=pricing',
  },
  {
    domain: 'inventory',
    type: 'danger',
    icon: ShoppingBag,
    count: (summary) => summary.low_stock_items?.length,
    text: (count) => `${count}种物料库存不足`,
    label: '去采购',
    route: '/factory/purchases',
  },
  {
    domain: 'arap',
    type: 'danger',
    icon: BellRing,
    count: (summary) => summary.overdue_receivable,
    text: (amount) => `应收逾期 ${amount} 元`,
    label: '催收',
    route: '/factory/account-period?tab=receivable&overdue=1',
  },
  {
    domain: 'arap',
    type: 'warning',
    icon: ReceiptText,
    count: (summary) => summary.overdue_payable,
    text: (amount) => `应付逾期 ${amount} 元`,
    label: '处理',
    route: '/factory/account-period?tab=payable&overdue=1',
  },
]

/**
 * The tasks for which the summary has a count or amount above 0. Parts that the service failed to load have
 * none.
 */
export const alertsOf = (summary: DashboardSummary): DashboardAlert[] =>
  ALERT_RULES.filter(
    ({ domain, count }) =>
      summary.meta?.domains?.[domain]?.state !== 'failed' && Number(count(summary) ?? 0) > 0,
  ).map(({ type, icon, count, text, label, route, needsDecision }) => ({
    type,
    needsDecision,
    icon,
    text: text(count(summary)),
    action: { label, route },
  }))

/** A short number for a card: "9,999", and from 10,000 on "1.0万". An invalid number is "0". */
export function fmt(value: unknown): string {
  const number = Number(value ?? 0)
  if (!Number.isFinite(number)) return '0'
  if (Math.abs(number) >= 10_000) return `${(number / 10_000).toFixed(1)}万`
  return number.toLocaleString('zh-CN', { maximumFractionDigits: 2 })
}

/** The share of the staff who worked today, such as "85.0%"; "0%" without staff. */
export const attendanceRate = ({ todayWorkers, totalStaff }: Pick<Dash, 'todayWorkers' | 'totalStaff'>) =>
  totalStaff ? `${((todayWorkers / totalStaff) * 100).toFixed(1)}%` : '0%'

/** Change from yesterday to today in percent; undefined if there is nothing to compare with. */
function trendOf(today: unknown, yesterday: unknown): number | undefined {
  const before = Number(yesterday ?? 0)
  return before && today != null ? Math.round(((Number(today) - before) / before) * 100) : undefined
}

/** For example "较昨日 +12% ↑", "较昨日 5% ↓" (without a minus sign) or "较昨日 暂无对比". */
export function trendText(trend: number | undefined, prefix = '较昨日'): string {
  if (trend === undefined) return `${prefix} 暂无对比`
  return `${prefix} ${trend >= 0 ? '+' : ''}${Math.abs(trend)}% ${trend >= 0 ? '↑' : '↓'}`
}

const shortDay = (date: string) => date.replace(/^\d+-0?(\d+)-0?(\d+).*$/, '$1/$2')

/** Bars for the last 14 of the given days. Heights are percentages of the best day. */
export function columnsOf(days: OutputDay[]) {
  const shown = days.slice(-14)
  const most = Math.max(...shown.map(({ quantity }) => quantity), 0)
  const share = (value: number) => (most ? (value / most) * 100 : 0)
  return shown.map(({ date, quantity, g, s }, place) => ({
    date,
    label: place === shown.length - 1 ? '今日' : shortDay(date),
    quantity,
    other: s,
    goodHeight: share(g),
    otherHeight: share(s),
  }))
}
