/*
 * Checks the two Excel exports on two levels. The row builders are called directly and compared as
 * arrays, while the export functions run through to a real workbook, which is caught at the mocked
 * `saveBlobFile` and read back. The toast in the document shows what the user is told. Mock and
 * document are shared by the tests, so both are reset before each one.
 */
import readExcelFile from 'read-excel-file/universal'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { independentApi } from '@/core/api/independent'
import type { IndependentWorkRecord } from '@/core/model/independent'
import type { DayFigures } from '@/core/model/independentReports'
import {
  buildDailySummaryRows,
  buildDaySettlementRows,
  buildPaySummaryRows,
  exportMonthlyReport,
  type MonthlyReportExportInput,
} from './monthlyReport'
import { exportRecordsExcel } from './recordList'

/**
 * `vi.mock` is moved above the imports, so the mock its factory uses has to be created by
 * `vi.hoisted`. It resolves to whether the file was saved.
 */
const saveBlobFile = vi.hoisted(() => vi.fn<(content: Blob, name: string) => Promise<boolean>>())
// The module's other exports stay real.
vi.mock('@/platform/device/files', async (original) => ({ ...(await original<object>()), saveBlobFile }))

/**
 * Only the fields that matter to a test are given; the ids are all 1 unless set.
 */
const entry = (values: Partial<IndependentWorkRecord>, id = 1) => ({ id, ...values })
const figures = (submission_count: number, total_amount: number): DayFigures => ({
  submission_count,
  total_amount,
  total_quantity: 0,
  gross_weight: 0,
  tare_weight: 0,
  net_weight: 0,
})
/**
 * Base input for the report, which tests spread and override. Amounts are partly text, as the
 * builders have to accept both.
 */
const report: MonthlyReportExportInput = {
  isFixed: true,
  summary: [{ record_type: 'normal', cnt: 2, total_amount: '300.00' }],
  monthlyTrend: [{ month: '2026-03', total_amount: '300.00' }],
  totalAmount: 300,
  currentYear: 2026,
  currentMonth: 3,
  currentMonthKey: '2026-03',
  refreshDaily: async () => ({
    days: [{ work_date: '2026-03-01', ...figures(1, 300) }],
    totals: figures(1, 300),
  }),
  summaryTypeLabel: () => '工资',
  userInfo: { name: '李 /龙' },
}
const toasted = () => document.querySelector('.toast')?.textContent

beforeEach(() => {
  // Removes the toast of the previous test, which `toasted` would otherwise find.
  document.body.replaceChildren()
  saveBlobFile.mockReset().mockResolvedValue(true)
})

describe('rows of the monthly report', () => {
  it('adds up the wages from day to day, and leaves free days empty', () => {
    // The running total goes 200, then 250. The day without submissions gets empty cells instead
    // of zeros, but keeps its date and weekday.
    const days = [figures(2, 200), figures(0, 0), figures(1, 50)]
    const dated = days.map((day, index) => ({ work_date: `2026-03-0${index + 1}`, ...day }))
    expect(buildDailySummaryRows({ days: dated, totals: figures(3, 250) }, true)).toEqual([
      ['日期', '星期', '上报次数', '当日金额(元)', '累计金额(元)'],
      ['2026-03-01', '周日', 2, 200, 200],
      ['2026-03-02', '周一', '', '', ''],
      ['2026-03-03', '周二', 1, 50, 250],
      ['合计', '', 3, 250, ''],
    ])
  })

  it("shows each day's places and payments, with work without a place in its own row", () => {
    // `paid_cents` is in fen and `amount` in yuan, so 20,000 settles the 200.00 in full. The entry
    // of 99 has no date and therefore appears in no row.
    const records = [
      entry({ work_date: '2026-03-01', amount: '200.00', paid_cents: 20_000 }),
      entry({ work_date: '2026-03-02', amount: 0.1, paid_cents: 5, place_name: '东城' }),
      entry({ work_date: '2026-03-02', amount: 0.2, place_name: '宏达' }),
      entry({ work_date: '2026-03-02', amount: 43.05 }),
      entry({ work_date: '2026-03-03', amount: 0 }),
      entry({ amount: 99 }),
      // Bonuses and penalties aren't paid by a place.
      entry({ work_date: '2026-03-02', record_type: 'auto_generated', amount: 500 }),
      entry({ work_date: '2026-03-02', record_type: 'penalty', amount: -50 }),
    ]
    // Days run from the latest to the earliest, and within a day the named places come before work
    // without one. 0.1 + 0.2 must come out as 0.3, of which 0.05 is paid, leaving 0.25. The total
    // still open is 0.25 + 43.05 = 43.3. A day worth 0 counts as unsettled.
    expect(buildDaySettlementRows(records).slice(1)).toEqual([
      ['2026-03-03', '未填归属', 1, 0, 0, 0, '未结清'],
      ['2026-03-02', '东城、宏达', 2, 0.3, 0.05, 0.25, '部分结算'],
      ['2026-03-02', '未填归属', 1, 43.05, 0, 43.05, '未结清'],
      ['2026-03-01', '未填归属', 1, 200, 200, 0, '已结清'],
      ['合计', '', '', 243.35, '', 43.3, ''],
    ])
  })

  it('lists wages by kind of pay, or by product with the total weight', () => {
    // The third entry has no amount: it raises the count of 日工 to 2 but adds nothing to the 200.
    // Generated entries are grouped by product name instead of by kind of pay.
    const records = [
      entry({ settlement_mode: 'daily', amount: 200 }),
      entry({ record_type: 'overtime', amount: '50.50' }),
      entry({ settlement_mode: 'daily' }),
      entry({ record_type: 'penalty', amount: -50 }),
      entry({ record_type: 'auto_generated', product_name: '打卡工资', amount: 100 }),
      entry({ record_type: 'auto_generated', product_name: '奖金', amount: 7 }),
    ]
    // The month's total is the report's own 300, not the sum of the rows above it, which would be
    // 307.5.
    expect(buildPaySummaryRows(report, records).slice(1)).toEqual([
      ['日工', 2, 200],
      ['加班', 1, 50.5],
      ['罚款', 1, -50],
      ['打卡工资', 1, 100],
      ['奖金', 1, 7],
      ['本月合计', '', 300, '罚款只做记录，不抵扣工资'],
    ])
    // Weights are added up in kg: 5 without a unit counts as kg, and 8 斤 are 4 kg, which gives 9.
    const summary = [
      { product_name: '螺丝', total_quantity: 5, price: '2.5', total_amount: 12.5, total_net_weight: 5 },
      { product_name: '废铁', unit: '斤', total_quantity: 8, price: 1, total_amount: 8, total_net_weight: 8 },
    ]
    expect(buildPaySummaryRows({ ...report, isFixed: false, summary }, []).slice(1)).toEqual([
      ['螺丝', 5, undefined, 2.5, 12.5],
      ['废铁', 8, '斤', 1, 8],
      ['重量总计', 9, 'kg', '', ''],
      ['本月合计', '', '', '', 300],
    ])
  })
})

