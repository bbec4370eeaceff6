import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type {
  Material,
  TransferRequest,
  WarehouseInfo,
  WarehouseList,
  WarehouseTransferRecord,
} from '../model/stock/stock'
import { outbox } from '../outbox/outbox'
import type { Body, Id, Query } from './types'

/** All warehouses of the factory, also those out of use, and the goods that go from one to another. */
export const multiWarehouseApi = {
  list: () => http.get<WarehouseList>('/factory/multi-warehouse/list'),
  update: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put<WarehouseInfo>(
      'multi-warehouse.update',
      path`/factory/multi-warehouse/warehouse/${id}`,
      body,
      options,
    ),
  move: (body: TransferRequest, options?: WriteOptions) =>
    outbox.post('multi-warehouse.transfer', '/factory/multi-warehouse/transfer', body, options),
  transfers: (query: Query = {}) =>
    http.get<ListReply<WarehouseTransferRecord>>('/factory/multi-warehouse/transfers', { params: query }),
}

/** What a keeper writes down about materials outlives a lost connection. */
export const materialApi = {
  create: (body: Body, options?: WriteOptions) =>
    outbox.post<Material>('materials.create', '/factory/materials', body, options),
  update: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put<Material>('materials.update', path`/factory/materials/${id}`, body, options),
}
