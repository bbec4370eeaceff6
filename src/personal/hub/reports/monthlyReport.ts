import { sumYuan } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import { weighedIn } from '@/core/format/units'
import { groupBy } from '@/core/groupBy'
import { readList } from '@/core/http/readList'
import type { DailyReport, DayFigures, MonthlySummaryRow } from '@/core/model/independentReports'

type Figure = 'total_quantity' | 'total_amount' | 'total_net_weight' | 'cnt'
/** A product or a kind of pay, with its totals for a month. */
export type MonthItem = Omit<MonthlySummaryRow, Figure> & Record<Figure, number>

const total = (rows: readonly Pick<MonthlySummaryRow, Figure>[], figure: Figure) =>
  Math.round(rows.reduce((sum, row) => sum + (Number(row[figure]) || 0), 0) * 1000) / 1000

/**
 * Merges rows into one item for each kind of pay, or each product and unit, because the service returns a row
 * for each price. An item with several prices has none, because its amount isn't its quantity times any of them.
 */
export function mergeSummaryRows(response: unknown): MonthItem[] {
  const items = groupBy(
    readList<MonthlySummaryRow>(response),
    ({ product_name, product_id, record_type, unit }) =>
      `${product_name || product_id || record_type || '__unknown__'} ${unit ?? ''}`,
  )
  return [...items.values()].map((rows) => ({
    ...rows[0]!,
    price: rows.every(({ price }) => price === rows[0]!.price) ? rows[0]!.price : undefined,
    total_quantity: total(rows, 'total_quantity'),
    total_amount: total(rows, 'total_amount'),
    total_net_weight: total(rows, 'total_net_weight'),
    cnt: total(rows, 'cnt'),
  }))
}

export const isPenalty = ({ record_type }: Pick<MonthlySummaryRow, 'record_type'>) =>
  record_type === 'penalty'

/** The month's income. Penalties are only notes and aren't deducted. */
export const incomeTotal = (items: readonly MonthItem[]) =>
  sumYuan(items.map((item) => !isPenalty(item) && item.total_amount))

const isProduct = ({ product_id, unit }: MonthItem) => Boolean(product_id || unit)

/**
 * Whether the month has only kinds of pay (or penalties) and no products; false if it is empty. The worker's
 * current type may differ.
 */
export const isMonthPaidByTime = (items: readonly MonthItem[]) => items.length > 0 && !items.some(isProduct)

/** The number of products as text or, for a month paid by time, the number of kinds of pay. */
export const kindsText = (items: readonly MonthItem[], isFixed: boolean) =>
  isFixed
    ? `${items.length} 种类型`
    : `${new Set(items.filter(isProduct).map((item) => item.product_name || item.product_id)).size} 种产品`

const PAY_TYPES: Record<string, string> = {
  日工: '日薪',
  hourly: '小时工',
  月薪: '月薪',
  固定工资: '月薪',
  打卡工资: '月薪',
}
/** How the month was paid: its first known kind of pay, or 计件 if there is none or there are products. */
export const payTypeLabel = (items: readonly MonthItem[]) =>
  (isMonthPaidByTime(items) &&
    items.map(({ record_type = '' }) => PAY_TYPES[record_type]).find((label) => label)) ||
  '计件'

const PAY_ITEMS: Record<string, string> = {
  auto_generated: '自动生成',
  overtime: '加班',
  penalty: '罚款',
  leave: '请假',
  hourly: '小时工',
}
/** The label of a record type for workers paid by time. Unknown types stay unchanged; no type gives 其他. */
export const fixedPayItemLabel = (type?: string) => (type && (PAY_ITEMS[type] ?? type)) || '其他'

/**
 * The product's name or, for a month paid by time, the kind of pay. Wages from a factory always show
 * `product_name`, which contains the factory's name.
 */
export const itemLabel = ({ product_name, record_type }: MonthlySummaryRow, isFixed: boolean) =>
  ((!isFixed || record_type === 'factory') && product_name) || fixedPayItemLabel(record_type)

