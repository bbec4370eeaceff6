import { httpClient as http, path, type WriteOptions } from '../../http/client'
import type { ProductionAnomaly } from '../../model/reports/anomalies'
import type { AnnualExport } from '../../model/independentReports'
import type {
  AnnualReportReply,
  DailyReport,
  DayRecords,
  IncomeExpense,
  ProductionDay,
  ProductionReportRow,
  ProfitReport,
  ProfitTrend,
  QualityReport,
  ReportOverview,
  SalaryReport,
  StockList,
  StockMovement,
  StockTurnover,
  TradeDay,
  TradeRow,
  TradeSummary,
} from '../../model/reports/reports'
import type { ResultSource } from '../../model/reports/sources'
import type { PageAsked, Undecided } from '../types'

/** Some days or a month; a day's details are told page by page. */
interface ReportQuery extends PageAsked {
  month?: string
  start?: string
  end?: string
  date?: string
}

/** Some names ask the same: a page tells its running questions apart by them. */
const ask =
  <Answer>(report: string) =>
  (params?: ReportQuery) =>
    http.get<Answer>(`/reports-v2/${report}`, { params })

const salesDetail = ask<DayRecords<TradeRow>>('sales/detail')
const purchasesDetail = ask<DayRecords<TradeRow>>('purchases/detail')

/** How a factory is doing: by the day, the month, and as it stands. */
export const reportApi = {
  fetchOverview: ask<ReportOverview>('overview'),
  fetchTrendComparison: ask<ProfitTrend>('overview/trend'),
  fetchProfitStatement: ask<ProfitReport>('profit/statement'),

  fetchResultSources: (params: { type: string; month: string }) =>
    http.get<{ sources?: ResultSource[] }>('/reports/result-sources', { params }),

  fetchArAging: ask<{ totalAmount?: number }>('finance/ar-aging'),
  fetchApAging: ask<{ totalAmount?: number }>('finance/ap-aging'),
  fetchIncomeExpense: ask<IncomeExpense>('finance/income-expense'),
  fetchTradeSummary: ask<TradeSummary>('finance/trade-summary'),
  fetchStatement: ask('finance/statement'),
  fetchLedger: ask('finance/ledger'),

  fetchInventoryProducts: ask<StockList>('inventory/products'),
  fetchInventoryMaterials: ask<StockList>('inventory/materials'),
  fetchInventoryTurnover: ask<StockTurnover>('inventory/turnover'),
  fetchInventoryTimeline: ask<{ list?: StockMovement[] }>('inventory/timeline'),
  postInventoryAdjust: (body?: Undecided) => http.post('/reports-v2/inventory/adjust', body),

  fetchSalesDetail: salesDetail,
  fetchSalesCustomer: ask('sales/customer-contribution'),
  fetchSalesTrend: ask('sales/trend'),
  fetchSalesDaily: ask<DailyReport<TradeDay>>('sales/daily'),
  fetchSalesDayDetail: salesDetail,
  fetchPurchasesDetail: purchasesDetail,
  fetchPurchasesSupplier: ask('purchases/supplier-analysis'),
  fetchPurchasesTrend: ask('purchases/trend'),
  fetchPurchasesDaily: ask<DailyReport<TradeDay>>('purchases/daily'),
  fetchPurchasesDayDetail: purchasesDetail,

  fetchProductionStats: ask('production/stats'),
  fetchProductionSalary: ask<SalaryReport>('production/salary'),
  fetchProductionQuality: ask<QualityReport>('production/quality'),
  fetchProductionRanking: ask('production/ranking'),
  fetchProductionDaily: ask<DailyReport<ProductionDay>>('production/daily'),
  fetchProductionDetail: ask<DayRecords<ProductionReportRow>>('production/detail'),
  fetchProductionMetrics: ask('production/metrics'),
  fetchProductionAnomalies: ask<{ anomalies?: ProductionAnomaly[] }>('production/anomalies'),
}

/** A factory's year, whole or one part of it. */
export const factoryYearApi = {
  getAnnualReport: (year: number, domain = 'all') =>
    http.get<AnnualReportReply>('/reports-v2/annual', { params: { year, domain } }),
  getAnnualExport: (year: number) =>
    http.get<AnnualExport>('/reports-v2/annual/export', { params: { year, domain: 'all' } }),
}

interface AnomalySource {
  fact?: Record<string, unknown>
}
/** What went wrong in production, one by one. */
export const anomalyApi = {
  getSource: (id: string) =>
    http.get<AnomalySource & { data?: AnomalySource }>(path`/reports-v2/production/anomalies/${id}/source`, {
      quiet: true,
    }),
  change: (id: string, body: { status: string; next_action: string }, options?: WriteOptions) =>
    http.post(path`/reports-v2/production/anomalies/${id}/action`, body, options),
}
