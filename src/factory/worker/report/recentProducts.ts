import type { ProductionRecord } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import { localStore } from '@/platform/device/storage'

const RECENT = 'recent_report_products'
const MAX_RECENT = 5

function recentIds(): string[] {
  const ids = localStore.getJson<unknown>(RECENT)
  return Array.isArray(ids) ? ids.map(String) : []
}

/** Stores on this device that the product was reported last. */
export const rememberReported = (id: number) =>
  localStore.setJson(RECENT, [...new Set([String(id), ...recentIds()])].slice(0, MAX_RECENT))

/**
 * Up to five products that the worker reported recently, in the order of `products`, so that each keeps its
 * place. On a new phone they are taken from `records`.
 */
export function recentlyReported(products: FactoryProduct[], records: ProductionRecord[] = []) {
  const known = recentIds()
  const ids = known.length ? known : records.map(({ product_id }) => String(product_id))
  return products.filter(({ id }) => ids.includes(String(id))).slice(0, MAX_RECENT)
}
