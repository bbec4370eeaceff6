import { formatDate, formatDateTime, readDate } from '@/core/format/dates'
import { sumYuan } from '@/core/format/money'
import type { IndependentWorkRecord, SettledView } from '@/core/model/independent'

type Work = Partial<IndependentWorkRecord> | null | undefined
type Labels = Readonly<Record<string, string>>

const RECORD_TYPE_LABELS: Labels = {
  overtime: '加班',
  penalty: '罚款',
  leave: '请假',
  auto_generated: '自动生成',
  fixed_salary: '固定工资',
}

/** Labels in exports, which differ from those in the ledger. */
const RECORD_KIND_LABELS: Labels = {
  overtime: '加班',
  penalty: '罚款',
  leave: '请假',
  auto_generated: '系统生成',
  fixed_salary: '固定工资',
}

const SETTLEMENT_MODE_LABELS: Labels = { daily: '日工', hourly: '小时工', monthly: '月薪', piece: '计件' }
const PRICING_MODE_LABELS: Labels = { quantity: '计件', weight: '计重', fixed: '固定工资' }

const LEDGER_SETTLED: Labels = { settled: '已结清', partial: '部分收款', unsettled: '未收款' }

/** Labels for payment states in exports. */
export const EXPORT_SETTLED: Readonly<Record<SettledView, string>> = {
  settled: '已结清',
  partial: '部分结算',
  unsettled: '未结清',
}

/** Reads a number or the number at the start of a text ("12.5kg"); otherwise NaN. */
const figure = (value: unknown) =>
  typeof value === 'number' ? value : typeof value === 'string' ? Number.parseFloat(value) : Number.NaN

const weight = (value: unknown) => {
  const kilograms = figure(value)
  return Number.isFinite(kilograms) && kilograms > 0 ? kilograms : 0
}

/** The price from the first field that is set, because a later one may hold today's price; 0 if unknown. */
export const recordUnitPrice = (record: Work) =>
  figure(record?.unit_price ?? record?.unit_price_snapshot ?? record?.price) || 0

/** The amount in yuan, negative for penalties. If it is missing or 0, it is quantity times price. */
export function recordAmount(record: Work): number {
  const amount = figure(record?.amount)
  if (Number.isFinite(amount) && amount !== 0) return amount
  return (figure(record?.quantity) || 0) * recordUnitPrice(record)
}

/** The record's wages in yuan, 0 without an amount. Penalties are only notes and count as 0. */
export const recordWage = (record: Work) => Math.max(0, figure(record?.amount) || 0)

/** The total wages of the records in yuan. */
export const wagesOf = (records: readonly IndependentWorkRecord[]) => sumYuan(records.map(recordWage))

/** Whether payments can settle the record, unlike penalties, leave, bonuses and attendance wages. */
export const isPaidIndividually = (record: Work) =>
  !['penalty', 'leave', 'auto_generated'].includes(record?.record_type ?? '')

/** The stored net weight in the record's unit; 0 if there is none. */
export const recordNetWeight = (record: Work) => weight(record?.net_weight)
export const recordGrossWeight = (record: Work) => weight(record?.gross_weight)
export const recordTareWeight = (record: Work) => weight(record?.tare_weight)

/** Whether the record has a gross or tare weight. */
export const recordHasWeights = (record: Work) =>
  recordGrossWeight(record) > 0 || recordTareWeight(record) > 0

/** Whether the record's settlement mode is piecework, counted or weighed. */
export const isPieceSettlement = (record: Work) =>
  record?.settlement_mode === 'piece_weight' || record?.settlement_mode === 'piece_quantity'

/** Whether the record was paid by output. Without a settlement mode, this depends on having a quantity. */
export const isPieceWork = (record: Work) =>
  record?.settlement_mode ? isPieceSettlement(record) : record?.quantity != null

/** The place with its kind, such as 工地·城东; empty if there is none. */
export function recordPlaceText(record: Work): string {
  if (record?.place_name) return `${record.place_kind === 'project' ? '工地' : '工厂'}·${record.place_name}`
  return record?.temporary_location ? `临时·${record.temporary_location}` : ''
}

export const NO_PLACE = '未填归属'

/** The name of the place, or 未填归属 if there is none. */
export const recordPlaceName = (record: Work) => record?.place_name || record?.temporary_location || NO_PLACE

/** YYYY-MM-DD. A date without a time is the same day in every time zone; other text is returned unchanged. */
export function recordDateText(value: string | null | undefined): string {
  const [day] = /^\d{4}-\d{2}-\d{2}/.exec(value ?? '') ?? []
  if (!day || day === value) return value ?? ''
  return formatDate(value) || day
}

/** YYYY-MM-DD HH:mm:ss, or only the date if the record has no time. */
export function recordWorkTimeText(record: Work): string {
  const moment = readDate(record?.work_time)
  if (!moment) return recordDateText(record?.work_date)
  return `${formatDateTime(moment)}:${String(moment.getSeconds()).padStart(2, '0')}`
}

/** The label for a record's type or time-based pay; undefined for piecework. */
function recordKind(record: Work): string | undefined {
  const { record_type: type, settlement_mode: settlement } = record ?? {}
  if (type && type !== 'normal') return RECORD_TYPE_LABELS[type] ?? type
  return SETTLEMENT_MODE_LABELS[settlement ?? '']
}

/** The label of the ledger's filter for this record, such as 计件. */
export const recordChip = (record: Work) =>
  recordKind(record) ?? (record?.settlement_mode === 'piece_weight' ? '计重' : '计件')

/** The type of the record, or its kind of pay if paid by time; 正常 for piecework. */
export const recordTypeLabel = (record: Work) => recordKind(record) ?? '正常'

/** The kind of pay, as exports name it. */
export function recordKindLabel(record: Work): string {
  const { record_type: type, settlement_mode: settlement, pricing_mode: pricing } = record ?? {}
  if (type && type !== 'normal') return RECORD_KIND_LABELS[type] ?? '其他'
  return SETTLEMENT_MODE_LABELS[settlement ?? ''] ?? PRICING_MODE_LABELS[pricing ?? ''] ?? '计件'
}

/** The payment state, as the ledger names it; empty if unknown. */
export const settledViewLabel = (view: string | null | undefined) => LEDGER_SETTLED[view ?? ''] ?? ''

/** The payment state, as exports name it; a dash if the record isn't paid individually. */
export function recordSettlementLabel(record: Work): string {
  if (Number(record?.paid_on_workday) === 1) return '当天已结'
  if (!isPaidIndividually(record)) return '-'
  return EXPORT_SETTLED[record?.settled_view ?? 'unsettled'] ?? EXPORT_SETTLED.unsettled
}

/** Whether records of this type can be deleted, unlike leave, bonuses and attendance wages. */
export const canDeleteRecordType = (type: string | null | undefined) =>
  type !== 'auto_generated' && type !== 'leave'

/** Whether records of this type can be edited. Fixed wages (`fixed_salary`) can only be deleted. */
export const canEditRecordType = (type: string | null | undefined) =>
  canDeleteRecordType(type) && type !== 'fixed_salary'
