import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import type { ListReply } from '@/core/http/readList'
import * as mirror from '@/core/mirror/localReads'
import type {
  InventoryAdjustRequest,
  InventoryLog,
  InventoryRow,
  LowStockRow,
  Material,
  MaterialList,
  MaterialQuery,
  StockHit,
  StockList,
  StockQuery,
  WarehouseInfo,
  WarehouseList,
} from '@/core/model/stock/stock'
import { outbox } from '@/core/outbox/outbox'
import type { Body, Id, Query, Rows } from '../types'

/** What lies where. */
export const stockApi = {
  inventory: ({ forceApi, ...query }: StockQuery = {}) =>
    mirror.inventory({ forceApi, ...query }, () =>
      http.get<StockList>('/factory/inventory', { params: query }),
    ),
  inventoryAdjust: (body: InventoryAdjustRequest, options?: WriteOptions) =>
    outbox.post<InventoryRow>('inventory.adjust', '/factory/inventory/adjust', body, options),
  inventoryLogs: (query?: Query) =>
    http.get<ListReply<InventoryLog>>('/factory/inventory/logs', { params: query }),
  inventoryLowStock: (query: Query = {}) =>
    http.get<Rows<LowStockRow>>('/factory/inventory/low-stock', { params: query }),
  inventorySearch: (query: Query = {}) =>
    http.get<ListReply<StockHit>>('/factory/inventory/search', { params: query }),
  inventoryMaterials: (query: MaterialQuery = {}) =>
    mirror.inventoryMaterials(query, () =>
      http.get<MaterialList>('/factory/inventory/materials', { params: query }),
    ),
  inventoryWarehouses: (query: { warehouse_id?: Id } = {}) =>
    mirror.inventoryWarehouses(query, () => http.get<WarehouseList>('/factory/inventory/warehouses')),
  materials: (query?: MaterialQuery) => http.get<MaterialList>('/factory/materials', { params: query }),
  addMaterial: (body: Body, options?: WriteOptions) =>
    http.post<Material>('/factory/materials', body, options),
  updateMaterial: (id: Id, body: Body, options?: WriteOptions) =>
    http.put<Material>(path`/factory/materials/${id}`, body, options),
  toggleMaterial: (id: Id, body: { status: string }, options?: WriteOptions) =>
    http.put(path`/factory/materials/${id}`, body, options),
  warehouses: () => mirror.warehouses(() => http.get<WarehouseList>('/factory/warehouses')),
  addWarehouse: (body: { name: string; type: string }, options?: WriteOptions) =>
    http.post<WarehouseInfo>('/factory/warehouses', body, options),
  disableWarehouse: (id: Id, options?: WriteOptions) => http.delete(path`/factory/warehouses/${id}`, options),
  batchInventory: (body: Body, options?: WriteOptions) =>
    outbox.post('batch-inventory.consume', '/factory/batch-inventory/consume', body, options),
  batchInventoryList: <T = unknown>(id: Id) =>
    http.get<{ batches: T[] }>(path`/factory/batch-inventory/${id}`),
  batchInventoryExpiring: <T = unknown>() =>
    http.get<{ batches: T[] }>('/factory/batch-inventory/expiring/all'),
}
