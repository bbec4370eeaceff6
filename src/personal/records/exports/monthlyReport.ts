/*
 * Turns one month's figures into a workbook of three to five sheets and leaves the progress and
 * result messages to `exportFile`. `exportMonthlyReport` first reloads the daily report, then
 * requests the month's single records, and passes both with the caller's input to `buildWorkbook`.
 * The row builders return plain arrays with the header first, while `buildWorkbook` sets widths
 * and number formats by column position. A column that is added or moved in a builder therefore
 * needs the same change there. `isFixed` switches the layout of the daily and pay sheets.
 */
import { independentApi } from '@/core/api/independent'
import { weekdayLabel } from '@/core/format/dates'
import { inKilograms } from '@/core/format/measures'
import { centsToYuan, sumFen, sumYuan } from '@/core/format/money'
import { groupBy } from '@/core/groupBy'
import { readList } from '@/core/http/readList'
import type { IndependentWorkRecord } from '@/core/model/independent'
import type {
  DailyReport,
  DayFigures,
  MonthlySummaryRow,
  MonthlyTrendRow,
} from '@/core/model/independentReports'
import type { UserInfo } from '@/core/model/user'
import { addStyledSheet, createWorkbook, saveWorkbook } from '@/ui/exports/workbook'
import { exportFile } from '@/ui/exports/exportFile'
import {
  cellNumber2,
  cellPrice,
  exportFileName,
  exportUserLines,
  MONEY_NUMBER_FORMAT,
  PRICE_NUMBER_FORMAT,
} from '../exportFields'
import {
  EXPORT_SETTLED,
  isPaidIndividually,
  NO_PLACE,
  recordKindLabel,
  recordPlaceName,
  recordSettlementLabel,
  wagesOf,
} from '../recordFields'

export interface MonthlyReportExportInput {
  /** Whether the month was paid by time rather than by the piece. */
  isFixed: boolean
  summary: readonly MonthlySummaryRow[]
  monthlyTrend: readonly MonthlyTrendRow[]
  /**
   * Printed as the month's total on the pay sheet as it is given; it is not added up again from
   * the rows.
   */
  totalAmount: number
  currentYear: number
  /**
   * Printed directly before 月, so January is 1. Must name the same month as `currentMonthKey`,
   * which goes into the file name while year and month select the records.
   */
  currentMonth: number
  /** YYYY-MM */
  currentMonthKey: string
  /** Loads the daily report again, so that the workbook has current figures. */
  refreshDaily: () => Promise<DailyReport>
  /**
   * Used only for time pay when there are no single records and the rows come from `summary`.
   */
  summaryTypeLabel: (type: string | undefined) => string
  userInfo: UserInfo | null
}

type Records = readonly IndependentWorkRecord[]

/**
 * Reads an amount that may be a string or missing: '12.5' gives 12.5, while undefined, null, ''
 * and unreadable text give 0, so a sum can't turn into NaN.
 */
const yuanOf = (value: unknown) => Number(value) || 0
const totalOf = (records: Records) => sumYuan(records.map(({ amount }) => amount))

/**
 * Maps column positions, counted from 0, to the money format: `moneyIn(3, 4)` formats the fourth
 * and fifth columns.
 */
const moneyIn = (...columns: number[]) =>
  Object.fromEntries(columns.map((column) => [column, MONEY_NUMBER_FORMAT]))

/** Header, each day's figures with the wages earned up to that day, and the total. */
export function buildDailySummaryRows({ days, totals }: DailyReport, isFixed: boolean) {
  // The four measured columns must be present or absent both here and in `figuresOf`, or the
  // figures slip under the wrong headers. Time pay has five columns, piecework nine.
  const measured = isFixed ? [] : ['毛重(kg)', '皮重(kg)', '净重(kg)', '数量']
  const header = ['日期', '星期', '上报次数', ...measured, '当日金额(元)', '累计金额(元)']
  const figuresOf = (day: DayFigures) =>
    [
      day.submission_count ?? 0,
      ...(isFixed ? [] : [day.gross_weight, day.tare_weight, day.net_weight, day.total_quantity]),
      day.total_amount,
    ].map(cellNumber2)

  // Runs along with `map`, so the cumulative column follows the order of `days`. Daily amounts of
  // 100, nothing and 50 give 100, a blank and 150.
  let earned = 0
  const rows = days.map((day) => {
    const date = [day.work_date, weekdayLabel(day.work_date)]
    // A day with neither submissions nor an amount keeps its date and weekday, and the other cells
    // are blank instead of zero. A missing count is treated like 0, but a day with an amount and
    // no count is still listed.
    if (!(day.submission_count > 0) && !yuanOf(day.total_amount))
      return [...date, ...header.slice(date.length).map(() => '')]
    earned += yuanOf(day.total_amount)
    return [...date, ...figuresOf(day), cellNumber2(earned)]
  })
  // Without any days there is only the header and no total. The total row reuses `figuresOf` to
  // stay aligned with the days; its last cell is empty because the cumulative column has no sum.
  return rows.length ? [header, ...rows, ['合计', '', ...figuresOf(totals), '']] : [header]
}

