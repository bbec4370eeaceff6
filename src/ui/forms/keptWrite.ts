import { ApiError, SIGN_IN_EXPIRED } from '@/core/http/errors'
import { discardOutboxItem, type OutboxItem } from '@/core/outbox/outbox'
import { toast } from '../overlays/toast'

/**
 * A failed write that the outbox keeps is sent again by itself; whoever pressed again would book it twice. Says so and
 * answers true; for any other failure, and for a conflict, which needs a person, it answers false.
 */
export function toldAsKept(failure: unknown): boolean {
  if (!(failure instanceof ApiError) || failure.outboxItem?.status !== 'failed' || failure.conflict)
    return false
  // Of an expired sign-in the client has told already. The entry goes out after the next one.
  if (failure.message === SIGN_IN_EXPIRED) return true
  if (failure.survivesPage === false) toast.fail('手机存储已满，网络恢复前请不要关闭页面')
  else toast.info('已离线保存，网络恢复后自动上传')
  return true
}

/** For what was refused in front of the person and is of no use any more: kept, it would only wait to be thrown away. */
export function dropRefused(item: ApiError['outboxItem']) {
  if (item)
    discardOutboxItem(item as OutboxItem).catch((failure) =>
      console.warn('[form] refusal not dropped:', String(failure)),
    )
}
