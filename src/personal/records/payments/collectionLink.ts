import type { LocationQuery } from 'vue-router'
import { centsToYuan, formatAmount2 } from '@/core/format/money'
import { monthOf } from '@/core/format/dates'

/** A link to the payments page, with the form filled in. */
export interface CollectionLink {
  /** 0 for work without a place. */
  placeId: number
  /** The month of the work, not of the payment. */
  month?: string
  amount?: string
  recordId?: number
  /** The amount includes only daily and hourly work. */
  isForTime?: boolean
  /** Whether the form opens at once. Otherwise, only the place is selected. */
  opens?: boolean
}

const wholeNumber = (value: unknown) => (/^\d+$/.test(String(value)) ? Number(value) : undefined)

/**
 * Returns the link from the ledger by site to the payments page. The ledger covers only daily and hourly work.
 * The current month is the page's default and is left out.
 */
export function linkToCollection(place: {
  id?: number | null
  month: string
  owedFen: number
  recordId?: number
}) {
  const { id, month, owedFen, recordId } = place
  return {
    path: '/payments',
    query: {
      open: '1',
      place_id: String(id ?? 0),
      ...(owedFen > 0 && { amount: formatAmount2(centsToYuan(Math.round(owedFen))) }),
      ...(recordId ? { record_id: String(recordId) } : { work: 'time' }),
      ...(month !== monthOf() && { month }),
    },
  }
}

/** The fields in the page's address, without the month; undefined without a valid place. */
export function readCollectionLink(query: LocationQuery): CollectionLink | undefined {
  const placeId = wholeNumber(query.place_id)
  if (placeId === undefined) return undefined
  const amount = Number(query.amount ?? Number.NaN)
  return {
    placeId,
    amount: Number.isFinite(amount) && amount > 0 ? String(amount) : '',
    recordId: wholeNumber(query.record_id) || undefined,
    ...(query.work === 'time' && { isForTime: true }),
    opens: query.open === '1',
  }
}
