import {
  CalendarCheck,
  ChartColumn,
  Wallet,
  type LucideIcon,
  Package,
  ShoppingCart,
  Users,
} from '@lucide/vue'
import { yuanText } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import type { AnnualDomains, AnnualName } from '@/core/model/reports/reports'

type AnnualKind = 'money' | 'number' | 'hours' | 'days' | 'text'
type Fields = Record<string, unknown>

interface Metric {
  /** Path of the value in the data, such as "by_mode.piece". */
  key: AnnualName | `by_mode.${AnnualName}`
  label: string
  kind: AnnualKind
  /** Whether a negative value is shown as a loss. */
  signed?: boolean
  /** Hidden if the service doesn't send the value. */
  optional?: boolean
  emptyText?: string
}
interface List {
  /** The field that holds the rows; "$rows" if the data itself is the list. */
  source: AnnualName | '$rows'
  title: string
  /** The first column is the heading of a row. */
  columns: { label: string; key: AnnualName; kind: AnnualKind }[]
}
/** Layout of one section of the annual report. */
export interface AnnualDomainDescriptor {
  key: keyof AnnualDomains
  label: string
  icon: LucideIcon
  metrics?: Metric[]
  /** The field that holds the rows of the table by month. */
  monthly?: { source: AnnualName }
  lists?: List[]
  /** The section is empty if these are all zero or missing and its tables have no rows. */
  emptyKeys?: AnnualName[]
  /** The field that holds the unit of the figures. */
  unit?: AnnualName
}

const metric = (key: Metric['key'], label: string, kind: AnnualKind, more?: Partial<Metric>): Metric => ({
  key,
  label,
  kind,
  ...more,
})
const named = (label: string, key: AnnualName = 'name') => ({ label, key, kind: 'text' as const })
const amount = (label: string, key: AnnualName = 'amount') => ({ label, key, kind: 'money' as const })
const count = (label: string, key: AnnualName) => ({ label, key, kind: 'number' as const })
const by_month = { source: 'by_month' } as const

/** The sections of the annual report, in order. */
export const ANNUAL_DOMAINS: AnnualDomainDescriptor[] = [
  {
    key: 'business',
    label: '经营',
    icon: ChartColumn,
    metrics: [
      metric('income', '收入', 'money'),
      metric('cost', '成本', 'money'),
      metric('profit', '利润', 'money', { signed: true }),
    ],
    monthly: by_month,
    emptyKeys: ['income', 'cost', 'profit'],
  },
  {
    key: 'salary',
    label: '工资',
    icon: Wallet,
    metrics: [
      metric('total', '工资总额', 'money'),
      metric('by_mode.piece', '计件', 'money'),
      metric('by_mode.hourly', '计时', 'money'),
      metric('by_mode.daily', '日薪', 'money'),
      metric('by_mode.monthly', '月薪', 'money'),
      metric('by_mode.other_income', '奖金和其他收入', 'money', { optional: true }),
      metric('by_mode.deducted', '罚款和扣回', 'money', { optional: true }),
      metric('by_mode.unknown', '其他（未归属）', 'money', { optional: true }),
    ],
    monthly: by_month,
    lists: [{ source: 'top_workers', title: '收入前列员工', columns: [named('员工'), amount('金额')] }],
    emptyKeys: ['total'],
  },
  {
    key: 'attendance',
    label: '考勤',
    icon: CalendarCheck,
    metrics: [
      metric('work_days', '出勤天数', 'days'),
      metric('total_hours', '总工时', 'hours'),
      metric('leave_days', '请假天数', 'days'),
    ],
    monthly: by_month,
    emptyKeys: ['work_days', 'total_hours', 'leave_days'],
  },
  {
    key: 'inventory',
    label: '库存',
    icon: Package,
    unit: 'unit',
    metrics: [
      metric('closing_stock', '期末库存', 'number', { emptyText: '该年无库存流水' }),
      metric('inbound', '入库', 'number'),
      metric('outbound', '出库', 'number'),
      metric('scrap', '报废', 'number'),
    ],
    monthly: by_month,
    lists: [
      {
        source: 'by_unit',
        title: '按单位',
        columns: [
          named('单位'),
          count('期末库存', 'closing_stock'),
          count('入库', 'inbound'),
          count('出库', 'outbound'),
          count('报废', 'scrap'),
        ],
      },
    ],
    emptyKeys: ['closing_stock', 'inbound', 'outbound', 'scrap'],
  },
  {
    key: 'trade',
    label: '采销',
    icon: ShoppingCart,
    metrics: [
      metric('purchase_amount', '采购额', 'money'),
      metric('sales_amount', '销售额', 'money'),
      metric('overdue', '逾期金额', 'money'),
    ],
    lists: [
      { source: 'top_suppliers', title: '主要供应商', columns: [named('供应商'), amount('金额')] },
      { source: 'top_customers', title: '主要客户', columns: [named('客户'), amount('金额')] },
    ],
    emptyKeys: ['purchase_amount', 'sales_amount', 'overdue'],
  },
  {
    key: 'staff',
    label: '员工个人收入',
    icon: Users,
    lists: [
      {
        source: '$rows',
        title: '员工收入明细',
        columns: [
          named('员工'),
          amount('累计收入', 'earned'),
          amount('已结', 'settled'),
          amount('未结', 'unpaid'),
          amount('借支已付', 'advances'),
          { label: '出勤天数', key: 'work_days', kind: 'days' },
        ],
      },
    ],
  },
]

