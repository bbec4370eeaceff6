import { formatConflictMessage, type ConflictInfo } from '@/core/http/errors'
import type { StoreScope } from '@/core/mirror/scope'

/**
 * The states of a write. "acked": accepted by the service. "failed": failed or in conflict. "dead": failed so
 * often that only the user can send it again. "rejected": refused by the service.
 */
export const OUTBOX_STATUS = {
  PENDING: 'pending',
  SYNCING: 'syncing',
  ACKED: 'acked',
  FAILED: 'failed',
  DEAD: 'dead',
  REJECTED: 'rejected',
} as const

type OutboxStatus = (typeof OUTBOX_STATUS)[keyof typeof OUTBOX_STATUS]

/** After this many failures, a write is no longer sent automatically. */
export const OUTBOX_MAX_RETRIES = 8

/** One write, kept on the device until the service has accepted it. */
export interface OutboxItem {
  idempotencyKey: string
  /** The entity and the action: "records.submit", "staff.update". */
  domain: string
  payload: { method: string; url: string; data?: unknown; params?: object }
  /** Names what the write changes if its URL doesn't. A newer write with this subject replaces this one. */
  subject?: string
  /** Describes the entry for the user. */
  summary?: string
  /** The only account for which it is stored, shown and sent. Set from the table that holds it. */
  scope: StoreScope
  /** The factory that the entry was made for. It is never booked in another one. */
  factory?: string
  status: OutboxStatus
  retries: number
  serverId: string | number | null
  lastError: string | null
  conflict?: ConflictInfo | null
  /** By this device's clock, but never the same twice: determines the order of entries. */
  createdAt: number
  /** The time of entry by the service's clock. It is the time that counts if the entry arrives late. */
  enteredAt?: number
  updatedAt: number
}

const LABELS: Record<string, string> = {
  pending: '待同步',
  syncing: '同步中',
  acked: '已入账',
  failed: '同步失败',
  dead: '需处理',
  rejected: '已拒绝',
}

/** The status of a write as text; an unknown status is returned as it is. */
export const outboxStatusLabel = (status: string, { conflict = false } = {}) =>
  conflict ? '冲突待确认' : (LABELS[status] ?? status)

const UNSETTLED: string[] = ['pending', 'syncing', 'failed', 'dead', 'rejected']

/** Whether any write hasn't been accepted yet, including refused ones. */
export const hasUnsettledOutbox = (items: { status: string }[]) =>
  items.some(({ status }) => UNSETTLED.includes(status))

/** Whether the user may discard the write: the service has refused it, or found a conflict. */
export const isDiscardable = (item: OutboxItem) => item.status === 'rejected' || Boolean(item.conflict)

/** Whether the user waits for this write. Marking an announcement as read isn't an entry. */
export const isEntry = ({ domain }: Pick<OutboxItem, 'domain'>) => domain !== 'announce.mark-read'

/** Whether the result of a write is still open: it is neither accepted, refused nor in conflict. */
export const isUnfinished = (item?: { status: string; conflict?: unknown }) =>
  Boolean(item) && !item!.conflict && !['acked', 'rejected'].includes(item!.status)

/** Whether a write may be sent automatically, which includes one whose sending was interrupted. */
export const isSendable = ({ status, conflict, retries }: OutboxItem) =>
  !conflict &&
  (status === 'pending' || status === 'syncing' || (status === 'failed' && retries < OUTBOX_MAX_RETRIES))

let lastMoment = 0

/** The current time, but never the same twice, so that two quick edits keep their order. */
export const nextMoment = () => (lastMoment = Math.max(Date.now(), lastMoment + 1))

/** Dates new writes after these, even if the device's clock was set back. */
export function startAfter(items: OutboxItem[]) {
  for (const { createdAt } of items) lastMoment = Math.max(lastMoment, createdAt)
}

/** Marks a write as being sent. Like all `mark` functions, it returns a changed copy and stores nothing. */
export const markSyncing = (item: OutboxItem): OutboxItem => ({
  ...item,
  status: 'syncing',
  updatedAt: nextMoment(),
})

/** Marks a write as accepted, with the id that the service has returned. */
export function markAcked(item: OutboxItem, response: unknown): OutboxItem {
  const { id, transaction_id, data } = Object(response)
  const serverId = id ?? data?.id ?? transaction_id ?? data?.transaction_id ?? item.serverId
  return { ...item, status: 'acked', serverId, lastError: null, updatedAt: nextMoment() }
}

/** Marks a write as conflicting. Its status is "failed", but it is only sent again when the user wants it. */
export function markConflict(item: OutboxItem, found: ConflictInfo): OutboxItem {
  const conflict = { ...found, message: formatConflictMessage(found) }
  return { ...item, status: 'failed', conflict, lastError: conflict.message, updatedAt: nextMoment() }
}

/** Marks a write as refused by the service. */
export const markRejected = (item: OutboxItem, reason: string): OutboxItem => ({
  ...item,
  status: 'rejected',
  lastError: reason || '操作被拒绝，请检查原因后处理',
  conflict: null,
  updatedAt: nextMoment(),
})

/**
 * Marks a write as failed, or as "dead" after too many attempts. Without `counts`, only a first attempt adds
 * to `retries`.
 */
export function markFailed(item: OutboxItem, reason: string, counts = true): OutboxItem {
  const retries = counts ? item.retries + 1 : Math.max(item.retries, 1)
  const status = retries >= OUTBOX_MAX_RETRIES ? 'dead' : 'failed'
  const lastError = reason || 'flush failed'
  return { ...item, status, retries, lastError, conflict: null, updatedAt: nextMoment() }
}

/**
 * The payload for sending a conflicting write again. It expects the service's current values, which the user
 * has just seen. With the former ones it would be refused again.
 */
export function withCurrentSnapshot({ payload, conflict }: OutboxItem): OutboxItem['payload'] {
  const { expected_snapshot: seen } = Object(payload.data) as { expected_snapshot?: object }
  const server: Record<string, unknown> = { quantity: conflict?.server?.qty, ...conflict?.server }
  if (!conflict?.server || !seen) return payload
  const read = Object.entries(seen).map(([field, value]) => [
    field,
    server[field] === undefined ? value : server[field],
  ])
  return { ...payload, data: { ...Object(payload.data), expected_snapshot: Object.fromEntries(read) } }
}