/** A note for the total if penalties are listed above it, because it doesn't include them. */
const penaltyNote = (rows: readonly { record_type?: string }[]) =>
  rows.some(({ record_type }) => record_type === 'penalty') ? ['罚款只做记录，不抵扣工资'] : []

/** Generated records, such as bonuses, are listed by their own name, as on the page. */
const kindOfPay = (record: IndependentWorkRecord) =>
  (record.record_type === 'auto_generated' && record.product_name) || recordKindLabel(record)

/**
 * The month's wages by product or, if paid by time, by kind of pay. Kinds of pay are summed from `records` or,
 * if there are none, taken from `summary`.
 */
export function buildPaySummaryRows(
  {
    isFixed,
    summary,
    totalAmount,
    summaryTypeLabel,
  }: Pick<MonthlyReportExportInput, 'isFixed' | 'summary' | 'totalAmount' | 'summaryTypeLabel'>,
  records: Records,
) {
  const total = cellNumber2(totalAmount)
  if (!isFixed) {
    // Each row is converted to kilograms by its own unit before adding, since the units may
    // differ. If the sum is 0, the weight row is left out.
    const weight = summary.reduce((sum, row) => sum + inKilograms(yuanOf(row.total_net_weight), row.unit), 0)
    return [
      ['产品名', '数量', '单位', '单价(元)', '金额(元)'],
      ...summary.map((row) => [
        row.product_name,
        cellNumber2(row.total_quantity || ''),
        row.unit,
        cellPrice(row.price),
        cellNumber2(row.total_amount),
      ]),
      ...(weight ? [['重量总计', cellNumber2(weight), 'kg', '', '']] : []),
      ['本月合计', '', '', '', total, ...penaltyNote(summary)],
    ]
  }
  // Each group becomes one row with its number of records and their summed amount. The penalty
  // note below looks at the same source as the rows, either `records` or `summary`.
  const kinds = groupBy(records, kindOfPay)
  return [
    ['类型', '次数', '金额(元)'],
    ...(records.length
      ? [...kinds].map(([kind, ofKind]) => [kind, ofKind.length, totalOf(ofKind)])
      : summary.map((row) => [
          summaryTypeLabel(row.record_type),
          cellNumber2(row.cnt),
          cellNumber2(row.total_amount),
        ])),
    ['本月合计', '', total, ...penaltyNote(records.length ? records : summary)],
  ]
}

export const buildMonthlyTrendRows = (trend: readonly MonthlyTrendRow[]) => [
  ['月份', '金额(元)'],
  ...trend.map(({ month, total_amount }) => [month, cellNumber2(total_amount)]),
]

/** Earned, paid and unpaid amounts by day, latest first. A day's work without a place has a row of its own. */
export function buildDaySettlementRows(records: Records) {
  // Records without a date are grouped under '' and dropped by the next step. Comparing the days
  // as strings puts the latest first as long as they are written year first.
  const days = [...groupBy(records.filter(isPaidIndividually), ({ work_date }) => work_date ?? '')]
    .filter(([day]) => day)
    .sort(([one], [other]) => (one < other ? 1 : -1))
    .flatMap(([day, ofDay]) => {
      // A day with both kinds gives two rows, the one with places first; the filter below drops
      // whichever half is empty.
      const ofPlaces = ofDay.filter((record) => recordPlaceName(record) !== NO_PLACE)
      const others = ofDay.filter((record) => recordPlaceName(record) === NO_PLACE)
      return [ofPlaces, others].filter(({ length }) => length).map((entries) => ({ day, entries }))
    })
    .map(({ day, entries }) => {
      const billed = sumFen(entries.map(({ amount }) => amount))
      const paid = entries.reduce((fen, { paid_cents }) => fen + (paid_cents ?? 0), 0)
      const places = new Set(entries.map(recordPlaceName))
      // With 10000 fen billed, 10000 paid is settled, 4000 is partial and 0 is unsettled. Nothing
      // billed and nothing paid counts as unsettled, because settled needs a billed amount above
      // 0.
      const settled = billed > 0 && billed <= paid ? 'settled' : paid > 0 ? 'partial' : 'unsettled'
      return {
        day,
        places: [...places].join('、'),
        count: entries.length,
        billed,
        paid,
        settled,
      } as const
    })
  // Sums stay in fen until the cells are written, so yuan fractions don't add up rounding errors.
  const billed = days.reduce((sum, day) => sum + day.billed, 0)
  const paid = days.reduce((sum, day) => sum + day.paid, 0)
  return [
    ['日期', '工地/工厂', '笔数', '金额(元)', '已收(元)', '未收(元)', '状态'],
    ...days.map((day) => [
      day.day,
      day.places,
      day.count,
      centsToYuan(day.billed),
      centsToYuan(day.paid),
      centsToYuan(day.billed - day.paid),
      EXPORT_SETTLED[day.settled],
    ]),
    ['合计', '', '', centsToYuan(billed), '', centsToYuan(billed - paid), ''],
  ]
}

