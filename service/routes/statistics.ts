import type { Api, Ask } from '../api'
import { addDays, daysOfMonth, today } from '../clock'
import { monthAsked, sum, text, tidy, yuan } from '../fields'
import {
  type Earning,
  type EarningKind,
  type WorkRecord,
  averageDay,
  daysWorked,
  describeRecords,
  earningsOf,
  isPiece,
  recordsOf,
  total,
} from '../workBook'

const WEEKDAYS = '日一二三四五六'
const amountOn = (earnings: Earning[], day: string) =>
  total(earnings.filter((earning) => earning.day === day))

/** What one entry says on the home screen: "法兰钻孔 120件", "小时工 3小时". */
function output(record: WorkRecord) {
  if (isPiece(record))
    return {
      name: record.product_name ?? '',
      quantity: record.net_weight ?? record.quantity ?? 0,
      unit: record.unit ?? '件',
    }
  if (record.record_type === 'overtime') return { name: '加班', quantity: 1, unit: '笔' }
  if (record.record_type === 'penalty') return { name: '罚款', quantity: 1, unit: '笔' }
  if (record.settlement_mode === 'hourly')
    return { name: '小时工', quantity: record.work_hours ?? 0, unit: '小时' }
  if (record.settlement_mode === 'daily')
    return { name: '日工', quantity: record.day_work_ratio ?? 1, unit: '天' }
  return { name: '月薪', quantity: 1, unit: '笔' }
}

/**
 * Today's output in one line. Pieces and kilograms don't add up, so only the unit with the most entries is summed;
 * whatever is counted differently stands before it with its own quantity.
 */
function todaysOutput(records: WorkRecord[]) {
  const outputs = records.map(output)
  const entriesOf = (unit: string) => outputs.filter((one) => one.unit === unit).length
  const unit = outputs.map((one) => one.unit).sort((a, b) => entriesOf(b) - entriesOf(a))[0] ?? '件'
  const quantities = new Map<string, { name: string; quantity: number; unit: string }>()
  for (const one of outputs) {
    const key = `${one.name} ${one.unit}`
    quantities.set(key, { ...one, quantity: one.quantity + (quantities.get(key)?.quantity ?? 0) })
  }
  const all = [...quantities.values()]
  const names = [
    ...all.filter((one) => one.unit !== unit).map((one) => `${one.name} ${tidy(one.quantity)}${one.unit}`),
    ...all.filter((one) => one.unit === unit).map((one) => one.name),
  ]
  const quantity = tidy(sum(all, (one) => (one.unit === unit ? one.quantity : 0)))
  return { today_products: names.join('、'), today_qty: quantity, today_quantity: quantity, today_unit: unit }
}

const KINDS: EarningKind[] = [
  'attendance',
  'piece',
  'dailyHourly',
  'overtime',
  'fixed',
  'monthlyReported',
  'bonus',
]

function statistics({ db, user, query }: Ask) {
  const month = monthAsked(query)
  const earnings = earningsOf(db, user, month)
  const ofKind = (...kinds: EarningKind[]) => total(earnings.filter(({ kind }) => kinds.includes(kind)))
  const [day, dayBefore] = [today(), addDays(today(), -1)]
  const recent =
    month === day.slice(0, 7) && month === dayBefore.slice(0, 7) ? earnings : earningsOf(db, user)
  const todays = recordsOf(db, user.id, day).filter(({ record_type: type }) => type !== 'leave')
  return {
    today_amount: yuan(amountOn(recent, day)),
    yesterday_amount: yuan(amountOn(recent, dayBefore)),
    month_amount: yuan(total(earnings)),
    avg_daily: yuan(averageDay(earnings)),
    month_bonus: yuan(ofKind('bonus')),
    work_days: daysWorked(earnings),
    today_count: todays.length,
    today_records: todays.length,
    ...todaysOutput(todays),
    breakdown: {
      ...Object.fromEntries(KINDS.map((kind) => [kind, ofKind(kind) / 100])),
      total: total(earnings) / 100,
      side_income: 0,
    },
    pending_amount: total(earnings.filter(({ record }) => record)) / 100,
    piece_amount: ofKind('piece') / 100,
    fixed_amount: ofKind('dailyHourly', 'fixed', 'monthlyReported', 'attendance') / 100,
  }
}

function dailyWages({ db, user, query }: Ask) {
  const month = monthAsked(query)
  const earnings = earningsOf(db, user, month)
  const days = daysOfMonth(month).map((date, index) => {
    const weekday = new Date(`${date}T00:00:00`).getDay()
    return {
      day: index + 1,
      weekday: WEEKDAYS[weekday],
      is_weekend: weekday % 6 === 0,
      amount: yuan(amountOn(earnings, date)),
    }
  })
  return { year: Number(month.slice(0, 4)), month: Number(month.slice(5)), days }
}

