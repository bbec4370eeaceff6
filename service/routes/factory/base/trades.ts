import type { Row } from '../../../database'
import { fenOf, tidy } from '../../../fields'
import { yuanOf } from './shared'

declare module '../../../database' {
  interface Kinds {
    sale: Trade
    purchase: Trade
  }
}

export type Terms = {
  payment_mode: string
  payment_days: number
  month_end_settlement: number
}
/** A purchase or a sale of one thing. */
export type Trade = Terms & {
  product_name: string
  material_id: number | null
  quantity: number
  returned_quantity: number
  /** What came back was worth so much. */
  refunded?: number
  unit: string
  unit_price: number
  total: number
  /** "active", or "reversed" since. */
  status: string
  due_date: string
  /** When nothing was left to pay of it. Without it something may be: what is open is looked for only there. */
  settled_at?: string | null
  customer?: string | null
  customer_id?: number | null
  purchase_date?: string | null
  remark?: string | null
  sale_date?: string | null
  settlement_label?: string | null
  warehouse_id?: number | null
  /** By it the phone knows the entry whose answer got lost. */
  idempotency_key?: string
  supplier?: string | null
  supplier_id?: number | null
}
export const settlementLabel = (terms: Terms) =>
  terms.payment_mode === 'cash'
    ? '现款'
    : terms.month_end_settlement
      ? '月底结'
      : `账期${terms.payment_days}天`

/** As it stands now: without what came back of it. */
export function showTrade(trade: Row<Trade>): Row<Trade> {
  const { quantity, returned_quantity, refunded, total } = trade
  return {
    ...trade,
    quantity: tidy(quantity - returned_quantity),
    total: yuanOf(fenOf(total) - fenOf(refunded)),
    settlement_label: settlementLabel(trade),
  }
}
