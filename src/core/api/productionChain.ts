import { httpClient as http } from '../http/client'
import type { ProductionChainStatus } from '../model/work/productionChain'
import type { Id, ReadOptions } from './types'

export const productionChainApi = {
  /** Whether everything is in place to make and sell a product. */
  chainStatus: (product_id: Id, options?: ReadOptions) =>
    http.get<ProductionChainStatus>('/factory/production-chain/status', {
      ...options,
      params: { product_id },
    }),
}
