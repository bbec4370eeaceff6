import type { AmountYuan } from '../independent'
import type { QuantityInUnit } from '../pay/wages'
import type { ProductionAnomaly } from './anomalies'

/** The key figures of a month. */
export interface ReportOverview {
  revenue?: AmountYuan
  cost_purchase?: AmountYuan
  cost_labor?: AmountYuan
  net_profit?: AmountYuan
  total_staff?: number
  /** In the most frequent unit. */
  total_output?: number
  total_output_unit?: string
  total_qty?: number
  /** The total output, by unit. */
  total_quantities?: QuantityInUnit[]
}

export interface ProfitMonth {
  month: string
  revenue: number
  cost: number
  profit: number
}
interface ProfitTrend {
  /** Change from the previous month in percent; null if that month's profit was 0. */
  mom?: { profit_pct?: number | null }
  list?: ProfitMonth[]
}

/** Amounts in yuan, margins in percent. */
export interface ProfitReport {
  revenue: number
  /** Purchases of the period. */
  materialCost: number
  /** Materials used, only for comparison. */
  materialConsumeCost?: number
  laborCost: number
  /** Other income that no salary statement includes yet. */
  laborFromOtherIncome: number
  otherCost: number
  totalCost: number
  grossProfit: number
  netProfit: number
  grossMargin: number
  netMargin: number
  materialCostLabel?: string
  materialBasisNote?: string
  period?: string
}

export interface SalaryReport {
  /** Wages paid and still unpaid, after all deductions. */
  paid: number
  unpaid: number
  /** The month's labour cost so far, including advances that were paid before. */
  total_salary: number
  advances?: number
  /** The part of monthly salaries for the remaining days of the month, which isn't a cost yet. */
  salary_ahead?: number
  other_income: number
  /** In percent of the revenue; missing if only some teams' wages are included. */
  salary_ratio?: number
  total_revenue?: number
  by_group: { group_name: string; total_salary: number }[]
  detail_list: {
    id?: number
    name: string
    group_name?: string | null
    total_salary?: number
    /** After all deductions. */
    actual_salary: number
    /** The part that was paid as an advance. */
    borrow_deduct?: number
    work_days?: number
    other_income?: number
    salary_month?: string
    status?: string
  }[]
  /** Other income was added after the statements were generated. */
  needs_salary_regen: boolean
}

export interface CashMovement {
  id: number | string
  type: string
  category_name?: string | null
  record_date?: string
  note?: string | null
  user_name?: string | null
  amount: AmountYuan
}
interface IncomeExpense {
  income?: number
  expense?: number
  list?: CashMovement[]
}
interface CreditFigures {
  cash?: number
  credit?: number
  credit_unpaid?: number
  overdue?: number
}
export interface TradeSummary {
  start?: string
  end?: string
  purchase: CreditFigures
  sale: CreditFigures & { credit_received?: number }
}

export interface StockItem {
  id: number
  name: string
  qty: number
  unit?: string | null
  /** Cost of one unit; the average if it differs between warehouses. */
  price?: AmountYuan
  /** Total value, rounded to the fen. */
  value?: AmountYuan
}
export interface StockList {
  list?: StockItem[]
  totalValue?: number
}
export interface StockMovement {
  id: number
  item_name?: string | null
  change_type: string
  quantity_change: number
  unit?: string | null
  item_unit?: string | null
  created_at: string
}
interface StockTurnover {
  turnover?: number
  healthy?: boolean
  avgInventory?: number
}

interface DefectCount {
  defect_name: string
  count: number
  defect_qty?: number
}
export interface QualityMonth {
  month: string
  total_qty: number
  fail_qty: number
}
interface QualityReport {
  total_checked?: number
  defective_quantity?: number
  yield_rate?: number
  by_result?: { result: string; count?: number }[]
  top_defects?: DefectCount[]
  trend?: QualityMonth[]
}

/** Output of one day, or of all days together. */
export interface ProductionDay {
  work_date?: string
  submission_count?: number
  gross_weight?: number | null
  tare_weight?: number | null
  net_weight?: number | null
  total_amount?: AmountYuan
  quantity_totals?: { quantity: number; unit: string }[]
  product_count?: number
  group_count?: number
  worker_count?: number
}
export interface DailyReport<Day> {
  days?: Day[]
  totals?: Omit<Day, 'work_date'>
}