export function monthlyWages(earnings: Earning[], year: number) {
  const months = Array.from({ length: 12 }, (_, index) => {
    const key = `${year}-${String(index + 1).padStart(2, '0')}`
    const ofMonth = earnings.filter(({ month }) => month === key)
    return {
      month: index + 1,
      month_name: `${index + 1}月`,
      work_days: daysWorked(ofMonth),
      fen: total(ofMonth),
    }
  })
  return {
    year,
    months: months.map(({ fen, ...month }) => ({ ...month, amount: yuan(fen) })),
    year_total: yuan(sum(months, ({ fen }) => fen)),
    year_days: sum(months, (month) => month.work_days),
  }
}

const WAGE_LABELS: Record<EarningKind, string> = {
  attendance: '打卡工资',
  piece: '计件',
  dailyHourly: '日工',
  overtime: '加班',
  fixed: '固定工资',
  monthlyReported: '月薪',
  bonus: '奖金',
}

/** The month by product, and by kind of pay for what is not paid by the piece. The rows add up to the month. */
function monthSummary({ db, user, query }: Ask) {
  const rows = new Map<string, Earning[]>()
  for (const earning of earningsOf(db, user, monthAsked(query))) {
    const { kind, record } = earning
    const label =
      kind === 'piece'
        ? record!.product_name!
        : record?.settlement_mode === 'hourly'
          ? '小时工'
          : WAGE_LABELS[kind]
    rows.set(label, [...(rows.get(label) ?? []), earning])
  }
  return [...rows].map(([name, earnings]) => {
    const piece = earnings[0]!.kind === 'piece' ? earnings[0]!.record! : undefined
    return {
      product_id: piece?.product_id ?? null,
      product_name: name,
      unit: piece?.unit ?? null,
      price: piece?.unit_price_snapshot ?? null,
      total_quantity: tidy(sum(earnings, ({ record }) => record?.quantity ?? 0)),
      total_net_weight: tidy(sum(earnings, ({ record }) => record?.net_weight ?? 0)),
      total_amount: total(earnings) / 100,
      record_type: piece ? 'normal' : name,
      cnt: earnings.length,
    }
  })
}

/** The last six months, oldest first. */
function trend({ db, user }: Ask) {
  const earnings = earningsOf(db, user)
  const [year, month] = today().split('-').map(Number)
  return Array.from({ length: 6 }, (_, index) => {
    const first = new Date(year!, month! - 6 + index, 1)
    const key = `${first.getFullYear()}-${String(first.getMonth() + 1).padStart(2, '0')}`
    return { month: key, total_amount: total(earnings.filter((earning) => earning.month === key)) / 100 }
  })
}

function dayRows({ db, user, query }: Ask) {
  const month = monthAsked(query)
  const earnings = earningsOf(db, user, month)
  const records = recordsOf(db, user.id, month).filter(({ record_type: type }) => type !== 'leave')
  const figures = (ofDay: (day?: string) => boolean) => {
    const entries = records.filter((record) => ofDay(record.work_date))
    const figure = (field: 'quantity' | 'net_weight' | 'gross_weight' | 'tare_weight') =>
      tidy(sum(entries, (record) => record[field] ?? 0))
    return {
      submission_count: entries.length,
      total_amount: total(earnings.filter(({ day }) => ofDay(day))) / 100,
      total_quantity: figure('quantity'),
      net_weight: figure('net_weight'),
      gross_weight: figure('gross_weight'),
      tare_weight: figure('tare_weight'),
    }
  }
  const days = daysOfMonth(month)
    .map((date) => ({ work_date: date, ...figures((day) => day === date) }))
    .filter((row) => row.submission_count || row.total_amount)
  return { days, totals: figures((day) => day !== undefined) }
}

function report(ask: Ask) {
  const { db, user, query } = ask
  switch (query.type) {
    case 'monthly':
      return trend(ask)
    case 'daily':
      return dayRows(ask)
    case 'detail':
      return { records: describeRecords(db, user.id, recordsOf(db, user.id, text(query.date) || today())) }
    case 'month_detail':
      return { records: describeRecords(db, user.id, recordsOf(db, user.id, monthAsked(query))) }
    default:
      return monthSummary(ask)
  }
}

export function answerStatistics(api: Api) {
  api.get('/independent/stats', statistics)
  api.get('/independent/daily-wages', dailyWages)
  api.get('/independent/monthly-wages', ({ db, user, query }) =>
    monthlyWages(earningsOf(db, user), Number(query.year) || Number(today().slice(0, 4))),
  )
  api.get('/independent/dashboard', ({ db, user }) => {
    const records = recordsOf(db, user.id)
    const todays = records.filter(({ work_date: day }) => day === today())
    return {
      today_quantity: tidy(sum(todays, (record) => record.quantity ?? record.net_weight ?? 0)),
      today_amount: amountOn(earningsOf(db, user), today()) / 100,
      today_hours: tidy(sum(todays, (record) => record.work_hours ?? 0)),
      recent_records: records.slice(0, 5).map((record) => {
        const { name, quantity, unit } = output(record)
        const content =
          record.record_type === 'leave' ? (record.work_content ?? '请假') : `${name} ${quantity}${unit}`
        return {
          id: record.id,
          type: record.record_type,
          content,
          time: record.work_time ?? record.work_date,
        }
      }),
    }
  })
  api.get('/independent/reports', report)
}
