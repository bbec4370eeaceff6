import type { ScrapSale } from '../../../../src/core/model/stock/scrap'
import type { NewPurchase, NewSale } from '../../../../src/core/model/trade/trade'
import type { StoredForm, Row } from '../../../database'
import { fenOf, roundQuantity } from '../../../fields'
import { yuanOf } from './shared'

declare module '../../../database' {
  interface Kinds {
    sale: StoredForm<NewSale & ScrapSale, Sale>
    purchase: StoredForm<NewPurchase, Purchase>
  }
}

export type PaymentTerms = {
  payment_mode: 'cash' | 'credit'
  payment_days: number
  month_end_settlement: 0 | 1
}
/** A purchase or a sale of one thing. */
export type Trade = PaymentTerms & {
  product_name: string
  material_id: number | null
  quantity: number
  returned_quantity: number
  /** Value of the returned goods, in yuan. */
  refunded?: number
  unit: string
  unit_price: number
  total: number
  /** "active" or "reversed". */
  status: string
  due_date: string
  /** When the trade was fully paid. Searches for open debts only read trades without it. */
  settled_at?: string | null
  remark: string
  warehouse_id: number | null
  /** Lets the client recognise an entry whose response was lost. */
  idempotency_key: string
} & Partial<Sold & Bought>
type Sold = { customer: string; customer_id: number | null; sale_date: string }
type Bought = { supplier: string; supplier_id: number | null; purchase_date: string }
type Sale = Trade & Sold
type Purchase = Trade & Bought

/** Describes payment terms, for example 账期30天. */
export const settlementLabel = (terms: PaymentTerms) =>
  terms.payment_mode === 'cash'
    ? '现款'
    : terms.month_end_settlement
      ? '月底结'
      : `账期${terms.payment_days}天`

/** The trade with quantity and total reduced by returns, and with a label for its payment terms. */
export function showTrade<T extends Trade>(trade: Row<T>) {
  const { quantity, returned_quantity, refunded, total } = trade
  return {
    ...trade,
    quantity: roundQuantity(quantity - returned_quantity),
    total: yuanOf(fenOf(total) - fenOf(refunded)),
    settlement_label: settlementLabel(trade),
  }
}
