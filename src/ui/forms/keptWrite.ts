import { ApiError, errorText, isBusy, SIGN_IN_EXPIRED } from '@/core/http/errors'
import { discardOutboxItem, unstoredText, type OutboxItem } from '@/core/outbox/outbox'
import { toast } from '../overlays/toast'

function keptText(failure: ApiError) {
  if (isBusy(failure)) return '服务繁忙，稍后自动上传'
  if (!failure.httpStatus || failure.isTransportError) return '已离线保存，网络恢复后自动上传'
  // Such as "请先修改默认密码": the person is held up, not the entry.
  return `${errorText(failure)}，之后自动上传`
}

/**
 * A failed write that the outbox keeps is sent again by itself; whoever pressed again would book it twice. Says so and
 * answers true; for any other failure, and for a conflict, which needs a person, it answers false.
 */
export function showIfKept(failure: unknown): boolean {
  if (!(failure instanceof ApiError) || failure.outboxItem?.status !== 'failed' || failure.conflict)
    return false
  // Of an expired sign-in the client has told already. The entry goes out after the next one.
  if (failure.message === SIGN_IN_EXPIRED) return true
  if (failure.survivesPage === false) toast.fail(unstoredText())
  else toast.info(keptText(failure))
  return true
}

/**
 * What was refused in front of the person is told, and stands in the form to be corrected or given up. Kept as well, it
 * would only wait to be thrown away, and hold up the wages of a factory.
 */
export async function dropRefused(failure: unknown) {
  const item = (Object(failure) as Partial<ApiError>).outboxItem
  if (item)
    await discardOutboxItem(item as OutboxItem).catch((fault) =>
      console.warn('[form] refusal not dropped:', String(fault)),
    )
}

/** For a press without a form that got no success: says so, and answers whether it is kept to be sent later. */
export function showFailure(failure: unknown, failed?: string): boolean {
  if (showIfKept(failure)) return true
  toast.fail(errorText(failure, failed))
  void dropRefused(failure)
  return false
}
