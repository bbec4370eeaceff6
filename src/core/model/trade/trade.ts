import type { AmountYuan } from '../independent'
import type { ExpectedSnapshot } from '../office/factory'
import type { Flag } from '../user'

/** Payment terms: in cash or on credit, and when the amount is due. */
export interface SettlementTerms {
  payment_mode: '' | 'cash' | 'credit'
  payment_days: number
  month_end_settlement: Flag
  /** Fixed by the service. */
  due_date: string
}

/** The fields that purchases and sales have in common. */
interface TradeOrder {
  id: number
  product_name: string
  quantity: number
  unit?: string
  unit_price: AmountYuan
  total: AmountYuan
  /** "active" unless it was cancelled. */
  status?: string | null
  created_at?: string
  idempotency_key?: string
  payment_mode?: SettlementTerms['payment_mode']
  payment_days?: number
  month_end_settlement?: Flag
  due_date?: string | null
  settlement_label?: string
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
  /** Quantity returned so far; `quantity` is what remains. */
  returned_quantity?: number
}

/** Filters for purchases (by `supplier`) and sales (by `customer`). */
export interface DealQuery {
  page?: number
  pageSize?: number
  id?: number | string
  /** Text in the product's name. */
  search?: string
  keyword?: string
  /** "active" by default, or "all". */
  status?: string
  supplier?: string
  customer?: string
  /** Load from the service, not from the mirror. If the service doesn't respond, its last response is used. */
  forceApi?: boolean
}

export interface SalePrintSheet {
  document: string
  factory_name?: string | null
  sale_id: number
  sale_date: string
  customer?: string | null
  settlement_label?: string
  items: Pick<SalesOrder, 'product_name' | 'quantity' | 'unit' | 'unit_price' | 'total'>[]
  total_amount: AmountYuan
  remark?: string | null
  printed_at: string
}

type ServiceFields = 'id' | 'status' | 'created_at' | 'settlement_label' | 'returned_quantity'
export type NewPurchase = Omit<PurchaseOrder, ServiceFields>
export type NewSale = Omit<SalesOrder, ServiceFields>

/** The usual payment terms of a customer or supplier. */
export interface PartnerTerms {
  default_payment_mode?: SettlementTerms['payment_mode'] | null
  default_payment_days?: number | null
  default_month_end_settlement?: Flag | boolean | null
}

/** A customer or a supplier. */
export interface TradePartner extends PartnerTerms {
  id: number
  name: string
  contact?: string | null
  /** The name of `contact` in suppliers. */
  contact_person?: string | null
  phone?: string | null
  address?: string | null
  remark?: string | null
  /** 1 or, for suppliers, "active" while the factory does business with them. */
  status?: number | string
}

/** The debt from one sale or purchase: a customer's, or the factory's to a supplier. */
export interface TradeDebt {
  id: number
  trade_no?: string | null
  customer_name?: string | null
  supplier_name?: string | null
  product_name?: string
  status: string
  total_amount: AmountYuan
  received_amount?: AmountYuan
  paid_amount?: AmountYuan
  unpaid_amount: AmountYuan
  settlement_label?: string
  due_date?: string | null
}

/** Totals of all receivables, or of all payables. */
export interface DebtStatistics {
  total_amount?: AmountYuan
  received_amount?: AmountYuan
  paid_amount?: AmountYuan
  unpaid_amount?: AmountYuan
  overdue_amount?: AmountYuan
  /** Unpaid amounts that were entered by hand. The other figures don't include them. */
  noted_amount?: AmountYuan
}

/** A payment from a customer, or to a supplier. */
export interface DebtPayment {
  id: number
  amount: AmountYuan
  receipt_date?: string
  payment_date?: string
  receipt_method?: string | null
  payment_method?: string | null
  remark?: string | null
  idempotency_key?: string
}

/** A company's entry in the company register. */
export interface CompanyLookupResult {
  name: string
  legalPerson?: string
  registeredCapital?: string
  status?: string
  riskLevel?: string
  creditCode?: string
  establishDate?: string
  businessScope?: string
}

/** The fields of a customer's or supplier's form. */
export type PartnerFields = Pick<TradePartner, 'name'> &
  Partial<Pick<TradePartner, 'contact' | 'contact_person' | 'phone' | 'address' | 'remark'>> &
  PartnerTerms

/** A payment for one debt. */
export type NewDebtPayment = Omit<DebtPayment, 'id' | 'amount'> & { amount: string | number }

/** The return of sold goods by a customer. */
export interface SaleReturn {
  return_qty?: number
  reason?: string
  expected_snapshot?: ExpectedSnapshot
}

export interface SaleReturned {
  /** Shown instead of the usual message. */
  message?: string
  refund_amount?: number
}

/** A code that connects a supplier to the factory. It can be used once. */
export interface SupplierInviteCode {
  id: number
  code: string
  expires_at?: string
  used_by?: number | string | null
  used_at?: string | null
}
