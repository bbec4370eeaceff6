/*
 * Answers purchase and sales lists from the mirror, in the native app only. Both go through
 * `activeOrders`, which decides whether the mirror may answer and returns all active orders
 * sorted; the callers then cut out the page and give the full count as total.
 */
import type { ListReply } from '../../http/readList'
import type { DealQuery, PurchaseOrder, SalesOrder } from '../../model/trade/trade'
import { isNativeApp } from '@/platform/hosts/native'
import {
  type ServiceRead,
  localPage,
  isNotBlank,
  hasOnlyKnownFilters,
  latestFirst,
  localFirst,
  pageOf,
  readLocalFirst,
} from './local'

async function activeOrders<T extends PurchaseOrder | SalesOrder>(
  table: 'factory_purchases' | 'factory_sales',
  query: DealQuery,
  dayOf: (row: T) => string | undefined,
): Promise<T[] | undefined> {
  const { forceApi } = query
  // `forceApi` must be listed as known, because even `false` isn't blank and would otherwise count
  // as an unknown filter.
  if (forceApi === true || !isNativeApp() || !hasOnlyKnownFilters(query, 'forceApi')) return
  const rows = await readLocalFirst<T>(table)
  // An order without a status counts as active.
  const active = rows?.filter((row) => !row.status || row.status === 'active')
  // If no active order is left, the result is undefined and the service is asked. Orders without a
  // day of their own are sorted by `created_at`.
  if (active?.length) return latestFirst(active, (row) => dayOf(row) ?? row.created_at)
}

/** Purchases that weren't cancelled, newest first: see `localFirst`. Filters are left to the service. */
export const purchases = (query: DealQuery, load: ServiceRead<ListReply<PurchaseOrder>>) =>
  localFirst(
    '[factory] local purchases read',
    async () => {
      const orders = await activeOrders<PurchaseOrder>(
        'factory_purchases',
        query,
        (order) => order.purchase_date,
      )
      // Tests all active orders, not just the requested page.
      if (orders?.every((order) => isNotBlank(order.product_name)))
        return localPage(pageOf(orders, query), orders.length)
    },
    load,
  )

/** Sales that weren't cancelled, newest first: see `localFirst`. Filters are left to the service. */
export const sales = (query: DealQuery, load: ServiceRead<ListReply<SalesOrder>>) =>
  localFirst(
    '[factory] local sales read',
    async () => {
      const orders = await activeOrders<SalesOrder>('factory_sales', query, (order) => order.sale_date)
      if (orders) return localPage(pageOf(orders, query), orders.length)
    },
    load,
  )
