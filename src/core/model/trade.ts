import type { AmountYuan } from './independent'
import type { Flag } from './user'

/** What purchases and sales have in common: goods, money, and when it is due. */
interface TradeOrder {
  id: number
  product_name: string
  quantity: number
  unit?: string
  unit_price: AmountYuan
  total: AmountYuan
  /** "active" while it stands. */
  status?: string | null
  created_at?: string
  idempotency_key?: string
  payment_mode?: 'cash' | 'credit'
  payment_days?: number
  month_end_settlement?: Flag
  due_date?: string | null
}

export interface PurchaseOrder extends TradeOrder {
  material_id?: number | null
  supplier?: string | null
  supplier_id?: number | null
  purchase_date?: string
}

export interface SalesOrder extends TradeOrder {
  customer?: string | null
  customer_id?: number | null
  warehouse_id?: number | null
  sale_date?: string
}

export type NewPurchase = Omit<PurchaseOrder, 'id' | 'status' | 'created_at'>
export type NewSale = Omit<SalesOrder, 'id' | 'status' | 'created_at'>

/** A customer or a supplier. */
export interface TradePartner {
  id: number
  name: string
  contact?: string | null
  /** What suppliers call it. */
  contact_person?: string | null
  phone?: string | null
  /** 1 while business is done with them. */
  status?: number | string
}
