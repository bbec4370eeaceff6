import { quantitiesText } from '@/core/format/quantity'
import { groupBy } from '@/core/groupBy'
import type { ProductionRecord } from '@/core/model/work/production'

const dayOf = ({ work_date, created_at }: ProductionRecord) =>
  work_date || created_at?.split(/[ T]/, 1)[0] || ''

/** What some records come to; added in fen, as the service does. */
export function totalOf(records: ProductionRecord[]) {
  const fen = records.reduce((sum, { amount }) => sum + Math.round((Number(amount) || 0) * 100), 0)
  return { quantities: quantitiesText(records), yuan: fen / 100 }
}

/** A month's records by day, the newest day first. */
export const daysOf = (records: ProductionRecord[]) =>
  Array.from(groupBy(records, dayOf), ([day, ofDay]) => ({ day, records: ofDay, ...totalOf(ofDay) }))
    .filter(({ day }) => day)
    .sort((a, b) => b.day.localeCompare(a.day))
