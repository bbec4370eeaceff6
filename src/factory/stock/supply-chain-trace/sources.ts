import { formatQuantity } from '@/core/format/quantity'
import type { TraceEntry, TraceSource } from '@/core/model/stock/traceability'

/**
 * How the entries of a source are shown: tab title, sign of the amount, CSS class, and label of the other
 * party.
 */
export const SOURCES: Record<TraceSource, { tab: string; sign: string; look: string; party: string }> = {
  采购: { tab: '采购明细', sign: '-', look: 'purchase', party: '供应商' },
  生产: { tab: '生产明细', sign: '-', look: 'production', party: '工人' },
  销售: { tab: '销售明细', sign: '+', look: 'sale', party: '客户' },
  库存: { tab: '库存日志', sign: '', look: 'stock', party: '备注' },
}

/** Date of an entry; "-" if it has none. */
export const dayOf = ({ record_date }: TraceEntry) => record_date?.slice(0, 10) || '-'
/** Quantity of an entry with its unit. */
export const quantityText = ({ quantity, unit }: TraceEntry) => formatQuantity(quantity) + (unit ?? '')
