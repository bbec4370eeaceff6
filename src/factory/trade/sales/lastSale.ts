import { factoryApi } from '@/core/api/factory'
import { readList } from '@/core/http/readList'
import type { SalesOrder } from '@/core/model/trade/trade'

/** Only this many sales are searched: an older price would hardly be right. */
const PAGE_SIZE = 100

/** The latest sale of a product to this customer, or else to any customer; undefined if there is none. */
export async function lastSaleOf({ product, customer }: { product: string; customer: string }) {
  const newest = async (query: { customer?: string }) => {
    const sales = await factoryApi.sales({ ...query, search: product, page: 1, pageSize: PAGE_SIZE })
    // The service also returns sales whose names only contain the text, such as 螺丝刀 for 螺丝.
    return readList<SalesOrder>(sales).find(
      (sale) => sale.product_name === product && (!query.customer || sale.customer === query.customer),
    )
  }
  return (customer && (await newest({ customer }))) || newest({})
}
