/*
 * Builds the requests for stock, materials, warehouses, equipment, tools, scrap and the tracing of
 * products. Some stock reads go through `mirror`, which gets the query and a function that makes
 * the HTTP request; the other reads call `http` themselves. Writes through `outbox` name a domain
 * and can be queued, while those through `http` need a connection. Reply shapes differ between
 * endpoints: some are lists in an object, some bare arrays, and some may be either. `sell` also
 * copies the idempotency key from its options into the body.
 */
import { httpClient as http, path, type WriteOptions } from '../../http/client'
import { type ListReply, withNames } from '../../http/readList'
import * as mirror from '../../mirror/reads'
import type {
  InventoryAdjustRequest,
  InventoryLog,
  InventoryRow,
  LowStockRow,
  Material,
  MaterialFields,
  MaterialList,
  MaterialQuery,
  NewWarehouse,
  StockBatch,
  StockHit,
  StockList,
  StockQuery,
  TransferRequest,
  WarehouseFields,
  WarehouseInfo,
  WarehouseList,
  WarehouseTransferRecord,
} from '../../model/stock/stock'
import { outbox } from '../../outbox/outbox'
import type { Id, PageQuery, Rows, UnspecifiedBody } from '../types'
import type {
  EquipmentFields,
  EquipmentRecord,
  MaintenanceRecord,
  NewMaintenance,
} from '../../model/stock/equipment'
import type {
  NewHandOut,
  NewToolMachine,
  ToolIssue,
  ToolLoan,
  ToolMachine,
  ToolMachineUse,
  ToolReturn,
} from '../../model/stock/tools'
import type {
  ScrapFlowRow,
  ScrapProductRank,
  ScrapSale,
  ScrapSummary,
  WasteStockRow,
} from '../../model/stock/scrap'
import type { SalesOrder } from '../../model/trade/trade'
import type { FactoryProduct } from '../../model/products/products'
import type { ProductTrace, TraceSource } from '../../model/stock/traceability'

/** Adds and changes materials. Without a connection, the call fails, but the write is queued. */
export const materialApi = {
  // Queued under its own domain. The promise resolves with the new material only if the server has
  // answered.
  create: (body: MaterialFields, options?: WriteOptions) =>
    outbox.post<Material>('materials.create', '/factory/materials', body, options),
  // Takes just the fields to change. `stockApi` offers this same function as `updateMaterial` and
  // `toggleMaterial`, so toggling flips nothing by itself: the caller must put the new state into
  // the body.
  update: (id: Id, body: Partial<MaterialFields>, options?: WriteOptions) =>
    outbox.put<Material>('materials.update', path`/factory/materials/${id}`, body, options),
}

/**
 * Filters for the log of stock movements. All are optional and are sent as URL parameters.
 */
interface MovesQuery extends PageQuery {
  limit?: number
  /** Type of the item or of the stock movement. */
  type?: string
  item_id?: Id
  warehouse_id?: Id
}

