import { ApiError, errorText, isBusy, SIGN_IN_EXPIRED } from '@/core/http/errors'
import { discardOutboxItem, unstoredText, type OutboxItem } from '@/core/outbox/outbox'
import { toast } from '../overlays/toast'

function keptText(failure: ApiError) {
  if (isBusy(failure)) return '服务繁忙，稍后自动上传'
  if (!failure.httpStatus || failure.isTransportError) return '已离线保存，网络恢复后自动上传'
  // Such as "请先修改默认密码": the entry is fine, and is sent once the user has done that.
  return `${errorText(failure)}，之后自动上传`
}

/**
 * Returns true if the outbox keeps a failed write and sends it again, and shows that to the user, who would
 * otherwise submit it twice. Returns false for other failures, and for conflicts, which the user has to
 * resolve.
 */
export function showIfKept(failure: unknown): boolean {
  if (!(failure instanceof ApiError) || failure.outboxItem?.status !== 'failed' || failure.conflict)
    return false
  // The HTTP client has already reported the expired session. The entry is sent after the next sign-in.
  if (failure.message === SIGN_IN_EXPIRED) return true
  if (failure.survivesPage === false) toast.fail(unstoredText())
  else toast.info(keptText(failure))
  return true
}

/**
 * Removes a refused or conflicting write from the outbox, because the user has just seen the reason. Left
 * there, it would have to be discarded by hand, and would hold up the factory's payroll until then. A write
 * that is still to be sent is kept. Never rejects.
 */
export async function dropRefused(failure: unknown) {
  const item = (Object(failure) as Partial<ApiError>).outboxItem
  if (item)
    await discardOutboxItem(item as OutboxItem).catch((fault) =>
      console.warn('[form] refusal not dropped:', String(fault)),
    )
}

/**
 * Shows why an action without a form failed, or the text `failed` if the error has no message. Removes a
 * refused write from the outbox. Returns true if the write is queued and will be sent later.
 */
export function showFailure(failure: unknown, failed?: string): boolean {
  if (showIfKept(failure)) return true
  toast.fail(errorText(failure, failed))
  void dropRefused(failure)
  return false
}
