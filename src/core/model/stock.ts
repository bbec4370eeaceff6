import type { AmountCents, AmountYuan } from './independent'
import type { Flag } from './user'

/** A stock material, or a group of them. */
export interface Material {
  id: number
  name: string
  spec?: string | null
  specification?: string | null
  model?: string | null
  code?: string | null
  unit?: string
  category?: string | null
  status?: string | number | boolean | null
  parent_id?: number | null
  is_group?: Flag
  material_grade?: string | null
  unit_cost?: AmountYuan | null
  weight_per_unit?: number | null
  reference_price?: AmountYuan | null
  reference_price_cents?: AmountCents | null
  safety_stock?: number | null
  min_stock?: number | null
}

export interface WarehouseInfo {
  id: number
  name: string
  type?: string
  address?: string | null
  status?: string | number | boolean | null
  item_count?: number
  /** Null when the stock is counted in several units. */
  total_quantity?: number | null
  total_unit?: string | null
}

export type StockItemType = 'material' | 'product'

/** The stock of one item in one warehouse. */
export interface InventoryRow {
  id?: number
  warehouse_id: number
  /** The item's id, a material's or a product's. */
  material_id: number
  item_id?: number
  quantity: number
  unit_cost?: AmountYuan | null
  material_name?: string | null
  warehouse_name?: string | null
  item_name?: string | null
  item_spec?: string | null
  item_unit?: string | null
  item_type?: StockItemType
}

export interface LowStockRow {
  material_id: number
  warehouse_id: number
  material_name: string
  warehouse_name?: string
  unit?: string
  quantity: number
  threshold: number
  shortage: number
}

export interface StockHit {
  material_id: number
  name: string
  kind: StockItemType
  unit?: string
  spec?: string | null
  total: number
  stocks: Array<{ warehouse_id: number; warehouse_name: string; quantity: number }>
}

export interface StockQuery {
  warehouse_id?: number | string
  type?: string
  keyword?: string
  pageSize?: number
}

/** The same rows under two names, as older and newer screens read them. */
export interface StockList {
  inventory?: InventoryRow[]
  list?: InventoryRow[]
}

export interface MaterialQuery {
  status?: string
  category?: string
  keyword?: string
  warehouse_id?: number | string
  page?: number
  pageSize?: number
}

export interface MaterialList {
  list?: Material[]
  materials?: Material[]
  total?: number
}

export interface WarehouseList {
  list?: WarehouseInfo[]
  warehouses?: WarehouseInfo[]
}
