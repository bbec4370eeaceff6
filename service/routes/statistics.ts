/*
 * Works out an independent worker's wages and output for today, a month or a year. The handlers
 * load earnings through `wagesOf` for a month or a whole year, cut them down to a day or month
 * with `earningsIn`, and add them up with `total`. Sums stay in fen until the response is built,
 * where they become yuan text or a number divided by 100. Output is worked out separately from the
 * work records, by `todaysOutput`.
 */
import type {
  DailyWages,
  IndependentStats,
  MonthlyWages,
  WorkbenchSummary,
} from '../../src/core/model/independent'
import type { Api, ApiRequest } from '../api'
import type { AllFields } from '../database'
import { ledgerEntriesOf, figuresOf, wagesOf } from './book'
import { addDays, daysOfMonth, monthOf, today } from '../clock'
import { averageDay, daysWorked, earningsIn, type EarningKind, total } from '../earnings'
import { requestedMonth, sum, roundQuantity, yuan } from '../fields'
import { owedByFormer } from './factory/pay/pastPay'
import { isPiece, recordsOf, workDone, type WorkRecord } from '../workBook'

/**
 * Indexed by `getDay()`, so it must start with Sunday, which is 0.
 */
const WEEKDAYS = '日一二三四五六'

/** The wages of a day. Only its month is read, because the ledger grows every year. */
const dayWage = ({ db, user }: ApiRequest, day: string, ofMonth = wagesOf(db, user, monthOf(day))) =>
  total(earningsIn(ofMonth, day))

/**
 * Today's output in one line. Pieces and kilograms can't be added up, so only the most frequent unit is;
 * other output is listed before it with its own quantity.
 */
function todaysOutput(records: WorkRecord[]) {
  const outputs = records.map(workDone)
  const entriesOf = (unit: string) => outputs.filter((one) => one.unit === unit).length
  // Counts records, not quantities: two records in 件 outweigh one of 500 kilograms. On a tie the
  // unit that comes first in the records wins, because the sort is stable. Without records it's 件.
  const unit = outputs.map((one) => one.unit).sort((a, b) => entriesOf(b) - entriesOf(a))[0] ?? '件'
  const quantities = new Map<string, { name: string; quantity: number; unit: string }>()
  for (const one of outputs) {
    // The unit is part of the key, so a product recorded in two units stays two entries and unlike
    // quantities aren't added.
    const key = `${one.name} ${one.unit}`
    quantities.set(key, { ...one, quantity: one.quantity + (quantities.get(key)?.quantity ?? 0) })
  }
  // Several records of daily work still make one day.
  const all = [...quantities.values()].map((one) =>
    one.unit === '天' ? { ...one, quantity: Math.min(1, one.quantity) } : one,
  )
  // Records of 螺丝 100件, 螺丝 50件 and 搬运 3公斤 give "搬运 3公斤、螺丝" with quantity 150 and unit 件.
  const names = [
    ...all
      .filter((one) => one.unit !== unit)
      .map((one) => `${one.name} ${roundQuantity(one.quantity)}${one.unit}`),
    ...all.filter((one) => one.unit === unit).map((one) => one.name),
  ]
  const quantity = roundQuantity(sum(all, (one) => (one.unit === unit ? one.quantity : 0)))
  return { today_products: names.join('、'), today_qty: quantity, today_quantity: quantity, today_unit: unit }
}

function statistics(request: ApiRequest): AllFields<IndependentStats, 'degraded'> {
  const { db, user, query } = request
  const month = requestedMonth(query)
  const earnings = wagesOf(db, user, month)
  const ofKind = (...kinds: EarningKind[]) => total(earnings.filter(({ kind }) => kinds.includes(kind))) / 100
  // Earnings already loaded are reused if the day lies in the requested month. Otherwise
  // `undefined` makes `dayWage` load the day's own month, as for yesterday on the first of a
  // month.
  const wageOn = (day: string) => yuan(dayWage(request, day, monthOf(day) === month ? earnings : undefined))
  const todays = recordsOf(db, user.id, today()).filter(({ record_type: type }) => type !== 'leave')
  return {
    today_amount: wageOn(today()),
    yesterday_amount: wageOn(addDays(today(), -1)),
    month_amount: yuan(total(earnings)),
    avg_daily: yuan(averageDay(earnings)),
    month_bonus: ofKind('bonus').toFixed(2),
    work_days: daysWorked(earnings),
    today_count: todays.length,
    today_records: todays.length,
    ...todaysOutput(todays),
    breakdown: {
      attendance: ofKind('attendance'),
      piece: ofKind('piece'),
      dailyHourly: ofKind('dailyHourly'),
      overtime: ofKind('overtime'),
      fixed: ofKind('fixed'),
      monthlyReported: ofKind('monthlyReported'),
      bonus: ofKind('bonus'),
      factory: ofKind('factory'),
      total: total(earnings) / 100,
      side_income: figuresOf(ledgerEntriesOf(db, user, month)).side,
    },
    pending_amount: total(earnings.filter(({ record }) => record)) / 100,
    piece_amount: ofKind('piece'),
    fixed_amount: ofKind('dailyHourly', 'fixed', 'monthlyReported', 'attendance'),
    factory_owed: owedByFormer(request),
  }
}

