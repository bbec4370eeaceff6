import { booksApi } from './factory/books'
import { officeApi } from './factory/office'
import { payApi } from './factory/pay'
import { peopleApi } from './factory/people'
import { productsApi } from './factory/products'
import { equipmentApi, stockApi } from './factory/stock'
import { tradeApi } from './factory/trade'
import { workApi } from './factory/work'

/** Requests about a factory, collected from the files of the subjects. */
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
