import { sumYuan } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import { weighedIn } from '@/core/format/units'
import { groupBy } from '@/core/groupBy'
import { readList } from '@/core/http/readList'
import type { DailyReport, DayFigures, MonthlySummaryRow } from '@/core/model/independentReports'

type Figure = 'total_quantity' | 'total_amount' | 'total_net_weight' | 'cnt'
/** A product or a kind of pay, with all that it brought in a month. */
export type MonthItem = Omit<MonthlySummaryRow, Figure> & Record<Figure, number>

const total = (rows: readonly Pick<MonthlySummaryRow, Figure>[], figure: Figure) =>
  Math.round(rows.reduce((sum, row) => sum + (Number(row[figure]) || 0), 0) * 1000) / 1000

/** The service tells a product apart by its prices; people look for it once. */
export function mergeSummaryRows(answer: unknown): MonthItem[] {
  const items = groupBy(
    readList<MonthlySummaryRow>(answer),
    ({ product_name, product_id, record_type }) => product_name || product_id || record_type || '__unknown__',
  )
  return [...items.values()].map((rows) => ({
    ...rows[0]!,
    total_quantity: total(rows, 'total_quantity'),
    total_amount: total(rows, 'total_amount'),
    total_net_weight: total(rows, 'total_net_weight'),
    cnt: total(rows, 'cnt'),
  }))
}

export const isPenalty = ({ record_type }: Pick<MonthlySummaryRow, 'record_type'>) =>
  record_type === 'penalty'

/** A penalty is only noted down: it has a line of its own and lowers no wage. */
export const incomeTotal = (items: readonly MonthItem[]) =>
  sumYuan(items.map((item) => !isPenalty(item) && item.total_amount))

const isProduct = ({ product_id, unit }: MonthItem) => Boolean(product_id || unit)

/** Whether the month knows only kinds of pay, no products: as it was worked, not as pay is agreed today. */
export const isPaidByTime = (items: readonly MonthItem[]) => items.length > 0 && !items.some(isProduct)

/** A day's wage or a penalty beside the products is none of them. */
export const kindsText = (items: readonly MonthItem[], isFixed: boolean) =>
  isFixed ? `${items.length} 种类型` : `${items.filter(isProduct).length} 种产品`

const PAY_TYPES: Record<string, string> = {
  日工: '日薪',
  hourly: '小时工',
  月薪: '月薪',
  固定工资: '月薪',
  打卡工资: '月薪',
}
/** How the month was paid, by what brought the most of it. */
export const payTypeLabel = (items: readonly MonthItem[]) =>
  (isPaidByTime(items) &&
    items.map(({ record_type = '' }) => PAY_TYPES[record_type]).find((label) => label)) ||
  '计件'

const PAY_ITEMS: Record<string, string> = {
  auto_generated: '自动生成',
  overtime: '加班',
  penalty: '罚款',
  leave: '请假',
  hourly: '小时工',
}
export const fixedPayItemLabel = (type?: string) => (type && (PAY_ITEMS[type] ?? type)) || '其他'

/** Whoever is paid by time looks for kinds of pay, everybody else for products. */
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

export function productQuantityText(item: MonthItem): string {
  if (isWeighed(item)) return measured(item.total_net_weight, weightUnitLabel(item.unit))
  return item.total_quantity ? measured(item.total_quantity, item.unit) : '—'
}

/** How much was done in the month, a figure a unit: pieces, metres and weights together would mean nothing. */
export function headlineFigure(items: readonly MonthItem[], isFixed: boolean, days?: Partial<DayFigures>) {
  if (isFixed) return { label: '总次数', text: `${total(items, 'cnt') || (days?.submission_count ?? 0)}次` }
  const weighed = groupBy(items.filter(isWeighed), ({ unit }) => weightUnitLabel(unit))
  const counted = groupBy(
    items.filter((item) => item.total_quantity > 0 && !isWeighed(item)),
    ({ unit }) => (unit && !isWeightUnit(unit) ? unit : '件'),
  )
  const pieces = Array.from(counted, ([unit, rows]) => measured(total(rows, 'total_quantity'), unit))
  const weights = Array.from(weighed, ([unit, rows]) => measured(total(rows, 'total_net_weight'), unit))
  const texts = [...pieces, ...weights]
  if (!texts.length && days?.total_quantity) texts.push(measured(days.total_quantity, '件'))
  if (!texts.length && days?.net_weight) texts.push(measured(days.net_weight, 'kg'))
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

/** A product keeps its colour from month to month. */
export function legendColour({ product_name = '', record_type = '' }: MonthlySummaryRow, isFixed: boolean) {
  if (isFixed) return PAY_COLORS[record_type] ?? 'var(--text)'
  let hash = 0
  for (let at = 0; at < product_name.length; at++)
    hash = ((hash << 5) - hash + product_name.charCodeAt(at)) | 0
  return PRODUCT_COLORS[Math.abs(hash) % PRODUCT_COLORS.length]!
}

/** A service that wraps the answer once more, or lacks a part of it, reads the same. */
export function readDailyReport(answer: unknown): DailyReport {
  const wrapped = Object(answer) as Partial<DailyReport> & { data?: Partial<DailyReport> }
  const { days, totals } = wrapped.days || wrapped.totals ? wrapped : Object(wrapped.data)
  return { days: Array.isArray(days) ? days : [], totals: totals ?? ({} as DayFigures) }
}

/** The report tells every day of the month, people look for those with work. */
export const daysWithWork = ({ days }: DailyReport) =>
  days.filter((day) => day.submission_count > 0 || Number(day.total_amount) > 0)