const ANNUAL_COLUMN_LABELS: Record<string, string> = {
  income: '收入',
  cost: '成本',
  profit: '利润',
  total: '合计',
  amount: '金额',
  closing_stock: '期末库存',
  sales_amount: '销售额',
  earned: '累计收入',
  settled: '已结',
  unpaid: '未结',
  work_days: '出勤天数',
  total_hours: '总工时',
  leave_days: '请假',
  inbound: '入库',
  outbound: '出库',
  scrap: '报废',
  quantity: '产量',
  count: '次数',
  purchase_amount: '采购额',
  unit_name: '单位',
}
const labelOf = (key: string) => (Object.hasOwn(ANNUAL_COLUMN_LABELS, key) ? ANNUAL_COLUMN_LABELS[key]! : key)

/** Kinds of monthly columns, by a pattern for the field name; the first match counts. */
const KINDS: [RegExp, AnnualKind][] = [
  [/amount|income|cost|profit|salary|wage|price|overdue|value|^total$/i, 'money'],
  [/hours/i, 'hours'],
  [/days|leave/i, 'days'],
  [/name/i, 'text'],
]
const kindOf = (key: string) => KINDS.find(([names]) => names.test(key))?.[1] ?? 'number'

const isBlank = (value: unknown) => value == null || value === ''
const isZero = (value: unknown) => isBlank(value) || Number(value) === 0

const TEXTS: Record<AnnualKind, (value: unknown) => string> = {
  money: yuanText,
  number: formatQuantity,
  hours: (value) => `${formatQuantity(value)} 小时`,
  days: (value) => `${formatQuantity(value)} 天`,
  text: String,
}
/** Text for a value: money in yuan, hours and days with their unit; "—" if the value is missing. */
export const formatAnnualValue = (value: unknown, kind: AnnualKind) =>
  isBlank(value) ? '—' : TEXTS[kind](value)

const monthLabel = (month: unknown) =>
  isBlank(month) ? '—' : String(month).replace(/^\d{4}-0?(\d{1,2})$/, '$1月')

const isFields = (value: unknown): value is Fields =>
  value !== null && typeof value === 'object' && !Array.isArray(value)
const rowsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isFields) : [])
const valueAt = (data: unknown, path: string): unknown =>
  path.split('.').reduce((part, key) => (isFields(part) ? part[key] : undefined), data)

/**
 * A table of the annual report: `cells` for wide windows, `head` and `lines` for the labelled values of a row
 * on a phone.
 */
export interface AnnualTable {
  title: string
  headers: string[]
  rows: { key: string; head: string; lines: { label: string; text: string }[]; cells: string[] }[]
  emptyDescription: string
}

function tableOf(title: string, headers: string[], rows: { key: string; cells: string[] }[]): AnnualTable {
  return {
    title,
    headers,
    rows: rows.map(({ key, cells: [head = '', ...texts] }) => ({
      key,
      head,
      lines: texts.map((text, place) => ({ label: headers[place + 1]!, text })),
      cells: [head, ...texts],
    })),
    emptyDescription: `暂无${title}`,
  }
}

/** Table by month, with a column for each field that the service sends; undefined without monthly data. */
export function buildMonthlyTable({ monthly }: AnnualDomainDescriptor, data: unknown) {
  const months = monthly ? rowsOf(valueAt(data, monthly.source)) : []
  const columns = [...new Set(months.flatMap(Object.keys))].filter((key) => key !== 'month')
  if (!columns.length) return undefined
  return tableOf(
    '按月',
    ['月份', ...columns.map(labelOf)],
    months.map((row, place) => ({
      key: isBlank(row.month) ? `month-${place}` : String(row.month),
      cells: [monthLabel(row.month), ...columns.map((key) => formatAnnualValue(row[key], kindOf(key)))],
    })),
  )
}

/** The other tables of a section, such as the best customers. */
export const buildDomainLists = ({ lists = [] }: AnnualDomainDescriptor, data: unknown) =>
  lists.map(({ source, title, columns }) =>
    tableOf(
      title,
      columns.map(({ label }) => label),
      rowsOf(source === '$rows' ? data : valueAt(data, source)).map((row, place) => {
        const cells = columns.map(({ key, kind }) => formatAnnualValue(row[key], kind))
        return { key: `${cells[0]}-${String(row.user_id ?? row.id ?? place)}`, cells }
      }),
    ),
  )

/** Formats the data of a section: key figures, tables, and whether it is empty. */
export function buildDomainView(domain: AnnualDomainDescriptor, data: unknown) {
  const { metrics = [], emptyKeys = [], unit } = domain
  const unitName = unit ? valueAt(data, unit) : undefined
  const monthly = buildMonthlyTable(domain, data)
  const lists = buildDomainLists(domain, data)
  return {
    metrics: metrics
      .map((shown) => ({ ...shown, value: valueAt(data, shown.key) }))
      .filter(({ optional, value }) => !optional || value !== undefined)
      .map(({ label, kind, signed, emptyText, value }) => {
        const text = formatAnnualValue(value, kind)
        return {
          label,
          text: isBlank(value) ? (emptyText ?? text) : unitName ? `${text} ${String(unitName)}` : text,
          negative: Boolean(signed) && !isZero(value) && Number(value) < 0,
        }
      }),
    monthly,
    lists,
    isEmpty:
      emptyKeys.every((path) => isZero(valueAt(data, path))) &&
      lists.every(({ rows }) => !rows.length) &&
      !monthly,
  }
}
