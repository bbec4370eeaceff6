import { factoryApi } from '@/core/api/factory'
import type { SalesOrder } from '@/core/model/trade/trade'

/** The latest sale of a product to this customer, or else to any customer; undefined if there is none. */
export async function lastSaleOf({ product, customer }: { product: string; customer: string }) {
  const newest = async (query: object): Promise<SalesOrder | undefined> => {
    const { list } = await factoryApi.sales({ ...query, search: product, page: 1, pageSize: 5 })
    return list.find(({ product_name }) => product_name === product)
  }
  return (customer && (await newest({ customer }))) || newest({})
}
