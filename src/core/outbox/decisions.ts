import { type ApiError, conflictFromError, type ConflictInfo } from '@/core/http/errors'
import type { Decision } from '@/core/model/decision'
import { isDecision } from './facts'
import type { OutboxItem } from './item'

/** What somebody has said of a request that stands so. Wages take back only an advance that was approved. */
const SAID: Record<string, string | undefined> = { approved: '通过', deducted: '通过', rejected: '驳回' }

interface OtherDecision extends ConflictInfo {
  /** It says the same: nothing is left to do. */
  isSame: boolean
}

/**
 * What stands in place of a decision that came too late. Somebody may have acted on his own, and handed over the money of
 * an advance that was refused elsewhere.
 */
export function otherDecision(item: OutboxItem, failure: ApiError): OtherDecision | undefined {
  const conflict = conflictFromError(failure)
  if (!conflict || !isDecision(item)) return undefined
  const { server, client } = conflict
  const { status, reject_reason } = Object(server) as { status?: string; reject_reason?: string }
  const own = SAID[(Object(item.payload.data) as Decision).status]
  const other = SAID[status ?? '']
  const why = reject_reason ? `（${reject_reason}）` : ''
  const message = `已在别处${other ?? '处理'}${why}，您的「${own}」没有生效`
  return { server, client, message, isSame: other === own }
}
