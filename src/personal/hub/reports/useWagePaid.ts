import { reactive, toRef } from 'vue'
import { bookkeepingApi } from '@/core/api/bookkeeping'
import { listOutboxItems } from '@/core/outbox/outbox'
import type { WagePaidStatus } from '@/core/model/bookkeeping'
import { confirmed } from '@/ui/forms/ask'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useLatest } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'

/** Whether an unsent mark for the month can be retried. Rejected ones can't. */
async function isMarkWaiting(month: string) {
  const items = await listOutboxItems().catch(() => [])
  return items.some(
    ({ domain, payload, status }) =>
      domain === 'bookkeeping.mark_wage_paid' &&
      (payload.data as { month?: string } | undefined)?.month === month &&
      ['failed', 'dead'].includes(status),
  )
}

async function readStatus(month: string) {
  const response = (await bookkeepingApi.getWagePaidStatus({ month })) as WagePaidStatus & {
    data?: WagePaidStatus
  }
  const { paid, pending_amount } = response.data ?? response
  return { isPaid: Boolean(paid), hasWages: Number(pending_amount) > 0.009 }
}

/**
 * Loads whether the worker has marked a month's wages as paid, and sets that mark, which can't be removed. It
 * settles the month's attendance wages; single records are settled by payments.
 */
export function useWagePaid(month: () => string) {
  const status = useLatest(month, readStatus, ['record', 'bookkeeping'])
  const waiting = useLatest(month, isMarkWaiting, ['record', 'bookkeeping'])

  const { busy, submit } = useSubmit()
  const key = useWriteKey()

  /** Marks the month as paid. Retrying an unsent mark asks for no confirmation. */
  async function mark() {
    const marked = month()
    const question = {
      title: '标记该月工资已发',
      message: `确认把 ${marked} 标记为「已发工资」？仅提醒：不改金额、不搬月、不影响个人总额。`,
      confirm: '确认标记',
    }
    await submit({
      body: () => ({ month: marked }),
      key,
      confirm: async () => waiting.data === true || confirmed(question),
      send: bookkeepingApi.markWagePaid,
      saved: (response) => toast.success(response?.message || '已标记（仅提醒）'),
      failed: '标记失败',
    })
    await waiting.reload()
  }
  return reactive({ status, isWaiting: toRef(waiting, 'data'), busy, mark })
}
