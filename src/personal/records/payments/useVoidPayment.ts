import { independentApi } from '@/core/api/independent'
import { fenText } from '@/core/format/money'
import type { IndependentPayment } from '@/core/model/independent'
import { askForText, confirmed } from '@/ui/forms/ask'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'

/**
 * Returns a function that asks for a reason and voids a payment, so that its wages are unpaid again. If the
 * service refuses, `reload` is called, because the payment may already be void.
 */
export function useVoidPayment(reload: () => unknown) {
  const { submit } = useSubmit()
  const key = useWriteKey()

  return async ({ id, amount_cents }: IndependentPayment) => {
    const isConfirmed = await confirmed({
      title: '作废这笔收款？',
      message: `作废 ${fenText(amount_cents)} 后将冲销分配，未收金额恢复。需填写原因。`,
      confirm: '去作废',
      danger: true,
    })
    const reason = isConfirmed ? askForText('作废原因（必填）：') : undefined
    if (reason === undefined) return
    const end = await submit({
      wrong: () => !reason && '作废原因必填',
      body: () => ({ id, reason }),
      key,
      send: (_, options) => independentApi.voidPayment(id, { void_reason: reason }, options),
      saved: () => toast.success('收款已作废'),
      failed: '作废失败',
    })
    if (end === 'refused') void reload()
  }
}
