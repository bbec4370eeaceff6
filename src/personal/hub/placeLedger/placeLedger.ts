import { shortDayText } from '@/core/format/dates'
import { fenText } from '@/core/format/money'
import type { SettledView } from '@/core/model/independent'
import type {
  PlaceLedger,
  PlaceLedgerGroup,
  PlaceLedgerPayment,
  PlaceLedgerRecord,
} from '@/core/model/independentReports'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Labels of settlement states in this ledger; other screens have different ones. */
export const SETTLED: StatusTable = {
  settled: ['已结清', 'good'],
  partial: ['部分结算', 'warn'],
  unsettled: ['未结清', 'bad'],
  onTheDay: ['当天已结', 'good'],
}
/** Labels for the settlement state of a whole day. */
export const DAY_SETTLED: StatusTable = {
  settled: ['已结', 'good'],
  partial: ['部分结', 'info'],
  unsettled: ['未结', 'warn'],
}
export const METHODS: Record<string, string> = { cash: '现金', wechat: '微信', bank: '银行转账' }

/** The settlement state. Anything unknown counts as unsettled. */
export const settledViewOf = (view?: string): SettledView =>
  view === 'settled' || view === 'partial' ? view : 'unsettled'

const NOTHING = {
  groups: [],
  totals: {
    recordCount: 0,
    earnedCents: 0,
    paidCents: 0,
    unpaidCents: 0,
    unsettledDateCount: 0,
    dayCount: '0.00',
    dayRatioRecordCount: 0,
  },
  cumulative: { unpaidCents: 0, unsettledDateCount: 0 },
  payments: { monthAmountCents: 0, count: 0, list: [] },
  other: { pieceCents: 0, penaltyCents: 0 },
}

const presentFields = (fields: unknown) =>
  Object.fromEntries(Object.entries(Object(fields) as object).filter(([, value]) => value != null))

/** Fills missing or null parts of the response with empty lists and zeros. */
export function wholeLedger(response: Partial<PlaceLedger> | null) {
  const parts = Object.entries({ ...NOTHING, ...presentFields(response) }).map(([name, part]) => [
    name,
    Array.isArray(part) ? part : { ...NOTHING[name as keyof typeof NOTHING], ...presentFields(part) },
  ])
  return Object.fromEntries(parts) as Required<PlaceLedger>
}

const sum = <Row>(rows: Row[], fen: (row: Row) => unknown) =>
  rows.reduce((total, row) => total + (Number(fen(row)) || 0), 0)

/** Unpaid wages in fen. Overpaid records don't reduce the total. */
export const unpaidOf = (records: PlaceLedgerRecord[]) =>
  sum(records, ({ unpaidCents }) => Math.max(0, unpaidCents))

type Allocation = PlaceLedgerPayment['allocations'][number]
/** The part of a payment that settled records of one month. */
export interface PaidMonth {
  /** YYYY-MM; empty for records without a month. */
  month: string
  fen: number
  allocations: Allocation[]
}

/** Splits a payment by the months of the records it paid for, earliest first. */
export function groupAllocationsByMonth({ allocations }: PlaceLedgerPayment): PaidMonth[] {
  const months = new Map<string, Allocation[]>()
  for (const allocation of allocations ?? []) {
    const month = /^\d{4}-\d{2}$/.test(allocation.workMonth) ? allocation.workMonth : ''
    months.set(month, [...(months.get(month) ?? []), allocation])
  }
  return [...months]
    .map(([month, ofMonth]) => ({
      month,
      fen: sum(ofMonth, (each) => each.amountCents),
      allocations: ofMonth,
    }))
    .sort((a, b) => a.month.localeCompare(b.month))
}

/**
 * The paid month, the number of records and the amount. The year is only named if it isn't that of the shown
 * month.
 */
export function paidMonthText({ month, fen, allocations }: PaidMonth, shown: string): string {
  const [year, number] = month.split('-')
  const name = `${year === shown.slice(0, 4) ? '' : `${year}年`}${Number(number)}月`
  return `${month ? `抵 ${name}工资` : '未关联月份的记录'} · ${allocations.length} 笔 · ${fenText(fen)}`
}

