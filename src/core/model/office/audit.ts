import type { AmountYuan } from '../independent'

/** An entry of the factory's audit log. */
export interface AuditLogEntry {
  id: number
  module: string
  action: string
  user_name?: string | null
  created_at: string
}

/** A team whose members are paid different prices for the same product. */
export interface PayEquityGroup {
  group_id: number
  group_name: string
  product_id: number
  product_name: string
  product_unit?: string
  price_spread: AmountYuan
  min_price: AmountYuan
  avg_price: AmountYuan
  max_price: AmountYuan
  workers: Array<{
    user_id: number
    user_name: string
    prices: Array<{ price: AmountYuan }>
    total_amount: AmountYuan
  }>
}
