import { dispatchApi } from '@/core/api/dispatch'
import { formatQuantity } from '@/core/format/quantity'
import type { DispatchOrder } from '@/core/records/production'
import { confirmed } from '@/ui/forms/ask'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { afterWrite, type OrderWrite } from './orderState'

const WORDS = {
  accept: { done: '接单成功', failed: '接单失败' },
  reject: { done: '已拒单', failed: '拒单失败' },
  complete: { done: '报工成功', failed: '报工失败' },
}

/** What a worker does with one order. `changed` hears how it stands then, also when the write waits on the device. */
export function useOrderWrite(order: () => DispatchOrder, changed: (next: DispatchOrder) => void) {
  const { busy, unanswered, submit } = useSubmit()
  const key = useWriteKey()

  function write(write: OrderWrite, checks: (() => string | false)[] = []) {
    const { id, product_name } = order()
    const { done, failed } = WORDS[write.kind]
    const isReport = write.kind === 'complete'
    return submit({
      checks,
      confirm: isReport
        ? () => confirmed({ title: '确认报工', message: `确认完成 ${write.quantity} 个${product_name}？` })
        : undefined,
      body: () => write,
      key,
      send: (_, options) =>
        isReport
          ? dispatchApi.complete(
              id,
              { quantity: write.quantity },
              { ...options, summary: summaryOf(write.quantity) },
            )
          : dispatchApi[write.kind](id, { ...options, summary: product_name }),
      close: () => changed(afterWrite(order(), write)),
      saved: () => toast.success(done),
      failed,
    })
  }
  const summaryOf = (quantity: number) => {
    const { product_name, unit = '' } = order()
    return `${product_name} · ${formatQuantity(quantity, unit)}${unit}`
  }
  return { busy, unanswered, write }
}