const isTonne = (unit = '') => ['吨', 't'].includes(unit.trim().toLowerCase())
const isWeightUnit = (unit = '') =>
  isTonne(unit) || ['kg', '公斤', '千克'].includes(unit.trim().toLowerCase())
const weightUnitLabel = (unit?: string) =>
  isTonne(unit) ? '吨' : isWeightUnit(unit) ? 'kg' : weighedIn(unit)

const isWeighed = ({ total_net_weight: weight, total_quantity: quantity, unit }: MonthItem) =>
  weight > 0 && (isWeightUnit(unit) || Math.abs(quantity - weight) < 0.05)

const measured = (quantity: number, unit = '') => formatQuantity(quantity) + unit

/** The quantity or net weight with its unit, or a dash if there is none. */
export function productQuantityText(item: MonthItem): string {
  if (isWeighed(item)) return measured(item.total_net_weight, weightUnitLabel(item.unit))
  return item.total_quantity ? measured(item.total_quantity, item.unit) : '—'
}

/**
 * The month's output, one figure for each unit, since pieces, metres and weights can't be added up. For a
 * month paid by time, the number of records. `dayTotals` is used if the items have no figures.
 */
export function headlineFigure(
  items: readonly MonthItem[],
  isFixed: boolean,
  dayTotals?: Partial<DayFigures>,
) {
  if (isFixed)
    return { label: '总次数', text: `${total(items, 'cnt') || (dayTotals?.submission_count ?? 0)}次` }
  const weighed = groupBy(items.filter(isWeighed), ({ unit }) => weightUnitLabel(unit))
  const counted = groupBy(
    items.filter((item) => item.total_quantity > 0 && !isWeighed(item)),
    ({ unit }) => (unit && !isWeightUnit(unit) ? unit : '件'),
  )
  const pieces = Array.from(counted, ([unit, rows]) => measured(total(rows, 'total_quantity'), unit))
  const weights = Array.from(weighed, ([unit, rows]) => measured(total(rows, 'total_net_weight'), unit))
  const texts = [...pieces, ...weights]
  if (!texts.length && dayTotals?.total_quantity) texts.push(measured(dayTotals.total_quantity, '件'))
  if (!texts.length && dayTotals?.net_weight) texts.push(measured(dayTotals.net_weight, 'kg'))
  return { label: '总产量', text: texts.join(' + ') || '0' }
}

const PAY_COLORS: Record<string, string> = {
  overtime: 'var(--primary)',
  penalty: 'var(--danger)',
  leave: 'var(--text-tertiary)',
  auto_generated: 'var(--border)',
  hourly: 'var(--chart-2)',
}
const PRODUCT_COLORS = [
  'var(--primary)',
  'var(--gold)',
  'var(--success)',
  'var(--warning)',
  'var(--chart-6)',
  '#ec4899',
  '#06b6d4',
]

/** The colour of a product or kind of pay, which is the same every month. */
export function legendColour({ product_name = '', record_type = '' }: MonthlySummaryRow, isFixed: boolean) {
  if (isFixed) return PAY_COLORS[record_type] ?? 'var(--text)'
  let hash = 0
  for (let at = 0; at < product_name.length; at++)
    hash = ((hash << 5) - hash + product_name.charCodeAt(at)) | 0
  return PRODUCT_COLORS[Math.abs(hash) % PRODUCT_COLORS.length]!
}

/** Reads the report, which may be wrapped in `data`. Missing days become [], missing totals {}. */
export function readDailyReport(response: unknown): DailyReport {
  const wrapped = Object(response) as Partial<DailyReport> & { data?: Partial<DailyReport> }
  const { days, totals } = wrapped.days || wrapped.totals ? wrapped : Object(wrapped.data)
  return { days: Array.isArray(days) ? days : [], totals: totals ?? ({} as DayFigures) }
}

/** The days with records or income; the report itself lists every day of the month. */
export const daysWithWork = ({ days }: DailyReport) =>
  days.filter((day) => day.submission_count > 0 || Number(day.total_amount) > 0)
