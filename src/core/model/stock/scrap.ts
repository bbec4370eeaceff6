import type { AmountYuan } from '../independent'

export interface ScrapSummary {
  today?: { scrapQty?: number; inStock?: number }
  /** The rate in percent. */
  month?: { scrapRate?: string | number; scrapQty?: number }
  /** Change of the rate from the same days of the previous month, in percent. */
  yoyChange?: string | number
}

/** A movement into or out of a waste warehouse. */
export interface ScrapFlowRow {
  id: number
  product_name: string
  /** Negative for outgoing scrap. */
  quantity_change: number
  /** `quantity_change` without its sign. */
  quantity: number
  unit?: string | null
  warehouse_name?: string | null
  created_at?: string
  remark?: string | null
}

export interface ScrapProductRank {
  productName: string
  scrapQty: number
  outQty?: number
  /** How many times scrap of this product was added. */
  totalBatches: number
}

export interface WasteStockRow {
  warehouse_id: number
  warehouse_name: string
  material_id: number
  material_name: string
  item_spec?: string | null
  quantity: number
  unit?: string | null
}

export interface ScrapSale {
  product_name: string
  material_id: number
  warehouse_id: number
  quantity: number
  unit: string
  unit_price: AmountYuan
  total: AmountYuan
  customer?: string
  customer_id: number | null
  payment_mode: 'cash'
}
