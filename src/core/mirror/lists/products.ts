import type { Rows } from '../../api/types'
import type { FactoryProduct } from '../../model/products/products'
import { type Ask, fromHere, localFirst, readLocalFirst } from './local'

export const products = (ask: Ask<Rows<FactoryProduct>>) =>
  localFirst(
    '[factory] local products read',
    async () => {
      const rows = await readLocalFirst<FactoryProduct>('factory_products')
      if (rows?.length) return fromHere(rows)
    },
    ask,
  )
