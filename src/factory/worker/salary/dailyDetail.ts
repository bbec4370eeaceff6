import { sumYuan } from '@/core/format/money'
import { quantitiesText } from '@/core/format/quantity'
import { groupBy } from '@/core/groupBy'
import type { ProductionRecord } from '@/core/model/work/production'

const dayOf = ({ work_date, created_at }: ProductionRecord) =>
  work_date || created_at?.split(/[ T]/, 1)[0] || ''

/** Total of some records: the quantities by unit as text, and the wages in yuan. */
export const totalOf = (records: ProductionRecord[]) => ({
  quantities: quantitiesText(records),
  yuan: sumYuan(records.map(({ amount }) => amount)),
})

/** A month's records by day with their totals, the newest day first. */
export const daysOf = (records: ProductionRecord[]) =>
  Array.from(groupBy(records, dayOf), ([day, ofDay]) => ({ day, records: ofDay, ...totalOf(ofDay) }))
    .filter(({ day }) => day)
    .sort((a, b) => b.day.localeCompare(a.day))
