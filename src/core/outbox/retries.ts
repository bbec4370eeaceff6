import { serviceNow } from '@/core/clock'
import type { OutboxItem } from './item'

const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [30_000, 1_800_000]

/** Failed writes of this page: when each may be sent again automatically, and the length of that pause. */
const pauses = new Map<string, { until: number; length: number }>()

const isOver = ({ until } = { until: 0 }) => until <= performance.now()

/** Whether the write failed without a refusal or conflict, so that it is sent again automatically. */
export const isRetriedLater = (item?: { status: string; conflict?: unknown }) =>
  item?.status === 'failed' && !item.conflict

/**
 * Schedules the next automatic attempt: after a pause for a failed write, at once for a pending one, never
 * for others. Each pause is as long as the write's last one, or twice as long with `doublesPause`, for when
 * the service responds to other requests, but not to this one.
 */
export function scheduleRetry({ idempotencyKey: key, status, conflict }: OutboxItem, doublesPause = false) {
  const former = pauses.get(key)?.length
  const length = former ? Math.min(doublesPause ? former * 2 : former, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS
  if (status === 'pending') pauses.set(key, { until: 0, length: 0 })
  else if (status === 'failed' && !conflict) pauses.set(key, { until: performance.now() + length, length })
  else pauses.delete(key)
}

let pausedUntil = 0

/** Whether the service has asked for a pause before it is sent more writes. */
export const isQueuePaused = () => performance.now() < pausedUntil
/** Ends the pause, because the service has accepted a write. */
export const resumeQueue = () => void (pausedUntil = 0)

const MAX_QUEUE_PAUSE_MS = 3_600_000

/**
 * Pauses the queue for the time in a response's `Retry-After` header, in seconds or as a date, but for an
 * hour at most. The pause has at least 30 seconds: an attempt each second could itself keep the rate limit
 * exceeded. Returns the pause in ms; 0 without such a header.
 */
export function pauseQueue(headers?: Headers): number {
  const retryAfter = headers?.get('retry-after') ?? ''
  const ms = Number(retryAfter) * 1000 || Date.parse(retryAfter) - serviceNow()
  if (!(ms > 0)) return 0
  const pause = Math.min(Math.max(ms, FIRST_PAUSE_MS), MAX_QUEUE_PAUSE_MS)
  pausedUntil = performance.now() + pause
  return pause
}

/** Whether the write isn't in a pause after a failure. Also true for writes that are never sent again. */
export const isRetryPauseOver = ({ idempotencyKey }: OutboxItem) => isOver(pauses.get(idempotencyKey))

/** Whether any failed write may be sent again now. */
export const isRetryDue = () => !isQueuePaused() && [...pauses.values()].some(isOver)

/** Removes the schedules of writes that aren't waiting any more, as another window may have sent them. */
export function forgetSettled(waiting: OutboxItem[]) {
  const keys = new Set(waiting.map(({ idempotencyKey }) => idempotencyKey))
  for (const key of pauses.keys()) if (!keys.has(key)) pauses.delete(key)
}