/** Header, every record with its quantity, weights, price and settlement, and the total. */
export function buildRecordFlowRows(records: Records) {
  const header = [
    '日期',
    '时间',
    '工地/工厂',
    '产品/类型',
    '工作内容',
    '计价方式',
    '数量',
    '毛重(kg)',
    '皮重(kg)',
    '净重(kg)',
    '单价(元)',
    '金额(元)',
    '结算状态',
  ]
  // The total row has its label, ten blanks and then the wages, which puts them under 金额, the
  // twelfth column; changing the columns before it means changing that 10. Empty weights skip the
  // conversion, so that a missing weight isn't turned into 0. Records with a fixed price mode show
  // no unit price.
  return [
    header,
    ...records.map((record) => [
      record.work_date,
      record.production_time,
      recordPlaceName(record),
      record.product_name,
      record.work_content,
      recordKindLabel(record),
      cellNumber2(record.quantity),
      ...[record.gross_weight, record.tare_weight, record.net_weight].map((weight) =>
        cellNumber2(weight && inKilograms(Number(weight), record.unit)),
      ),
      record.pricing_mode === 'fixed' ? '' : cellPrice(record.unit_price),
      cellNumber2(record.amount),
      recordSettlementLabel(record),
    ]),
    ['合计', ...Array<string>(10).fill(''), cellNumber2(wagesOf(records)), ...penaltyNote(records)],
  ]
}

function buildWorkbook(input: MonthlyReportExportInput, daily: DailyReport, records: Records) {
  const { isFixed, userInfo, currentYear, currentMonth } = input
  const workbook = createWorkbook()

  // Kept in a variable because the position of the last row, the total, is needed for `boldRows`.
  const days = buildDailySummaryRows(daily, isFixed)
  addStyledSheet(workbook, '每日汇总', days, {
    title: 'Kelvra · 个人月报表',
    meta: [
      ...exportUserLines(userInfo),
      `统计月份：${currentYear}年${currentMonth}月`,
      `导出时间：${new Date().toLocaleString('zh-CN', { hourCycle: 'h23' })}`,
    ],
    widths: isFixed ? [12, 8, 12, 14, 14] : [12, 8, 10, 12, 12, 12, 10, 14, 14],
    numFmt: isFixed ? moneyIn(3, 4) : moneyIn(3, 4, 5, 6, 7, 8),
    boldRows: [days.length - 1],
    freezeHeader: true,
  })

  // The last width, 26, belongs to no header: it makes room for the penalty note, which stands to
  // the right of the total.
  const pay = buildPaySummaryRows(input, records)
  addStyledSheet(workbook, isFixed ? '工资明细' : '产品汇总', pay, {
    widths: isFixed ? [20, 12, 16, 26] : [20, 12, 8, 12, 16, 26],
    numFmt: isFixed
      ? { 1: '#,##0', ...moneyIn(2) }
      : { 1: '#,##0.##', 3: PRICE_NUMBER_FORMAT, ...moneyIn(4) },
    boldRows: [pay.length - 1],
    freezeHeader: true,
  })
  addStyledSheet(workbook, '月度趋势', buildMonthlyTrendRows(input.monthlyTrend), {
    widths: [12, 16],
    numFmt: moneyIn(1),
    freezeHeader: true,
  })
  // The remaining two sheets need single records, so the workbook ends here if the month has none
  // or they couldn't be loaded.
  if (!records.length) return workbook

  addStyledSheet(workbook, '按天汇总', buildDaySettlementRows(records), {
    widths: [12, 24, 8, 12, 12, 12, 12],
    numFmt: moneyIn(3, 4, 5),
    freezeHeader: true,
  })
  addStyledSheet(workbook, '流水明细', buildRecordFlowRows(records), {
    widths: [12, 20, 18, 16, 14, 10, 10, 12, 12, 12, 10, 12, 12],
    freezeHeader: true,
  })
  return workbook
}

/**
 * Saves the monthly report as a workbook, and shows the result or error. If the single records can't be
 * loaded, their sheets are left out.
 */
export function exportMonthlyReport(input: MonthlyReportExportInput): Promise<void> {
  const { currentYear: year, currentMonth: month, currentMonthKey, userInfo } = input
  async function save() {
    // Not caught here: if the daily report can't be loaded, `save` rejects and no workbook is
    // built.
    const daily = await input.refreshDaily()
    // A failed request becomes an empty list, which also makes the time pay sheet fall back to
    // `summary`. The second handler covers only the request; an error thrown while reading the
    // response still rejects `save`.
    const records = await independentApi.getReportMonthDetail({ year, month }).then(
      (response) => readList<IndependentWorkRecord>(response),
      (failure: unknown) => {
        console.warn('整月流水加载失败，仅导出汇总', failure)
        return []
      },
    )
    const workbook = buildWorkbook(input, daily, records)
    return saveWorkbook(workbook, exportFileName('月报表', userInfo, currentMonthKey))
  }
  return exportFile(save, '正在生成月报表', '导出成功')
}