interface Named {
  id?: number
  name?: string | null
}
/** An output record. Prices and amounts are only sent to users who may see them. */
export interface ProductionReportRow {
  id: number
  work_time?: string | null
  created_at?: string
  product?: Named | null
  producer?: Named | null
  group?: Named | null
  gross_weight?: number | null
  tare_weight?: number | null
  net_weight?: number | null
  quantity?: number
  unit?: string
  unit_price?: AmountYuan | null
  authoritative_amount?: AmountYuan | null
  quality?: string | null
}

/** Sales or purchases of one day, or of all days together. */
export interface TradeDay {
  work_date?: string
  order_count?: number
  party_count?: number
  total_amount?: AmountYuan
}
export interface TradeRow {
  id: number
  product_name?: string | null
  party_name?: string | null
  quantity?: number | null
  unit?: string | null
  unit_price?: AmountYuan | null
  total_amount?: AmountYuan
  remark?: string | null
}
/** One page of a day's records. */
export interface DayRecords<Row> {
  records?: Row[]
  pagination?: { total?: number; page?: number; page_size?: number }
}

export interface ReportExportData {
  headers: string[]
  rows: Record<string, unknown>[]
}

/** The response of each report, by its URL. */
export interface Reports {
  overview: ReportOverview
  'overview/trend': ProfitTrend
  'profit/statement': ProfitReport
  'production/daily': DailyReport<ProductionDay>
  'production/detail': DayRecords<ProductionReportRow>
  'production/salary': SalaryReport
  'production/quality': QualityReport
  'production/anomalies': { anomalies?: ProductionAnomaly[] }
  'sales/daily': DailyReport<TradeDay>
  'sales/detail': DayRecords<TradeRow>
  'purchases/daily': DailyReport<TradeDay>
  'purchases/detail': DayRecords<TradeRow>
  'finance/ar-aging': { totalAmount?: number }
  'finance/ap-aging': { totalAmount?: number }
  'finance/income-expense': IncomeExpense
  'finance/trade-summary': TradeSummary
  'inventory/products': StockList
  'inventory/materials': StockList
  'inventory/turnover': StockTurnover
  'inventory/timeline': { list?: StockMovement[] }
  export: ReportExportData
}

interface Ranked {
  name: string
  amount: number
}
/** Figures of the whole year, and of each month. */
type ByMonth<Figures> = Figures & { by_month: ({ month: string } & Figures)[] }
interface StockYear {
  closing_stock?: number
  inbound: number
  outbound: number
  scrap: number
}
/** The sections of a factory's annual report. */
export interface AnnualDomains {
  business: ByMonth<{ income: number; cost: number; profit: number }>
  salary: ByMonth<{ total: number }> & {
    by_mode: Partial<
      Record<'piece' | 'hourly' | 'daily' | 'monthly' | 'other_income' | 'deducted' | 'unknown', number>
    >
    top_workers: Ranked[]
  }
  attendance: ByMonth<{ work_days: number; total_hours: number; leave_days: number }>
  inventory: ByMonth<StockYear> & { unit?: string; by_unit: (StockYear & { name: string })[] }
  trade: {
    purchase_amount: number
    sales_amount: number
    overdue: number
    top_suppliers: Ranked[]
    top_customers: Ranked[]
  }
  staff: {
    name: string
    earned: number
    settled: number
    unpaid: number
    advances: number
    work_days: number
  }[]
}
type NamesIn<T> = T extends (infer Row)[]
  ? NamesIn<Row>
  : T extends object
    ? { [Name in keyof T & string]-?: Name | NamesIn<T[Name]> }[keyof T & string]
    : never
/** The name of a field of these sections, at any depth. */
export type AnnualName = NamesIn<AnnualDomains[keyof AnnualDomains]>

/** A factory's annual report by section. Each section contains its data or `{ error }`. */
export interface AnnualReportReply {
  domains?: Record<string, unknown>
  meta?: { degraded?: string[]; generated_at?: string }
}
