import { booksApi } from './factory/books'
import { officeApi } from './factory/office'
import { payApi } from './factory/pay'
import { peopleApi } from './factory/people'
import { productsApi } from './factory/products'
import { equipmentApi, stockApi } from './factory/stock'
import { tradeApi } from './factory/trade'
import { workApi } from './factory/work'

/** The most common requests about a factory. The others are only in the files of their subjects. */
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
