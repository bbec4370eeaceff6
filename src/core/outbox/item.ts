import { formatConflictMessage, type ConflictInfo } from '@/core/http/errors'
import type { StoreScope } from '@/core/mirror/scope'

export const OUTBOX_STATUS = {
  PENDING: 'pending',
  SYNCING: 'syncing',
  ACKED: 'acked',
  FAILED: 'failed',
  DEAD: 'dead',
  REJECTED: 'rejected',
} as const

type OutboxStatus = (typeof OUTBOX_STATUS)[keyof typeof OUTBOX_STATUS]

export const OUTBOX_MAX_RETRIES = 8

/** One write, kept on the device until the service has accepted it. */
export interface OutboxItem {
  idempotencyKey: string
  /** The entity and the action: "records.submit", "staff.update". */
  domain: string
  payload: { method: string; url: string; data?: unknown; params?: object }
  /** What a write is about, where its address doesn't tell; a newer one about the same makes older ones void. */
  subject?: string
  /** What was entered, in the words of the person who did. */
  summary?: string
  /** Whose write this is: it is only ever stored, sent and shown there. Told by the table that holds it. */
  scope: StoreScope
  /** The factory that it was entered for; whoever has left it since books nothing in the next one. */
  factory?: string
  status: OutboxStatus
  retries: number
  serverId: string | number | null
  lastError: string | null
  conflict?: ConflictInfo | null
  /** By this phone's clock and never the same twice: tells the order of entries. */
  createdAt: number
  /** By the service's clock: what the entry is judged by when it arrives late. */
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

export const outboxStatusLabel = (status: string, { conflict = false } = {}) =>
  conflict ? '冲突待确认' : (LABELS[status] ?? status)

const UNSETTLED: string[] = ['pending', 'syncing', 'failed', 'dead', 'rejected']

export const hasUnsettledOutbox = (items: { status: string }[]) =>
  items.some(({ status }) => UNSETTLED.includes(status))

/** What a person may throw away: nothing that could still be accepted by itself. */
export const isDiscardable = (item: OutboxItem) => item.status === 'rejected' || Boolean(item.conflict)

/** The service may still take it, or has taken it without being heard. */
export const isUnfinished = (item?: { status: string; conflict?: unknown }) =>
  Boolean(item) && !item!.conflict && !['acked', 'rejected'].includes(item!.status)

/** What a flush may send without being asked. */
export const isSendable = ({ status, conflict, retries }: OutboxItem) =>
  !conflict &&
  (status === 'pending' || status === 'syncing' || (status === 'failed' && retries < OUTBOX_MAX_RETRIES))

let lastMoment = 0

/** Now, and never the same moment twice: the order of two quick edits decides which price holds. */
export const nextMoment = () => (lastMoment = Math.max(Date.now(), lastMoment + 1))

/** What is entered from now on is newer than these, also on a phone whose clock has been put back. */
export function startAfter(items: OutboxItem[]) {
  for (const { createdAt } of items) lastMoment = Math.max(lastMoment, createdAt)
}

export const markSyncing = (item: OutboxItem): OutboxItem => ({
  ...item,
  status: 'syncing',
  updatedAt: nextMoment(),
})

export function markAcked(item: OutboxItem, answer: unknown): OutboxItem {
  const { id, transaction_id, data } = Object(answer)
  const serverId = id ?? data?.id ?? transaction_id ?? data?.transaction_id ?? item.serverId
  return { ...item, status: 'acked', serverId, lastError: null, updatedAt: nextMoment() }
}

export function markConflict(item: OutboxItem, found: ConflictInfo): OutboxItem {
  const conflict = { ...found, message: formatConflictMessage(found) }
  return { ...item, status: 'failed', conflict, lastError: conflict.message, updatedAt: nextMoment() }
}

export const markRejected = (item: OutboxItem, reason: string): OutboxItem => ({
  ...item,
  status: 'rejected',
  lastError: reason || '操作被拒绝，请检查原因后处理',
  conflict: null,
  updatedAt: nextMoment(),
})

/** A try that does not count leaves the tries as they were, the first one aside. */
export function markFailed(item: OutboxItem, reason: string, counts = true): OutboxItem {
  const retries = counts ? item.retries + 1 : Math.max(item.retries, 1)
  const status = retries >= OUTBOX_MAX_RETRIES ? 'dead' : 'failed'
  const lastError = reason || 'flush failed'
  return { ...item, status, retries, lastError, conflict: null, updatedAt: nextMoment() }
}

/**
 * What to send when a person tries a conflicting write again: it goes by what the service holds, which he has just read.
 * With the figure that it was made from it could never be accepted.
 */
export function withCurrentSnapshot({ payload, conflict }: OutboxItem): OutboxItem['payload'] {
  const { expected_snapshot: seen } = Object(payload.data) as { expected_snapshot?: object }
  const server: Record<string, unknown> = { quantity: conflict?.server?.qty, ...conflict?.server }
  if (!conflict?.server || !seen) return payload
  const read = Object.entries(seen).map(([field, value]) => [field, server[field] ?? value])
  return { ...payload, data: { ...Object(payload.data), expected_snapshot: Object.fromEntries(read) } }
}
