import type { AmountYuan } from '../independent'

export interface ScrapSummary {
  today?: { scrapQty?: number; inStock?: number }
  /** The rate in percent. */
  month?: { scrapRate?: string | number; scrapQty?: number }
  /** Of the rate against the same days of the month before, in percent. */
  yoyChange?: string | number
}

/** A movement into or out of a waste warehouse. */
export interface ScrapFlowRow {
  id: number
  product_name: string
  /** Below 0 goes out. */
  quantity_change: number
  /** Without its sign. */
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
  /** How many times scrap of it was taken in. */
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
