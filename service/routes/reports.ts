import type { IndependentWorkRecord } from '../../src/core/model/independent'
import type {
  DailyReport,
  MonthlySummaryRow,
  MonthlyTrendRow,
  RecordsReport,
} from '../../src/core/model/independentReports'
import { inKilograms } from '../../src/core/format/measures'
import type { Api, ApiRequest } from '../api'
import { daysOfMonth, lastMonths } from '../clock'
import type { AllFields } from '../database'
import { daysWorked, earningsIn, type Earning, type EarningKind } from '../earnings'
import { wagesOf } from './book'
import { requestedDay, requestedMonth, sum, roundQuantity, yuan } from '../fields'
import { paged } from '../resource'
import { describeRecords, recordsOf, unitOf, type WorkRecord } from '../workBook'

/** Reports list penalties next to the wages, but don't deduct them. */
type Line = Omit<Earning, 'kind'> & { kind: EarningKind | 'penalty' }

function linesOf({ db, user }: ApiRequest, month = ''): Line[] {
  const penalties = recordsOf(db, user.id, month).filter(({ record_type: type }) => type === 'penalty')
  return [
    ...wagesOf(db, user, month).filter(({ fen }) => fen),
    ...penalties.map((record) => ({
      kind: 'penalty' as const,
      day: record.work_date,
      fen: record.amount_cents,
      record,
    })),
  ]
}
const wages = (lines: Line[]) => sum(lines, ({ kind, fen }) => (kind === 'penalty' ? 0 : fen)) / 100
const on = (lines: Line[], period: string) => lines.filter(({ day }) => day.startsWith(period))

const NAMES: Record<Exclude<Line['kind'], 'piece' | 'dailyHourly' | 'factory'>, string> = {
  attendance: '打卡工资',
  overtime: '加班',
  fixed: '固定工资',
  monthlyReported: '月薪',
  bonus: '奖金',
  penalty: '罚款',
}
/** Types for which clients have their own labels, by name. Clients show other names as they are. */
const TYPES = new Map([
  ['加班', 'overtime'],
  ['小时工', 'hourly'],
  ['罚款', 'penalty'],
])

function nameOf({ kind, record, factory }: Line) {
  if (kind === 'factory') return `${factory}工资`
  if (kind === 'piece') return record!.product_name ?? '计件'
  if (kind === 'dailyHourly') return record!.settlement_mode === 'hourly' ? '小时工' : '日工'
  return NAMES[kind]
}

/** The month by product, price and unit, or by kind of pay, highest amount first. */
function monthSummary(request: ApiRequest): AllFields<MonthlySummaryRow>[] {
  const groups = new Map<string, Line[]>()
  for (const line of linesOf(request, requestedMonth(request.query))) {
    const { unit_price_snapshot: price = '', unit = '' } = line.record ?? {}
    const key = `${nameOf(line)} ${price} ${unit}`
    groups.set(key, [...(groups.get(key) ?? []), line])
  }
  const rows = [...groups.values()].map((lines) => {
    const [name, piece] = [nameOf(lines[0]!), lines[0]!.kind === 'piece' ? lines[0]!.record : undefined]
    return {
      product_id: piece?.product_id,
      product_name: name,
      unit: piece && unitOf(piece),
      price: piece?.unit_price_snapshot,
      total_quantity: roundQuantity(sum(lines, ({ record }) => record?.net_weight ?? record?.quantity ?? 0)),
      total_net_weight: roundQuantity(sum(lines, ({ record }) => record?.net_weight ?? 0)),
      total_amount: sum(lines, ({ fen }) => fen) / 100,
      record_type: lines[0]!.kind === 'factory' ? 'factory' : (TYPES.get(name) ?? name),
      cnt: lines.length,
    }
  })
  return rows.sort((a, b) => b.total_amount - a.total_amount)
}

/** Wages of the last six months, oldest first. */
function trend(request: ApiRequest): AllFields<MonthlyTrendRow>[] {
  const lines = linesOf(request)
  return lastMonths(6).map((month) => ({ month, total_amount: wages(on(lines, month)) }))
}

/** Each day of the month, including days without work, and the totals. */
function dayRows(request: ApiRequest): AllFields<DailyReport> {
  const month = requestedMonth(request.query)
  const lines = linesOf(request, month)
  const records = recordsOf(request.db, request.user.id, month).filter(
    ({ record_type: type }) => type !== 'leave',
  )
  const withoutRecord = lines.filter(({ record }) => !record)
  const figures = (period: string) => {
    const entries = records.filter(({ work_date: day }) => day.startsWith(period))
    const weight = (field: 'net_weight' | 'gross_weight' | 'tare_weight') =>
      roundQuantity(sum(entries, (record) => inKilograms(record[field] ?? 0, record.unit)))
    return {
      submission_count: entries.length + on(withoutRecord, period).length,
      total_amount: wages(on(lines, period)),
      total_quantity: roundQuantity(sum(entries, ({ quantity }) => quantity ?? 0)),
      net_weight: weight('net_weight'),
      gross_weight: weight('gross_weight'),
      tare_weight: weight('tare_weight'),
    }
  }
  const days = daysOfMonth(month).map((day) => ({ work_date: day, ...figures(day) }))
  return {
    days,
    totals: { ...figures(month), work_days: daysWorked(wagesOf(request.db, request.user, month)) },
  }
}

/** Wages without a record, such as those for marked days, in the form of a record. */
const asRecord = ({ day, fen, ...earning }: Earning, index: number) =>
  ({
    id: -index - 1,
    record_type: 'auto_generated',
    pricing_mode: 'fixed',
    product_name: nameOf({ day, fen, ...earning }),
    work_date: day,
    amount: yuan(fen),
    amount_cents: fen,
    // Payments are only registered for actual records.
    paid_cents: 0,
    unpaid_cents: 0,
    place_name: null,
    place_kind: null,
  }) satisfies IndependentWorkRecord

/** Records of a day or month and its other wages, latest first. They add up to the total. */
function entries({ db, user, query }: ApiRequest, period: string): RecordsReport & { total: number } {
  const wagesWithoutRecord = earningsIn(wagesOf(db, user, period.slice(0, 7)), period).filter(
    ({ fen, record }) => fen && !record,
  )
  const records: WorkRecord[] = recordsOf(db, user.id, period)
  const rows = [...describeRecords(db, user.id, records), ...wagesWithoutRecord.map(asRecord)]
  const { list, total } = paged(
    rows.sort((a, b) => b.work_date.localeCompare(a.work_date)),
    query,
  )
  return { records: list, total }
}

/** The endpoint for reports on an independent worker's wages: of a day, a month, or the last six months. */
export function addWageReportRoutes(api: Api) {
  api.get('/independent/reports', (request) => {
    switch (request.query.type) {
      case 'monthly':
        return trend(request)
      case 'daily':
        return dayRows(request)
      case 'detail':
        return entries(request, requestedDay(request.query.date))
      case 'month_detail':
        return entries(request, requestedMonth(request.query))
      default:
        return monthSummary(request)
    }
  })
}
