import { ApiError } from '@/core/http/errors'
import { toast } from '../overlays/toast'

/**
 * A failed write that the outbox keeps is sent again by itself; whoever pressed again would book it twice. Says so and
 * answers true; for any other failure, and for a conflict, which needs a person, it answers false.
 */
export function toldAsKept(failure: unknown): boolean {
  if (!(failure instanceof ApiError) || failure.outboxItem?.status !== 'failed' || failure.conflict)
    return false
  if (failure.survivesPage === false) toast.fail('手机存储已满，网络恢复前请不要关闭页面')
  else toast.info('已离线保存，网络恢复后自动上传')
  return true
}