/** Stock levels and movements, materials, batches and active warehouses. */
export const stockApi = {
  // `forceApi` is an instruction for the mirror and not a filter of the server, so it is split off
  // before the request is built. With {forceApi: true}, the mirror gets the flag, and the request
  // has no parameters.
  inventory: ({ forceApi, ...query }: StockQuery = {}) =>
    mirror.inventory({ forceApi, ...query }, () =>
      http.get<StockList>('/factory/inventory', { params: query }),
    ),
  // The typed row arrives only when the server has answered. A queued adjustment rejects, so
  // callers must not treat that rejection as a lost write.
  inventoryAdjust: (body: InventoryAdjustRequest, options?: WriteOptions) =>
    outbox.post<InventoryRow>('inventory.adjust', '/factory/inventory/adjust', body, options),
  inventoryLogs: (query?: MovesQuery) =>
    http.get<ListReply<InventoryLog>>('/factory/inventory/logs', { params: query }),
  inventoryLowStock: (query: { warehouse_id?: Id; type?: string } = {}) =>
    http.get<Rows<LowStockRow>>('/factory/inventory/low-stock', { params: query }),
  inventorySearch: (query: { keyword?: string } = {}) =>
    http.get<ListReply<StockHit>>('/factory/inventory/search', { params: query }),
  // The mirror and the request get the same query, as there is no flag to split off here.
  inventoryMaterials: (query: MaterialQuery = {}) =>
    mirror.inventoryMaterials(query, () =>
      http.get<MaterialList>('/factory/inventory/materials', { params: query }),
    ),
  inventoryWarehouses: (query: { warehouse_id?: Id } = {}) =>
    mirror.inventoryWarehouses(query, () => http.get<WarehouseList>('/factory/inventory/warehouses')),
  // Asks the server directly and uses another URL than `inventoryMaterials`, although both replies
  // have the same type.
  materials: (query?: MaterialQuery) => http.get<MaterialList>('/factory/materials', { params: query }),
  addMaterial: materialApi.create,
  updateMaterial: materialApi.update,
  toggleMaterial: materialApi.update,
  warehouses: () => mirror.warehouses(() => http.get<WarehouseList>('/factory/warehouses')),
  // Adding and disabling a warehouse aren't queued, unlike `multiWarehouseApi.update`.
  addWarehouse: (body: NewWarehouse, options?: WriteOptions) =>
    http.post<WarehouseInfo>('/factory/warehouses', body, options),
  /** A disabled warehouse can't be enabled again. */
  disableWarehouse: (id: Id, options?: WriteOptions) => http.delete(path`/factory/warehouses/${id}`, options),
  // The type of the body says nothing about its fields, so the compiler won't find a wrong one.
  batchInventory: (body: UnspecifiedBody, options?: WriteOptions) =>
    outbox.post('batch-inventory.consume', '/factory/batch-inventory/consume', body, options),
  batchInventoryList: (itemId: Id) =>
    http.get<{ batches: StockBatch[] }>(path`/factory/batch-inventory/${itemId}`),
  batchInventoryExpiring: () => http.get<{ batches: StockBatch[] }>('/factory/batch-inventory/expiring/all'),
}

/**
 * Offered below under two names, which therefore load the same records. `addEquipmentMaintenance`
 * posts to the same URL.
 */
const repairs = (id: Id, query?: PageQuery) =>
  http.get<ListReply<MaintenanceRecord>>(path`/factory/equipment/${id}/maintenance`, { params: query })

/** Equipment with its repairs; tools that were lent or handed out, and the machines they are for. */
export const equipmentApi = {
  toolMachines: () => http.get<ListReply<ToolMachine>>('/factory/tool-machines'),
  // Sent directly, whereas loans, returns and issues of tools can be queued.
  toolMachineCreate: (body: NewToolMachine, options?: WriteOptions) =>
    http.post('/factory/tool-machines', body, options),
  toolMachineHistory: (id: Id) =>
    http.get<ListReply<ToolMachineUse>>(path`/factory/tool-machines/${id}/history`),
  toolLoans: (query: PageQuery = {}) => http.get('/factory/tool-loans', { params: query }),
  toolLoansOutstanding: () => http.get<ListReply<ToolLoan>>('/factory/tool-loans/outstanding'),
  // Lending and handing out take the same body type, so the compiler doesn't notice if the two
  // calls are mixed up. Only a loan has a matching call for its return.
  toolLoanCreate: (body: NewHandOut, options?: WriteOptions) =>
    outbox.post('tools.loan', '/factory/tool-loans', body, options),
  // `id` is that of the loan, not of the tool. The return is posted below the loan's URL.
  toolLoanReturn: (id: Id, body: ToolReturn, options?: WriteOptions) =>
    outbox.post('tools.return', path`/factory/tool-loans/${id}/returns`, body, options),
  toolIssues: (query: PageQuery = {}) =>
    http.get<ListReply<ToolIssue>>('/factory/tool-issues', { params: query }),
  toolIssueCreate: (body: NewHandOut, options?: WriteOptions) =>
    outbox.post('tools.issue', '/factory/tool-issues', body, options),
  equipment: (query?: PageQuery & { keyword?: string }) =>
    http.get<ListReply<EquipmentRecord>>('/factory/equipment', { params: query }),
  addEquipment: (body: EquipmentFields, options?: WriteOptions) =>
    outbox.post('equipment.create', '/factory/equipment', body, options),
  updateEquipment: (id: Id, body: Partial<EquipmentFields>, options?: WriteOptions) =>
    outbox.put('equipment.update', path`/factory/equipment/${id}`, body, options),
  // A delete has no body here; the undefined keeps `options` in its place.
  deleteEquipment: (id: Id, options?: WriteOptions) =>
    outbox.delete('equipment.delete', path`/factory/equipment/${id}`, undefined, options),
  equipmentMaintenance: repairs,
  equipmentRepairLogs: repairs,
  addEquipmentMaintenance: (id: Id, body: NewMaintenance, options?: WriteOptions) =>
    outbox.post('equipment.maintenance', path`/factory/equipment/${id}/maintenance`, body, options),
  faultTickets: (query?: PageQuery & { status?: string }) =>
    http.get('/factory/equipment/fault-tickets', { params: query }),
  // Changes nothing but the status. `id` is that of the ticket, not of the equipment.
  updateFaultTicketStatus: (id: Id, body: { status: string }, options?: WriteOptions) =>
    outbox.put('equipment.fault-status', path`/factory/equipment/fault-tickets/${id}/status`, body, options),
}

