import type { ProductionRecord } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import { localStore } from '@/platform/device/storage'

const RECENT = 'recent_report_products'
const MOST = 5

function recentIds(): string[] {
  const ids = localStore.getJson<unknown>(RECENT)
  return Array.isArray(ids) ? ids.map(String) : []
}

export const rememberReported = (id: number) =>
  localStore.setJson(RECENT, [...new Set([String(id), ...recentIds()])].slice(0, MOST))

/**
 * What this worker reported last, in the list's own order, so that each keeps its place. A new phone remembers nothing:
 * then the records on the service tell.
 */
export function recentlyReported(products: FactoryProduct[], records: ProductionRecord[] = []) {
  const known = recentIds()
  const ids = known.length ? known : records.map(({ product_id }) => String(product_id))
  return products.filter(({ id }) => ids.includes(String(id))).slice(0, MOST)
}
