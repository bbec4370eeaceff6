import type { AmountYuan } from '../independent'

export type TraceSource = '采购' | '生产' | '销售' | '库存'

/** One thing that happened on a product's way through the factory. */
export interface TraceEntry {
  _source: TraceSource
  id: number
  record_date?: string | null
  product_name?: string
  quantity?: number
  unit?: string | null
  amount?: AmountYuan | null
  supplier?: string | null
  customer?: string | null
  worker_name?: string | null
  /** Why stock changed. */
  change_label?: string | null
  remark?: string | null
}

export interface TraceSummary {
  purchase_amount: AmountYuan
  production_amount: AmountYuan
  sale_amount: AmountYuan
  /** Below 0 where more went out than came in. */
  net_cashflow: AmountYuan
}

export interface ProductTrace {
  summary?: TraceSummary
  timeline?: TraceEntry[]
  /** How many entries there are on all pages. */
  total?: number
}
