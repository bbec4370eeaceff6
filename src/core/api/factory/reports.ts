/*
 * Fetches reports, the facts behind their figures and the annual report, and sends stock
 * adjustments and steps on anomalies. Most entries come from `reportRequest`, which turns a name
 * such as 'sales/trend' into a function for /reports-v2/sales/trend. The same name selects the
 * reply type from `Reports`; a name that isn't a key there still compiles, but its reply is
 * `unknown`. The writes go directly through `http`, not through the outbox.
 */
import { httpClient as http, path, type WriteOptions } from '../../http/client'
import type { AnomalyStep } from '../../model/reports/anomalies'
import type { AnnualExport } from '../../model/independentReports'
import type { AnnualReportReply, Reports } from '../../model/reports/reports'
import type { ResultSource } from '../../model/reports/sources'
import type { PageQuery, UnspecifiedBody } from '../types'

/** A range of days, a month, or one day, whose details are paged. */
interface ReportQuery extends PageQuery {
  /**
   * The type accepts every mix of these four fields, and nothing here checks that they fit
   * together. The caller chooses either a month, a range or a day.
   */
  month?: string
  start?: string
  end?: string
  date?: string
}

/** Creates the request for one report. */
const reportRequest =
  <Name extends string>(report: Name) =>
  (params?: ReportQuery) =>
    http.get<Name extends keyof Reports ? Reports[Name] : unknown>(`/reports-v2/${report}`, { params })

/**
 * Each of these two requests appears under two names in `reportApi`, one of them for a day's
 * details. Both names are the same function, so the parameters alone decide what is loaded: pass
 * `date` for one day.
 */
const salesDetail = reportRequest('sales/detail')
const purchasesDetail = reportRequest('purchases/detail')

/** Reports on profit, finances, stock, sales, purchases and production. */
export const reportApi = {
  fetchOverview: reportRequest('overview'),
  fetchTrendComparison: reportRequest('overview/trend'),
  fetchProfitStatement: reportRequest('profit/statement'),

  // Not made by `reportRequest`, since its URL lies outside /reports-v2 and both parameters are
  // required. `sources` can be absent from the reply.
  fetchResultSources: (params: { type: string; month: string }) =>
    http.get<{ sources?: ResultSource[] }>('/reports/result-sources', { params }),

  fetchArAging: reportRequest('finance/ar-aging'),
  fetchApAging: reportRequest('finance/ap-aging'),
  fetchIncomeExpense: reportRequest('finance/income-expense'),
  fetchTradeSummary: reportRequest('finance/trade-summary'),
  fetchStatement: reportRequest('finance/statement'),
  fetchLedger: reportRequest('finance/ledger'),

  fetchInventoryProducts: reportRequest('inventory/products'),
  fetchInventoryMaterials: reportRequest('inventory/materials'),
  fetchInventoryTurnover: reportRequest('inventory/turnover'),
  fetchInventoryTimeline: reportRequest('inventory/timeline'),
  // The only write in this object. It takes no write options, so a caller can't pass an
  // idempotency key.
  postInventoryAdjust: (body?: UnspecifiedBody) => http.post('/reports-v2/inventory/adjust', body),

  fetchSalesDetail: salesDetail,
  fetchSalesCustomer: reportRequest('sales/customer-contribution'),
  fetchSalesTrend: reportRequest('sales/trend'),
  fetchSalesDaily: reportRequest('sales/daily'),
  fetchSalesDayDetail: salesDetail,
  fetchPurchasesDetail: purchasesDetail,
  fetchPurchasesSupplier: reportRequest('purchases/supplier-analysis'),
  fetchPurchasesTrend: reportRequest('purchases/trend'),
  fetchPurchasesDaily: reportRequest('purchases/daily'),
  fetchPurchasesDayDetail: purchasesDetail,

  fetchProductionStats: reportRequest('production/stats'),
  fetchProductionSalary: reportRequest('production/salary'),
  fetchProductionQuality: reportRequest('production/quality'),
  fetchProductionRanking: reportRequest('production/ranking'),
  fetchProductionDaily: reportRequest('production/daily'),
  fetchProductionDetail: reportRequest('production/detail'),
  fetchProductionMetrics: reportRequest('production/metrics'),
  /** Failed quality checks, low stock, late orders, overdue debts and other problems. */
  fetchProductionAnomalies: reportRequest('production/anomalies'),
}

/** A factory's annual report, as a whole or for one `domain`, and its rows for a spreadsheet. */
export const factoryYearApi = {
  // Without a `domain`, the whole report is requested: `getAnnualReport(2024)` sends year=2024 and
  // domain=all.
  getAnnualReport: (year: number, domain = 'all') =>
    http.get<AnnualReportReply>('/reports-v2/annual', { params: { year, domain } }),
  // The domain is fixed, so the export can't be narrowed to one part as the report can.
  getAnnualExport: (year: number) =>
    http.get<AnnualExport>('/reports-v2/annual/export', { params: { year, domain: 'all' } }),
}

/**
 * `fact` has no fixed fields, so callers must check each value before they use it.
 */
interface AnomalySource {
  fact?: Record<string, unknown>
}
/** Loads the data behind a problem in `fetchProductionAnomalies`, and changes its status. */
export const anomalyApi = {
  // The reply can hold `fact` at its top level or inside `data`. Callers have to look in both
  // places, and must expect to find it in neither.
  getSource: (id: string) =>
    http.get<AnomalySource & { data?: AnomalySource }>(path`/reports-v2/production/anomalies/${id}/source`),
  // Sent directly, so it fails without a connection and isn't repeated later.
  change: (id: string, body: AnomalyStep, options?: WriteOptions) =>
    http.post(path`/reports-v2/production/anomalies/${id}/action`, body, options),
}
