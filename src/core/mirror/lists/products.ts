/*
 * Answers the product list from the mirror, unpaged and with the number of rows as total; without
 * any rows there, `localFirst` asks the service.
 */
import type { Rows } from '../../api/types'
import type { FactoryProduct } from '../../model/products/products'
import { type ServiceRead, localPage, localFirst, readLocalFirst } from './local'

/** All products of the factory, including deactivated ones: see `localFirst`. */
export const products = (load: ServiceRead<Rows<FactoryProduct>>) =>
  localFirst(
    '[factory] local products read',
    async () => {
      const rows = await readLocalFirst<FactoryProduct>('factory_products')
      if (rows?.length) return localPage(rows)
    },
    load,
  )
