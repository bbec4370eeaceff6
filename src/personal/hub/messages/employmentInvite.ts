import { outbox } from '@/core/outbox/outbox'
import type { WriteOptions } from '@/core/http/client'
import type { InviteDecision, NotificationItem } from '@/core/model/messages'

/** The id of the invitation in a message, if it contains one. */
export function inviteIn({ type, content }: Pick<NotificationItem, 'type' | 'content'>): number | undefined {
  if (type !== 'employment_invite') return undefined
  try {
    const id = Number((JSON.parse(content || '{}') as { invite_id?: unknown }).invite_id)
    return Number.isSafeInteger(id) && id > 0 ? id : undefined
  } catch {
    return undefined
  }
}

/**
 * Accepts or rejects an invitation; also throws if the decision is only queued. Of two queued decisions, only
 * the later one is sent. Repeating a decision has no effect, because its idempotency key is the same.
 */
export async function respondEmploymentInvite(id: number, decision: InviteDecision, options?: WriteOptions) {
  if (!Number.isSafeInteger(id) || id <= 0) throw new Error('invalid employment invite id')
  if (!['accept', 'reject'].includes(decision)) throw new Error('invalid employment invite decision')
  return outbox.post(
    'employment-invite.respond',
    `/factory/staff/employment-invites/${id}/respond`,
    { decision },
    {
      ...options,
      idempotencyKey: `employment-invite:${id}:${decision}`,
      subject: `employment-invite:${id}`,
    },
  )
}
