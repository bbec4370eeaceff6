import { httpClient as http, path, type WriteOptions } from '../../http/client'
import type { AnomalyStep } from '../../model/reports/anomalies'
import type { AnnualExport } from '../../model/independentReports'
import type { AnnualReportReply, Reports } from '../../model/reports/reports'
import type { ResultSource } from '../../model/reports/sources'
import type { PageAsked, UnspecifiedBody } from '../types'

/** A range of days, a month, or one day, whose details are paged. */
interface ReportQuery extends PageAsked {
  month?: string
  start?: string
  end?: string
  date?: string
}

/** Creates the request for one report. */
const ask =
  <Name extends string>(report: Name) =>
  (params?: ReportQuery) =>
    http.get<Name extends keyof Reports ? Reports[Name] : unknown>(`/reports-v2/${report}`, { params })

const salesDetail = ask('sales/detail')
const purchasesDetail = ask('purchases/detail')

/** Reports on profit, finances, stock, sales, purchases and production. */
export const reportApi = {
  fetchOverview: ask('overview'),
  fetchTrendComparison: ask('overview/trend'),
  fetchProfitStatement: ask('profit/statement'),

  fetchResultSources: (params: { type: string; month: string }) =>
    http.get<{ sources?: ResultSource[] }>('/reports/result-sources', { params }),

  fetchArAging: ask('finance/ar-aging'),
  fetchApAging: ask('finance/ap-aging'),
  fetchIncomeExpense: ask('finance/income-expense'),
  fetchTradeSummary: ask('finance/trade-summary'),
  fetchStatement: ask('finance/statement'),
  fetchLedger: ask('finance/ledger'),

  fetchInventoryProducts: ask('inventory/products'),
  fetchInventoryMaterials: ask('inventory/materials'),
  fetchInventoryTurnover: ask('inventory/turnover'),
  fetchInventoryTimeline: ask('inventory/timeline'),
  postInventoryAdjust: (body?: UnspecifiedBody) => http.post('/reports-v2/inventory/adjust', body),

  fetchSalesDetail: salesDetail,
  fetchSalesCustomer: ask('sales/customer-contribution'),
  fetchSalesTrend: ask('sales/trend'),
  fetchSalesDaily: ask('sales/daily'),
  fetchSalesDayDetail: salesDetail,
  fetchPurchasesDetail: purchasesDetail,
  fetchPurchasesSupplier: ask('purchases/supplier-analysis'),
  fetchPurchasesTrend: ask('purchases/trend'),
  fetchPurchasesDaily: ask('purchases/daily'),
  fetchPurchasesDayDetail: purchasesDetail,

  fetchProductionStats: ask('production/stats'),
  fetchProductionSalary: ask('production/salary'),
  fetchProductionQuality: ask('production/quality'),
  fetchProductionRanking: ask('production/ranking'),
  fetchProductionDaily: ask('production/daily'),
  fetchProductionDetail: ask('production/detail'),
  fetchProductionMetrics: ask('production/metrics'),
  fetchProductionAnomalies: ask('production/anomalies'),
}

/** A factory's annual report, as a whole or for one `domain`. */
export const factoryYearApi = {
  getAnnualReport: (year: number, domain = 'all') =>
    http.get<AnnualReportReply>('/reports-v2/annual', { params: { year, domain } }),
  getAnnualExport: (year: number) =>
    http.get<AnnualExport>('/reports-v2/annual/export', { params: { year, domain: 'all' } }),
}

interface AnomalySource {
  fact?: Record<string, unknown>
}
/** The data behind an anomaly in production, and how it is handled. */
export const anomalyApi = {
  getSource: (id: string) =>
    http.get<AnomalySource & { data?: AnomalySource }>(path`/reports-v2/production/anomalies/${id}/source`),
  change: (id: string, body: AnomalyStep, options?: WriteOptions) =>
    http.post(path`/reports-v2/production/anomalies/${id}/action`, body, options),
}
