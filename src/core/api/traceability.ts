/*
 * Lists the traceable products and loads the trace of one.
 */
import { httpClient as http, path } from '../http/client'
import type { FactoryProduct } from '../model/work/production'
import type { ProductTrace } from '../model/stock/traceability'
import type { Id, Query } from './types'

/** One product's way through the factory. */
export const traceabilityApi = {
  products: () => http.get<{ products?: FactoryProduct[]; list?: FactoryProduct[] }>('/factory/traceability'),
  // `pageSize` follows the spread, so it wins: a query with `pageSize: '50'` still asks for 200.
  trace: (productId: Id, query: Query = {}) =>
    http.get<ProductTrace>(path`/factory/traceability/${productId}`, {
      params: { ...query, pageSize: '200' },
    }),
}
