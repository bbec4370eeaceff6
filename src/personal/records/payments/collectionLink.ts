import type { LocationQuery } from 'vue-router'
import { centsToYuan, formatAmount2 } from '@/core/format/money'
import { monthOf } from '@/core/format/dates'

/** Leads to the collection page with a place, an amount and the entry that it is for already filled in. */
export interface CollectionLink {
  /** 0 for work without a place. */
  placeId: number
  /** Of the work that is paid for. */
  month?: string
  amount?: string
  recordId?: number
  /** The debt was shown by a ledger that leaves piece work out. */
  isForTime?: boolean
  opens?: boolean
}

const wholeNumber = (value: unknown) => (/^\d+$/.test(String(value)) ? Number(value) : undefined)

/** From a place's ledger, which counts work by the day and hour. The month is left out where it is the present one, which the page opens on by itself. */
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
