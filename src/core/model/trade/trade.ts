import type { AmountYuan } from '../independent'
import type { ExpectedSnapshot } from '../office/factory'
import type { Flag } from '../user'

/** Whether a deal is paid on the spot or later, and when. */
export interface SettlementTerms {
  payment_mode: '' | 'cash' | 'credit'
  payment_days: number
  month_end_settlement: Flag
  /** Fixed by the service. */
  due_date: string
}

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
  /** What came back before; the quantity is what is left. */
  returned_quantity?: number
}

/** Purchases have a supplier, sales a customer. */
export interface DealQuery {
  page?: number
  pageSize?: number
  id?: number | string
  /** In the product's name. */
  search?: string
  keyword?: string
  /** "active" unless told, or "all". */
  status?: string
  supplier?: string
  customer?: string
  /** Past the copy on this device. */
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

/** The terms of a partner's usual deal. */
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
  /** What suppliers call it. */
  contact_person?: string | null
  phone?: string | null
  address?: string | null
  remark?: string | null
  /** 1, and "active" of a supplier, while business is done with them. */
  status?: number | string
}

/** What one sale or purchase leaves to be paid: by a customer, or to a supplier. */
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

export interface DebtStatistics {
  total_amount?: AmountYuan
  received_amount?: AmountYuan
  paid_amount?: AmountYuan
  unpaid_amount?: AmountYuan
  overdue_amount?: AmountYuan
  /** Open as well, but noted by hand without a sale or purchase: no part of the others. */
  noted_amount?: AmountYuan
}

/** Money that came in from a customer, or went out to a supplier. */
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

/** What the register of companies knows of one. */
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

/** A customer or supplier as it is written down. */
export type PartnerFields = Pick<TradePartner, 'name'> &
  Partial<Pick<TradePartner, 'contact' | 'contact_person' | 'phone' | 'address' | 'remark'>> &
  PartnerTerms

/** Money for one debt. */
export type NewDebtPayment = Omit<DebtPayment, 'id' | 'amount'> & { amount: string | number }

/** Goods that a customer brings back. */
export interface SaleReturn {
  return_qty?: number
  reason?: string
  expected_snapshot?: ExpectedSnapshot
}

export interface SaleReturned {
  /** Said in place of the usual words. */
  message?: string
  refund_amount?: number
}

/** Binds the supplier who types it in to the factory, once. */
export interface SupplierInviteCode {
  id: number
  code: string
  expires_at?: string
  used_by?: number | string | null
  used_at?: string | null
}
