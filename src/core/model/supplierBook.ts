import type { AmountYuan } from './independent'

/** The customer of a supplier: a factory connected by its code, or a customer entered by hand. */
export interface SupplierCustomer {
  entity_type?: string
  entity_name?: string
  contact_name?: string
  contact_phone?: string
  address?: string
  payment_mode?: string
  payment_days?: number
}

/** A customer in the user's supplier book. */
export interface SupplierRelation extends SupplierCustomer {
  id: number
  bind_type?: string
  factory_id?: number | null
  factory_name_linked?: string | null
}

/** The amount that a customer owes or has paid for one delivery. */
export interface SupplierPayment extends SupplierCustomer {
  id: number
  status: 'paid' | 'unpaid'
  total_amount: AmountYuan
  bind_type?: string
  factory_name_linked?: string | null
  due_date?: string | null
  created_at?: string
  paid_at?: string | null
  idempotency_key?: string
}

export interface SupplierPaymentStats {
  total_amount: AmountYuan
  paid_amount: AmountYuan
  unpaid_amount: AmountYuan
  overdue_amount: AmountYuan
}

export interface SupplierGoods {
  product_name: string
  spec?: string
  quantity: number
  unit?: string
  unit_price: AmountYuan
}

export interface SupplierGoodsRow extends SupplierGoods {
  id: number
  subtotal: AmountYuan
}

/** A delivery to a known customer (`relation_id`), or to a new one with its data and payment terms. */
export type NewSupplierDelivery = {
  items: SupplierGoods[]
  note: string | null
} & ({ relation_id: number } | { [Field in keyof SupplierCustomer]: SupplierCustomer[Field] | null })
