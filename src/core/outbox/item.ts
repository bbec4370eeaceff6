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
  /** What an edit changes; a newer edit of the same thing makes older ones void. */
  subject?: string
  /** Whose write this is: it is only ever stored, sent and shown there. */
  scope: StoreScope
  status: OutboxStatus
  retries: number
  serverId: string | number | null
  lastError: string | null
  conflict?: ConflictInfo | null
  createdAt: number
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

/** What a flush may send without being asked. */
export const isSendable = ({ status, conflict, retries }: OutboxItem) =>
  !conflict &&
  (status === 'pending' || status === 'syncing' || (status === 'failed' && retries < OUTBOX_MAX_RETRIES))

let lastMoment = 0

/** Now, and never the same moment twice: the order of two quick edits decides which price holds. */
export const nextMoment = () => (lastMoment = Math.max(Date.now(), lastMoment + 1))

/** What is entered from now on is newer than these, also on a phone whose clock has been put back. */
export function comeAfter(items: OutboxItem[]) {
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

export function markFailed(item: OutboxItem, reason: string): OutboxItem {
  const retries = item.retries + 1
  const status = retries >= OUTBOX_MAX_RETRIES ? 'dead' : 'failed'
  const lastError = reason || 'flush failed'
  return { ...item, status, retries, lastError, conflict: null, updatedAt: nextMoment() }
}

const EDITS = ['put', 'patch']

export function subjectOf({ subject, payload }: Pick<OutboxItem, 'subject' | 'payload'>): string | undefined {
  if (subject || !EDITS.includes(payload.method)) return subject
  return payload.url + (payload.params ? JSON.stringify(payload.params) : '')
}

/** Of a price table each row is a change of its own: a new price of one tier leaves the others as they were. */
const changesIn = (field: string, value: unknown) =>
  field === 'prices' && Array.isArray(value)
    ? value.map((row: { tier_id?: number; id?: number }) => `price ${row.tier_id ?? row.id}`)
    : [field]

/** What the sender last saw is a condition of the write, no part of what it changes. */
const changedFields = ({ payload }: OutboxItem) =>
  Object.entries(Object(payload.data))
    .filter(([field]) => field !== 'expected_snapshot')
    .flatMap(([field, value]) => changesIn(field, value))

/** True when all that the older edit wanted to change was changed again by the newer, accepted one. */
export function isOvertaken(older: OutboxItem, accepted: OutboxItem): boolean {
  const subject = subjectOf(accepted)
  const covered = changedFields(accepted)
  return (
    subject !== undefined &&
    subject === subjectOf(older) &&
    older.createdAt < accepted.createdAt &&
    changedFields(older).every((field) => covered.includes(field))
  )
}
