import { factoryApi } from '@/core/api/factory'
import { readAllPages } from '@/core/http/readList'
import type { SalesOrder } from '@/core/model/trade/trade'

const PAGE_SIZE = 20

/** The latest sale of a product to this customer, or else to any customer; undefined if there is none. */
export async function lastSaleOf({ product, customer }: { product: string; customer: string }) {
  const newest = async (query: { customer?: string }) => {
    // The service also returns sales whose names only contain the text, such as 螺丝刀 for 螺丝.
    const isMatch = (sale: SalesOrder) =>
      sale.product_name === product && (!query.customer || sale.customer === query.customer)
    const sales = await readAllPages(
      (page) => factoryApi.sales({ ...query, search: product, ...page }),
      PAGE_SIZE,
      isMatch,
    )
    return sales.find(isMatch)
  }
  return (customer && (await newest({ customer }))) || newest({})
}
