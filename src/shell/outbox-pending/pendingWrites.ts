import { hasUnsettledOutbox, listOutboxItems, type OutboxItem } from '@/core/outbox/outbox'

/** The writes that the service has not accepted yet, newest first. */
export async function listPendingWrites(): Promise<OutboxItem[]> {
  const items = await listOutboxItems()
  return items
    .filter((item) => hasUnsettledOutbox([item]))
    .sort((a, b) => (b.updatedAt || 0) - (a.updatedAt || 0))
}

/** The first that matches names the write. */
const DOMAINS: [RegExp, string][] = [
  [/^records\./, '报工'],
  [/^bookkeeping/, '记账'],
  [/^groups/, '班组'],
  [/salary|allowance/, '工资档'],
  [/purchase|sale/, '销采'],
  [/^arap\./, '账款'],
  [/^independent\./, '记工'],
]

export const domainLabel = (domain: string) =>
  DOMAINS.find(([pattern]) => pattern.test(domain))?.[1] ?? (domain || '其它')

/** What is known of it: the reason it waits, else how often it was tried, else its key. */
export function writeDetail({ domain, conflict, lastError, retries, idempotencyKey }: OutboxItem): string {
  const reason = conflict?.message || lastError || (retries > 0 && `已重试 ${retries} 次`)
  return [domain, reason].filter(Boolean).join(' · ') || idempotencyKey
}

const TONES: Record<string, string> = {
  pending: 'warning',
  syncing: 'primary',
  failed: 'danger',
  dead: 'danger',
  rejected: 'warning',
  acked: 'success',
}

export const statusTone = ({ status, conflict }: OutboxItem) =>
  conflict ? 'warning' : (TONES[status] ?? 'default')

export const isRetryable = ({ status }: OutboxItem) =>
  ['pending', 'syncing', 'failed', 'dead'].includes(status)

export function retryAllText(done: number, failed: number): string {
  if (done && failed) return `成功 ${done}，失败 ${failed}`
  if (failed) return '重试仍失败'
  return done ? `已同步 ${done} 条` : '无可重试项'
}