describe('workbook of the monthly report', () => {
  // The last two sheets need the single records. If those can't be loaded, the export still
  // succeeds with the first three.
  it.each([
    ['with every record', async () => ({ records: [entry({ work_date: '2026-03-01', amount: 300 })] }), 5],
    ['without the records when they cannot be loaded', () => Promise.reject(new Error('offline')), 3],
  ])('is saved %s', async (_, getReportMonthDetail, sheets) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    vi.spyOn(independentApi, 'getReportMonthDetail').mockImplementation(getReportMonthDetail)
    await exportMonthlyReport(report)
    expect(toasted()).toBe('导出成功')
    const [file, name] = saveBlobFile.mock.lastCall!
    // The space and the slash in the user's name are removed, as file names can't contain a slash.
    expect(name).toBe('Kelvra_月报表_李龙_2026-03.xlsx')
    const names = (await readExcelFile(file)).map(({ sheet }) => sheet)
    expect(names).toEqual(['每日汇总', '工资明细', '月度趋势', '按天汇总', '流水明细'].slice(0, sheets))
  })

  it('shows no success when the user cancels or the days fail to load', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    vi.spyOn(independentApi, 'getReportMonthDetail').mockResolvedValue({ records: [] })
    // False stands for a cancelled save, which is neither a success nor a failure, so no toast may
    // appear.
    saveBlobFile.mockResolvedValue(false)
    await exportMonthlyReport(report)
    expect(toasted()).toBeUndefined()
    // Unlike the single records, the daily figures are required, so their failure ends the export
    // with an error.
    await exportMonthlyReport({ ...report, refreshDaily: () => Promise.reject(new Error('offline')) })
    expect(toasted()).toBe('导出失败，请重试')
  })
})

it("lists each record in the ledger's workbook according to its own kind of pay", async () => {
  // One record for each way of being paid: by piece, by weight, by hour and by day. The first two
  // have no amount, so it must be calculated from quantity and price.
  const records = [
    entry({
      work_date: '2026-03-01',
      product_name: '螺丝',
      quantity: 200,
      unit_price: 0.035,
      shift: 'night',
    }),
    entry({ work_date: '2026-03-02', net_weight: 12.5, quantity: 12.5, price: 2, settled_view: 'settled' }),
    entry({ work_date: '2026-03-03', settlement_mode: 'hourly', work_hours: 3, amount: '66.60' }),
    entry({ work_date: '2026-03-04', settlement_mode: 'daily', amount: '260.00' }),
  ]
  const input = { records, year: 2026, month: 3, userInfo: null }
  expect(await exportRecordsExcel(input)).toBe(true)
  const [file, name] = saveBlobFile.mock.lastCall!
  expect(name).toBe('Kelvra_工资记录_未设置姓名_2026年3月.xlsx')
  // Only the last four rows are compared, which leaves out what stands above the records. 200 ×
  // 0.035 gives 7 and 12.5 × 2 gives 25. For hourly work the quantity column holds the hours, and
  // columns that don't apply show a dash.
  expect((await readExcelFile(file))[0]!.data.slice(-4)).toEqual([
    ['2026-03-01', '螺丝', 200, 0.035, 7, '-', '夜班', '-', '-', '未结清'],
    ['2026-03-02', "'--", 12.5, 2, 25, '-', '-', 12.5, '-', '已结清'],
    ['2026-03-03', '小时工', 3, '-', 66.6, '-', '-', '-', '-', '未结清'],
    ['2026-03-04', '日工', '-', '-', 260, '-', '-', '-', '-', '未结清'],
  ])
})
