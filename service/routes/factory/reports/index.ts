/*
 * Binds the addresses of the factory's reports to the functions that calculate them. The table of
 * reports is registered in a loop, and the remaining addresses one by one. Report handlers run
 * inside `factoryWideReport`, which answers managers of some teams only with 403 before anything
 * is calculated. Addresses without a report get a handler from `notAvailable`.
 */
import type { Reports } from '../../../../src/core/model/reports/reports'
import type { Api, ApiRequest } from '../../../api'
import type { AllFields } from '../../../database'
import { notAvailable } from '../../notAvailable'
import { annualExport, annualReport } from './annual'
import { anomalies, anomalySource, handleAnomaly, productionMetrics } from './anomalies'
import { dealsDaily, dealsDetail } from './deals'
import { exportReport } from './exports'
import { incomeExpense, openDebtReport, tradeSummary } from './finance'
import { qualityReport } from './inspections'
import { productionDaily, productionDetail } from './production'
import { overview, profitStatement, trend } from './profit'
import { resultSources } from './sources'
import { factoryWideReport } from './reporting'
import { stockOfType, timeline, turnover } from './stock'
import { salaryReport } from './wages'

/** Fields that only some rows have, or only other services send. */
type OptionalField = 'total_qty' | 'user_name' | 'item_unit' | 'owner' | 'owner_name' | 'due_at'

/**
 * The mapped type ties the table to `Reports`: a name missing here, or one that `Reports` lacks,
 * doesn't compile. The names are also the ends of the addresses, so renaming one changes what
 * clients must request. Calls such as `dealsDaily('sale')` run once on loading, and the handler
 * they return serves the requests.
 */
const REPORTS: { [Name in keyof Reports]: (request: ApiRequest) => AllFields<Reports[Name], OptionalField> } =
  {
    overview,
    'overview/trend': trend,
    'profit/statement': profitStatement,
    'production/daily': productionDaily,
    'production/detail': productionDetail,
    'production/salary': salaryReport,
    'production/quality': qualityReport,
    'production/anomalies': anomalies,
    'sales/daily': dealsDaily('sale'),
    'sales/detail': dealsDetail('sale'),
    'purchases/daily': dealsDaily('purchase'),
    'purchases/detail': dealsDetail('purchase'),
    'finance/ar-aging': openDebtReport('receivable'),
    'finance/ap-aging': openDebtReport('payable'),
    'finance/income-expense': incomeExpense,
    'finance/trade-summary': tradeSummary,
    'inventory/products': stockOfType('product'),
    'inventory/materials': stockOfType('material'),
    'inventory/turnover': turnover,
    'inventory/timeline': timeline,
    export: exportReport,
  }

/** Endpoints for the factory's reports, calculated from its money, wages, output and stock. */
export function addReportRoutes(api: Api) {
  for (const [address, handler] of Object.entries(REPORTS))
    api.get(`/reports-v2/${address}`, factoryWideReport(handler))
  api.get('/reports-v2/production/metrics', factoryWideReport(productionMetrics))
  api.get('/reports/result-sources', factoryWideReport(resultSources))

  // Everyone who may see factory reports may also see the annual one.
  api.get('/reports-v2/annual', factoryWideReport(annualReport))
  api.get('/reports-v2/annual/export', factoryWideReport(annualExport))

  // The list of anomalies itself comes from the table; these two addresses concern a single one.
  const anomaly = '/reports-v2/production/anomalies/:anomaly'
  api.get(`${anomaly}/source`, factoryWideReport(anomalySource))
  api.post(`${anomaly}/action`, handleAnomaly)

  // Reports that no page shows.
  const unusedReports = `finance/statement finance/ledger sales/customer-contribution sales/trend
    purchases/supplier-analysis purchases/trend production/stats production/ranking`
  // Splitting at any run of whitespace copes with the line break and the indentation in the text.
  // Splitting at single spaces would also register empty names.
  for (const address of unusedReports.split(/\s+/))
    api.get(`/reports-v2/${address}`, notAvailable('这个报表'))
  // Registered separately because it is a POST, while the loop only adds GET addresses.
  api.post('/reports-v2/inventory/adjust', notAvailable('报表里的库存调整'))
}
