import type { OutboxItem } from './item'

const FIRST_PAUSE_MS = 30_000

/** The writes that this page sent without an answer, and from when each may be tried again by itself. */
const pauses = new Map<string, number>()

const isOver = (until = 0) => until <= performance.now()

/** Nobody needs to see to it: the last send got no answer. */
export const isToBeRenewed = (item?: { status: string; conflict?: unknown }) =>
  item?.status === 'failed' && !item.conflict

/** Every try without an answer doubles the pause; what a person or nobody must see to is never tried by itself. */
export function planRenewal({ idempotencyKey, status, conflict, retries }: OutboxItem) {
  if (status === 'pending') pauses.set(idempotencyKey, 0)
  else if (status === 'failed' && !conflict)
    pauses.set(idempotencyKey, performance.now() + FIRST_PAUSE_MS * 2 ** (retries - 1))
  else pauses.delete(idempotencyKey)
}

export const mayRenew = ({ idempotencyKey }: OutboxItem) => isOver(pauses.get(idempotencyKey))

export const isRenewalDue = () => [...pauses.values()].some(isOver)

/** Another window may have settled some. */
export function forgetSettled(waiting: OutboxItem[]) {
  const keys = new Set(waiting.map(({ idempotencyKey }) => idempotencyKey))
  for (const key of pauses.keys()) if (!keys.has(key)) pauses.delete(key)
}
