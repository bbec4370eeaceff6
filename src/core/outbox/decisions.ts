import { type ApiError, conflictFromError, type ConflictInfo } from '@/core/http/errors'
import type { Decision } from '@/core/model/decision'
import { isDecision } from './facts'
import type { OutboxItem } from './item'

const SAID: Record<string, string> = { approved: '通过', rejected: '驳回' }
const textOf = ({ status, reason }: Partial<Decision>) =>
  (SAID[status ?? ''] ?? '处理') + (reason ? `（${reason}）` : '')

interface OtherDecision extends ConflictInfo {
  /** It says the same: nothing is left to do. */
  isSame: boolean
}

/**
 * What stands in place of a decision that came too late. Somebody may have acted on his own, and handed over the money of
 * an advance that was refused elsewhere.
 */
export function otherDecision(item: OutboxItem, failure: ApiError): OtherDecision | undefined {
  if (failure.httpStatus !== 409 || !isDecision(item)) return undefined
  const { server = null, client = null } = conflictFromError(failure) ?? {}
  const { status, reject_reason } = Object(server) as { status?: string; reject_reason?: string }
  const own = Object(item.payload.data) as Partial<Decision>
  const other = textOf({ status: status as Decision['status'], reason: reject_reason })
  const message = `已在别处${other}，您的「${SAID[own.status ?? ''] ?? '决定'}」没有生效`
  return { server, client, message, isSame: Boolean(status) && status === own.status }
}
