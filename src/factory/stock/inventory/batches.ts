import { serviceNow } from '@/core/clock'
import { dayAfter, readDate } from '@/core/format/dates'
import type { StockBatch } from '@/core/model/stock/stock'

const DAY_MS = 86_400_000

/** Days until the batch expires, rounded up; 0 from its expiry date on, undefined without one. */
export function daysToExpiry({ expiry_date }: StockBatch, now = serviceNow()): number | undefined {
  const end = readDate(expiry_date)?.getTime()
  return end === undefined ? undefined : Math.max(0, Math.ceil((end - now) / DAY_MS))
}

/**
 * Whether the batch has expired, or the service marks it as expired. With an expiry date without a time, the
 * batch can be used until the end of that day.
 */
export function isExpired({ status, expiry_date }: StockBatch, now = serviceNow()) {
  const isDay = expiry_date?.length === 'YYYY-MM-DD'.length
  const end = readDate(isDay ? dayAfter(expiry_date) : expiry_date)
  return status === 'expired' || (end !== undefined && end.getTime() <= now)
}