/** All warehouses of the factory, including disabled ones, and transfers between them. */
export const multiWarehouseApi = {
  // Reads from the server without the mirror, unlike `stockApi.warehouses`.
  list: () => http.get<WarehouseList>('/factory/multi-warehouse/list'),
  update: (id: Id, body: WarehouseFields, options?: WriteOptions) =>
    outbox.put<WarehouseInfo>(
      'multi-warehouse.update',
      path`/factory/multi-warehouse/warehouse/${id}`,
      body,
      options,
    ),
  move: (body: TransferRequest, options?: WriteOptions) =>
    outbox.post('multi-warehouse.transfer', '/factory/multi-warehouse/transfer', body, options),
  transfers: (query: PageQuery & { warehouse_id?: Id } = {}) =>
    http.get<ListReply<WarehouseTransferRecord>>('/factory/multi-warehouse/transfers', { params: query }),
}

/**
 * The scrap endpoints call the limits of a period `dateFrom` and `dateTo`, but tracing uses
 * `startDate` and `endDate`. The names go to the server unchanged, so they can't be swapped.
 */
interface Days {
  dateFrom?: string
  dateTo?: string
}

/** Statistics, movements and stock of the waste warehouses, and the sale of scrap. */
export const scrapApi = {
  summary: () => http.get<ScrapSummary>('/scrap/summary'),
  // The rows pass through `withNames`, which is given `unit` and `product_unit` as the names under
  // which the unit can arrive. Callers read `unit`.
  list: (query?: PageQuery & Days & { direction?: 'in' | 'out'; keyword?: string }) =>
    http
      .get<ListReply<ScrapFlowRow>>('/scrap/list', { params: query })
      .then((response) => withNames(response, { unit: ['unit', 'product_unit'] })),
  byProduct: (query?: Days) => http.get<ScrapProductRank[]>('/scrap/by-product', { params: query }),
  // The reply is either a bare array or an object with a `list`, so callers must handle both.
  wasteInventory: () => http.get<WasteStockRow[] | { list: WasteStockRow[] }>('/scrap/waste-inventory'),
  /** Never queued, because the buyer is present with the cash. */
  sell: (sale: ScrapSale, options: WriteOptions = {}) =>
    http.post<SalesOrder>('/factory/sales', { ...sale, idempotency_key: options.idempotencyKey }, options),
}

/**
 * Filters for one product's entries. A page size set by the caller has no effect, because `trace`
 * writes its own after spreading the query.
 */
interface TraceQuery extends PageQuery {
  startDate?: string
  endDate?: string
  source?: TraceSource
}

/** A product's purchases, production, sales and stock movements as one list, in pages of 200 entries. */
export const traceabilityApi = {
  // The products can be under `products` or under `list`, and both may be absent.
  products: () => http.get<{ products?: FactoryProduct[]; list?: FactoryProduct[] }>('/factory/traceability'),
  // The order matters: `pageSize` follows the spread, so 200 wins over a value in the query. A
  // caller that counts pages must reckon with 200 entries, so 450 entries take three pages.
  trace: (productId: Id, query: TraceQuery = {}) =>
    http.get<ProductTrace>(path`/factory/traceability/${productId}`, {
      params: { ...query, pageSize: '200' },
    }),
}
