import { serviceNow } from '@/core/clock'
import type { OutboxItem } from './item'

const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [30_000, 1_800_000]

/** The writes of this page that failed: from when each may be tried again by itself, and how long that pause is. */
const pauses = new Map<string, { until: number; length: number }>()

const isOver = ({ until } = { until: 0 }) => until <= performance.now()

/** Nobody needs to see to it: the last send got no answer. */
export const isRetriedLater = (item?: { status: string; conflict?: unknown }) =>
  item?.status === 'failed' && !item.conflict

/**
 * Plans the next try of a failed write, unless a person has to see to it or it is settled. The pause doubles when the
 * service answers other requests, but not this one (`isAgain`).
 */
export function scheduleRetry({ idempotencyKey: key, status, conflict }: OutboxItem, isAgain = false) {
  const former = pauses.get(key)?.length
  const length = former ? Math.min(isAgain ? former * 2 : former, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS
  if (status === 'pending') pauses.set(key, { until: 0, length: 0 })
  else if (status === 'failed' && !conflict) pauses.set(key, { until: performance.now() + length, length })
  else pauses.delete(key)
}

let heldUntil = 0

/** Whether the service asked not to be sent anything yet. */
export const isQueuePaused = () => performance.now() < heldUntil

const LONGEST_HOLD_MS = 3_600_000

/** Holds the queue back for as long as a response says in `Retry-After`, in seconds or as a date; returns the ms. */
export function pauseQueue(headers?: Headers): number {
  const asked = headers?.get('retry-after') ?? ''
  const ms = Number(asked) * 1000 || Date.parse(asked) - serviceNow()
  if (!(ms > 0)) return 0
  const held = Math.min(ms, LONGEST_HOLD_MS)
  heldUntil = performance.now() + held
  return held
}

export const mayRetry = ({ idempotencyKey }: OutboxItem) => isOver(pauses.get(idempotencyKey))

export const isRetryDue = () => !isQueuePaused() && [...pauses.values()].some(isOver)

/** Another window may have settled some. */
export function forgetSettled(waiting: OutboxItem[]) {
  const keys = new Set(waiting.map(({ idempotencyKey }) => idempotencyKey))
  for (const key of pauses.keys()) if (!keys.has(key)) pauses.delete(key)
}
