/*
 * Loads the work records of a day, a month or a year, and works out the amount and the moment to
 * show for a single record. All periods are read month by month through `readMonth`, so the same
 * record types are left out of each. `outputFen` and `outputMoment` take one record and don't
 * depend on how it was loaded.
 */
import { independentApi } from '@/core/api/independent'
import { formatDate, monthOf, readDate } from '@/core/format/dates'
import { fenOfYuan } from '@/core/format/money'
import { readList } from '@/core/http/readList'
import type { IndependentWorkRecord } from '@/core/model/independent'
import { recordDateText } from '../recordFields'

export type Period = 'day' | 'month' | 'year'

const NO_OUTPUT = ['overtime', 'penalty', 'leave']

async function readMonth(month: string) {
  const records = readList<IndependentWorkRecord>(await independentApi.getRecords({ month }))
  // A record without a type is kept, because '' isn't in the list.
  return records.filter(({ record_type = '' }) => !NO_OUTPUT.includes(record_type))
}

/**
 * Without an id, records that agree in day, product, quantity and time of entry count as the same
 * one.
 */
const identityOf = ({ id, work_date, product_name, quantity, created_at }: IndependentWorkRecord) =>
  id == null ? [work_date, product_name, quantity, created_at].join('|') : String(id)

/** Records of today, of the month (YYYY-MM) or of its year, without overtime, penalties and leave. */
export async function readPeriod(period: Period, month: string): Promise<IndependentWorkRecord[]> {
  if (period === 'month') return readMonth(month)
  if (period === 'day') {
    // The `month` argument plays no part here.
    const today = formatDate()
    return (await readMonth(monthOf())).filter(({ work_date }) => recordDateText(work_date) === today)
  }
  // From '2026-03' this reads 2026-01 to 2026-12 at once. If one month fails, the whole year
  // fails.
  const months = Array.from({ length: 12 }, (_, index) =>
    readMonth(`${month.slice(0, 4)}-${String(index + 1).padStart(2, '0')}`),
  )
  const uniqueRecords = new Map<string, IndependentWorkRecord>()
  // `Promise.all` keeps the order of the months, so the result starts with January's records and a
  // duplicate stays where it came first.
  for (const record of (await Promise.all(months)).flat()) {
    const identity = identityOf(record)
    if (!uniqueRecords.has(identity)) uniqueRecords.set(identity, record)
  }
  return [...uniqueRecords.values()]
}

/**
 * Text must be a number as a whole: '12kg' gives 0 here, while `figure` in recordFields.ts reads
 * 12.
 */
const figure = (value: unknown) => Number(value) || 0

/** The record's amount in fen or, if it is missing (not 0), quantity times price. */
export function outputFen({ quantity, unit_price, price, amount }: IndependentWorkRecord): number {
  // With quantity 5 and price 2, a missing amount gives 10 yuan, but an amount of 0 stays 0.
  return fenOfYuan(amount ?? figure(quantity) * figure(unit_price ?? price))
}

/** The day of the work, and the time when the record was entered. */
export function outputMoment({ work_date, created_at }: IndependentWorkRecord): string {
  const entered = readDate(created_at)
  // `h23` writes midnight as 00, not 24. If the time of entry can't be read, only the day remains.
  const time = entered?.toLocaleTimeString('zh-CN', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  return [recordDateText(work_date), time].filter(Boolean).join(' ')
}
