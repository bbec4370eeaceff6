import { serviceNow } from '@/core/clock'
import { readDate } from '@/core/format/dates'
import type { StockBatch } from '@/core/model/stock/stock'

const DAY_MS = 86_400_000

/** Days until the batch expires, rounded up; 0 if it has expired, undefined if it has no expiry date. */
export function daysToExpiry({ expiry_date }: StockBatch, now = serviceNow()): number | undefined {
  const end = readDate(expiry_date)?.getTime()
  return end === undefined ? undefined : Math.max(0, Math.ceil((end - now) / DAY_MS))
}

/** Whether the expiry date is today or earlier, or the service marks the batch as expired. */
export const isExpired = (batch: StockBatch, now = serviceNow()) =>
  batch.status === 'expired' || daysToExpiry(batch, now) === 0