/** A day's totals. Penalties count as records, but not in the amounts. */
export interface LedgerDay {
  date: string
  count: number
  totalFen: number
  unpaidFen: number
  places: string[]
  state: SettledView
}

/** A penalty is only a note: it reduces no wages and is never owed. */
const isWage = ({ recordType }: PlaceLedgerRecord) => recordType !== 'penalty'

function dayState(total: number, paid: number): SettledView {
  if (total > 0 && total <= paid) return 'settled'
  return paid > 0 ? 'partial' : 'unsettled'
}

/** Totals by day, latest day first. */
export function groupRecordsByDay(records: PlaceLedgerRecord[]): LedgerDay[] {
  const days = new Map<string, PlaceLedgerRecord[]>()
  for (const record of records) days.set(record.workDate, [...(days.get(record.workDate) ?? []), record])
  return [...days]
    .map(([date, ofDay]) => {
      const wages = ofDay.filter(isWage)
      const total = sum(wages, ({ amountCents }) => amountCents)
      const paid = sum(wages, ({ paidCents }) => paidCents)
      const places = [...new Set(ofDay.map(({ placeName }) => placeName ?? '').filter(Boolean))]
      const figures = { count: ofDay.length, totalFen: total, unpaidFen: total - paid }
      return { date, ...figures, places, state: wages.length ? dayState(total, paid) : 'settled' }
    })
    .sort((a, b) => b.date.localeCompare(a.date))
}

export const dayOrDash = (date?: string) => shortDayText(date) || '—'

const KINDS: Record<string, string> = { overtime: '加班', penalty: '罚款' }

function recordKind({ recordType, settlementMode }: PlaceLedgerRecord): string {
  if (recordType === 'normal') return settlementMode === 'hourly' ? '小时工' : ''
  return KINDS[recordType] ?? ''
}

/** The record's key in `SETTLED`; records paid on the day of work have a state of their own. */
export const recordState = (record: PlaceLedgerRecord) =>
  Number(record.paidOnWorkday) === 1 ? 'onTheDay' : settledViewOf(record.settledView)

const daysWorked = ({ dayCount }: PlaceLedgerRecord) => (dayCount == null ? '折算 —' : `折算 ${dayCount} 天`)

/** What a record's amount is based on: kind of work, rate, hours and days. */
export const recordChips = (record: PlaceLedgerRecord) =>
  [
    record.workContent,
    recordKind(record),
    record.settlementMode === 'daily' && record.rateCents && `一天工资 ${fenText(record.rateCents)}`,
    record.settlementMode === 'hourly' && record.workHours && `工时 ${record.workHours} 小时`,
    daysWorked(record),
  ].filter((chip): chip is string => Boolean(chip))

export const recordAriaLabel = (record: PlaceLedgerRecord) =>
  [
    dayOrDash(record.workDate),
    record.workTime?.slice(0, 5),
    record.workContent,
    `应得 ${fenText(record.amountCents)}`,
    `已收 ${fenText(record.paidCents)}`,
    `未收 ${fenText(record.unpaidCents)}`,
    daysWorked(record),
    SETTLED[recordState(record)]![0],
  ]
    .filter(Boolean)
    .join('，')

/** Three texts: the earned, the paid and the unpaid amount. */
export const placeAmounts = ({ earnedCents, paidCents, unpaidCents }: PlaceLedgerGroup) => [
  `应得 ${fenText(earnedCents)}`,
  `已收 ${fenText(paidCents)}`,
  `未收 ${fenText(unpaidCents)}`,
]

export const placeAriaLabel = (group: PlaceLedgerGroup) =>
  [
    group.name,
    SETTLED[settledViewOf(group.settledView)]![0],
    `${group.recordCount} 笔`,
    `出勤 ${group.actualWorkDateCount} 天`,
    ...placeAmounts(group),
  ].join('，')
