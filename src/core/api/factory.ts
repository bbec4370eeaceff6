import { booksApi } from './factory/books'
import { officeApi } from './factory/office'
import { payApi } from './factory/pay'
import { peopleApi } from './factory/people'
import { productsApi } from './factory/products'
import { equipmentApi, stockApi } from './factory/stock'
import { tradeApi } from './factory/trade'
import { workApi } from './factory/work'

/** Everything the service answers about one factory, one file a subject. */
export const factoryApi = {
  ...peopleApi,
  ...officeApi,
  ...workApi,
  ...productsApi,
  ...payApi,
  ...stockApi,
  ...equipmentApi,
  ...tradeApi,
  ...booksApi,
}
