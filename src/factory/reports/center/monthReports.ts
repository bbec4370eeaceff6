import { onActivated, onDeactivated, ref, watch } from 'vue'
import type { DataChangedType } from '@/core/events'
import { monthOf } from '@/core/format/dates'
import { withNames } from '@/core/http/readList'
import type { ProfitMonth, ProfitReport, TradeSummary } from '@/core/model/reports/reports'
import { useLatest } from '@/ui/lists/useLatest'
import { monthToRange } from './period'
import { type ReportApi, requireReportResponse, unwrapReportData, useReportApi } from './useReportApi'

/**
 * `useLatest` for a report on the month of the page. If the month changes while the tab is hidden, the report
 * loads again when the tab is opened.
 *
 *     const profit = useMonthReport(() => month, loadProfit, ['sales', 'purchase'])
 */
export function useMonthReport<T>(
  month: () => string,
  load: (api: ReportApi, month: string) => Promise<T>,
  shows: DataChangedType[],
) {
  const api = useReportApi()
  const loadedMonth = ref(month())
  let isOpen = true
  const updateMonth = () => void (isOpen && (loadedMonth.value = month()))
  watch(month, updateMonth)
  onDeactivated(() => (isOpen = false))
  onActivated(() => {
    isOpen = true
    updateMonth()
  })
  return useLatest(loadedMonth, (month) => load(api, month), shows)
}

/** Loads the wage report of a month. Like the other loaders here, it throws if the report can't be loaded. */
export const loadSalary = async ({ fetchProductionSalary }: ReportApi, month: string) =>
  requireReportResponse(await fetchProductionSalary({ month }), '工资报表加载失败')

interface ProfitFigures extends ProfitReport {
  trend: ProfitMonth[]
  /** Change of the profit against the previous month, in percent; undefined except for the current month. */
  change?: number
}

/**
 * Loads the profit statement of a month, and the trend of the latest months up to today. An empty trend is
 * replaced by the given month.
 */
export async function loadProfit(api: ReportApi, month: string): Promise<ProfitFigures> {
  const [statement, comparison] = await Promise.all([
    api.fetchProfitStatement(monthToRange(month)),
    api.fetchTrendComparison(),
  ])
  const profit = requireReportResponse(statement, '利润表加载失败')
  const { mom, list } = requireReportResponse(comparison, '利润趋势加载失败')
  const { revenue = 0, totalCost: cost = 0, netProfit = 0 } = profit
  return {
    ...profit,
    trend: list?.length ? list : [{ month, revenue, cost, profit: netProfit }],
    change: month === monthOf() ? (mom?.profit_pct ?? undefined) : undefined,
  }
}

/**
 * Loads the totals of open receivables and payables, and the month's cash flow and trade. Only the trade
 * summary may be missing.
 */
export async function loadFinance(api: ReportApi, month: string) {
  const days = monthToRange(month)
  const [receivable, payable, flow, trade] = await Promise.all([
    api.fetchArAging(),
    api.fetchApAging(),
    api.fetchIncomeExpense(days),
    api.fetchTradeSummary(days),
  ])
  const arTotal = requireReportResponse(receivable, '应收账款加载失败').totalAmount ?? 0
  const apTotal = requireReportResponse(payable, '应付账款加载失败').totalAmount ?? 0
  const { income = 0, expense = 0, list = [] } = requireReportResponse(flow, '收支明细加载失败')
  const tradeSummary: TradeSummary | null = trade ? unwrapReportData(trade) : null
  return { arTotal, apTotal, netCashflow: income - expense, income, expense, flowList: list, tradeSummary }
}

/** Loads the current stock; the service has no figures for past months. */
export async function loadInventory(api: ReportApi) {
  const [products, materials, turnover, timeline] = await Promise.all([
    api.fetchInventoryProducts(),
    api.fetchInventoryMaterials(),
    api.fetchInventoryTurnover(),
    api.fetchInventoryTimeline(),
  ])
  const productStock = requireReportResponse(products, '成品库存加载失败')
  const materialStock = requireReportResponse(materials, '物料库存加载失败')
  const turnoverReport = requireReportResponse(turnover, '库存周转加载失败')
  return {
    totalValue: (productStock.totalValue ?? 0) + (materialStock.totalValue ?? 0),
    productList: productStock.list ?? [],
    materialList: materialStock.list ?? [],
    turnover: turnoverReport.turnover ?? 0,
    healthy: turnoverReport.healthy ?? false,
    avgInventory: turnoverReport.avgInventory ?? 0,
    timelineList: requireReportResponse(timeline, '库存时间线加载失败').list ?? [],
  }
}

/** Loads the quality report of a month. Missing figures are 0. */
export async function loadQuality({ fetchProductionQuality }: ReportApi, month: string) {
  const report = withNames(
    requireReportResponse(await fetchProductionQuality({ month }), '品质报表加载失败'),
    {
      yield_rate: ['yield_rate', 'yieldRate'],
      by_result: ['by_result', 'byResult'],
      top_defects: ['top_defects', 'topDefects'],
    },
  )
  const defects = report.top_defects ?? []
  return {
    totalChecked: report.total_checked ?? 0,
    defectiveQty: report.defective_quantity ?? 0,
    yieldRate: report.yield_rate ?? 0,
    checkCount: (report.by_result ?? []).reduce((sum, { count }) => sum + (Number(count) || 0), 0),
    defectTypeCount: defects.length,
    defectList: defects,
    trendList: report.trend ?? [],
  }
}
