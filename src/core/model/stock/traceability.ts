import type { AmountYuan } from '../independent'

export type TraceSource = '采购' | '生产' | '销售' | '库存'

/** A purchase, production, sale or stock movement of a traced product. */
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
  /** Piece wages for the output. */
  production_amount: AmountYuan
  sale_amount: AmountYuan
  /** Sales less purchases and wages. */
  net_cashflow: AmountYuan
}

export interface ProductTrace {
  summary?: TraceSummary
  timeline?: TraceEntry[]
  /** Number of entries on all pages. */
  total?: number
}
