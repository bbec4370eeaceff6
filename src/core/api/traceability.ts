import { httpClient as http, path } from '../http/client'
import type { FactoryProduct } from '../model/production'
import type { ProductTrace } from '../model/traceability'
import type { Id, Query } from './types'

/** One product's way through the factory. */
export const traceabilityApi = {
  products: () => http.get<{ products?: FactoryProduct[]; list?: FactoryProduct[] }>('/factory/traceability'),
  trace: (productId: Id, query: Query = {}) =>
    http.get<ProductTrace>(path`/factory/traceability/${productId}`, {
      params: { ...query, pageSize: '200' },
    }),
}
