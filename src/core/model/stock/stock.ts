import type { AmountCents, AmountYuan } from '../independent'
import type { Flag } from '../user'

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
  /** Null if the stock has several units. */
  total_quantity?: number | null
  total_unit?: string | null
}

export type WarehouseFields = Partial<Pick<WarehouseInfo, 'name' | 'type' | 'address'>>
export type NewWarehouse = Required<Pick<WarehouseInfo, 'name' | 'type'>>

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
  /**
   * Keys of recent entries that the quantity includes. A device that still waits for the response to one of
   * them doesn't count it again.
   */
  idempotency_keys?: string[]
}

/** An item whose stock in a warehouse is below its threshold. */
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

/** An item found by the stock search, with its stock in total and by warehouse. */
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
  /** Load from the service; the copy on this device is used only if there is no response. */
  forceApi?: boolean
}

/** The rows, under either name. */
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

/** A stock movement. `quantity` and `quantity_change` are the same value under an older and a newer name. */
export interface InventoryLog {
  id: number
  change_type: string
  item_name?: string | null
  item_unit?: string | null
  warehouse_name?: string | null
  quantity?: number
  quantity_change?: number
  quantity_after?: number | null
  remark?: string | null
  ref_id?: number | string | null
  created_at?: string
  created_at_text?: string
}

/** One of the two movements of a transfer: outgoing or incoming. */
export interface WarehouseTransferRecord extends InventoryLog {
  material_name?: string | null
  material_spec?: string
  material_unit?: string | null
  operator_name?: string | null
}

/** Goods that were received or produced together. */
export interface StockBatch {
  id: number
  batch_no: string
  quantity: number
  unit?: string
  production_date?: string | null
  expiry_date?: string | null
  status?: string
  item_name?: string
  material_name?: string
}

/** A change of an item's stock in a warehouse, with the quantity that the user saw before. */
export interface InventoryAdjustRequest {
  warehouse_id: number
  material_id: number
  /** Negative if stock is removed. */
  quantity: number
  change_type: string
  remark?: string
  expected_snapshot: { quantity: number }
}

export interface TransferRequest {
  from_warehouse_id: number
  to_warehouse_id: number
  material_id: number
  quantity: number
  remark?: string
}

/** The fields of a material's form. */
export type MaterialFields = Pick<Material, 'name'> &
  Partial<Omit<Material, 'id' | 'name' | 'is_group' | 'reference_price_cents'>> & {
    is_group?: Flag | boolean
  }
