import { httpClient as http, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { ScrapFlowRow, ScrapProductRank, ScrapSale, ScrapSummary, WasteStockRow } from '../model/stock/scrap'
import type { SalesOrder } from '../model/trade/trade'
import type { Query } from './types'

/** What the factory throws away, and what of it lies ready to be sold. */
export const scrapApi = {
  summary: () => http.get<ScrapSummary>('/scrap/summary'),
  list: (query?: Query) => http.get<ListReply<ScrapFlowRow>>('/scrap/list', { params: query }),
  byProduct: (query?: Query) => http.get<ScrapProductRank[]>('/scrap/by-product', { params: query }),
  wasteInventory: () => http.get<WasteStockRow[] | { list: WasteStockRow[] }>('/scrap/waste-inventory'),
  /** Sent at once or not at all: the buyer stands there with the cash. */
  sell: (sale: ScrapSale, options: WriteOptions = {}) =>
    http.post<SalesOrder>('/factory/sales', { ...sale, idempotency_key: options.idempotencyKey }, options),
}
