import { type ApiError, conflictFromError, type ConflictInfo } from '@/core/http/errors'
import type { Decision } from '@/core/model/decision'
import { isDecision } from './facts'
import type { OutboxItem } from './item'

/** A decided request's status as text. Only approved advances are deducted from wages. */
const DECISION_TEXT: Record<string, string | undefined> = {
  approved: '通过',
  deducted: '通过',
  rejected: '驳回',
}

interface OtherDecision extends ConflictInfo {
  /** Both decisions are the same, so nothing is left to do. */
  isSame: boolean
}

/**
 * The conflict if a decision was refused because another one had been made first, even if both are the same
 * (`isSame`); otherwise undefined.
 */
export function otherDecision(item: OutboxItem, failure: ApiError): OtherDecision | undefined {
  const conflict = conflictFromError(failure)
  if (!conflict || !isDecision(item)) return undefined
  const { server, client } = conflict
  const { status, reject_reason } = Object(server) as { status?: string; reject_reason?: string }
  const own = DECISION_TEXT[(Object(item.payload.data) as Decision).status]
  const other = DECISION_TEXT[status ?? '']
  const why = reject_reason ? `（${reject_reason}）` : ''
  const message = `已在别处${other ?? '处理'}${why}，您的「${own}」没有生效`
  return { server, client, message, isSame: other === own }
}
