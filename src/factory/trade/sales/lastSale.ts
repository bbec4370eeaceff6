import { factoryApi } from '@/core/api/factory'
import type { SalesOrder } from '@/core/model/trade/trade'

/** What a product was last sold for: to this customer, else to anybody. */
export async function lastSaleOf({ product, customer }: { product: string; customer: string }) {
  const newest = async (query: object): Promise<SalesOrder | undefined> => {
    const { list } = await factoryApi.sales({ ...query, search: product, page: 1, pageSize: 5 })
    return list.find(({ product_name }) => product_name === product)
  }
  return (customer && (await newest({ customer }))) || newest({})
}