function dailyWages({ db, user, query }: ApiRequest): AllFields<DailyWages> {
  const month = requestedMonth(query)
  const earnings = wagesOf(db, user, month)
  const days = daysOfMonth(month).map((date, index) => {
    // A date with a time but no zone is read as local time, so the weekday fits the date. The bare
    // date would be read as UTC and could fall on the day before.
    const weekday = new Date(`${date}T00:00:00`).getDay()
    return {
      day: index + 1,
      weekday: WEEKDAYS[weekday],
      is_weekend: weekday % 6 === 0,
      amount: yuan(total(earningsIn(earnings, date))),
    }
  })
  return { year: Number(month.slice(0, 4)), month: Number(month.slice(5)), days }
}

function monthlyWages({ db, user, query }: ApiRequest): AllFields<MonthlyWages> {
  // A missing, zero or unreadable year means the current one.
  const year = Number(query.year) || Number(today().slice(0, 4))
  const earnings = wagesOf(db, user, String(year))
  const months = Array.from({ length: 12 }, (_, index) => {
    const ofMonth = earningsIn(earnings, `${year}-${String(index + 1).padStart(2, '0')}`)
    return {
      month: index + 1,
      month_name: `${index + 1}月`,
      work_days: daysWorked(ofMonth),
      fen: total(ofMonth),
    }
  })
  // The year's total adds up fen, not the converted amounts; `fen` itself is left out of the
  // response.
  return {
    year,
    months: months.map(({ fen, ...month }) => ({ ...month, amount: yuan(fen) })),
    year_total: yuan(sum(months, ({ fen }) => fen)),
    year_days: sum(months, (month) => month.work_days),
  }
}

/**
 * Leave and other special records keep their own type; a normal record that isn't piece work is
 * named by how it's settled.
 */
const actionType = (record: WorkRecord) =>
  record.record_type !== 'normal'
    ? record.record_type
    : isPiece(record)
      ? 'production'
      : record.settlement_mode

/** Today's figures and the latest records. */
function workbench(request: ApiRequest): AllFields<WorkbenchSummary> {
  const { db, user } = request
  // The first eight of these are shown as the latest, so the list must come newest first.
  const records = recordsOf(db, user.id)
  const todays = records.filter(({ work_date: day }) => day === today())
  // The quantity covers piece records alone, while `statistics` counts other work too, so the two
  // figures for today can differ.
  return {
    today_quantity: todaysOutput(todays.filter(isPiece)).today_quantity,
    today_amount: yuan(dayWage(request, today())),
    today_hours: roundQuantity(sum(todays, (record) => record.work_hours ?? 0)),
    recent_records: records.slice(0, 8).map((record) => {
      const { name, quantity, unit } = workDone(record)
      const isLeave = record.record_type === 'leave'
      return {
        id: record.id,
        type: actionType(record),
        content: isLeave ? (record.work_content ?? '请假') : `${name} ${quantity}${unit}`,
        time: record.work_time?.replace('T', ' ') ?? record.work_date,
      }
    }),
  }
}

/** Endpoints for an independent worker's wages by day, month and year, and for today's figures. */
export function addStatisticsRoutes(api: Api) {
  api.get('/independent/stats', statistics)
  api.get('/independent/daily-wages', dailyWages)
  api.get('/independent/monthly-wages', monthlyWages)
  api.get('/independent/dashboard', workbench)
}
