/*
 * Turns a worker's change to an order into a submission with its own checks, question, request and
 * messages. The kind of the change selects all of these, and only a completion carries a quantity
 * and asks for confirmation. The order is read through `order()` in each step instead of being
 * copied once. The order handed to `changed` is calculated here with `afterWrite`, not taken from
 * the response.
 */
import { dispatchApi } from '@/core/api/factory/work'
import { emitDataChanged } from '@/core/events'
import { formatQuantity } from '@/core/format/quantity'
import type { WriteOptions } from '@/core/http/client'
import type { DispatchOrder } from '@/core/model/work/dispatch'
import { confirmed } from '@/ui/forms/ask'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { afterWrite, type OrderWrite } from './orderState'

const MESSAGES = {
  accept: { done: '接单成功', failed: '接单失败' },
  reject: { done: '已拒单', failed: '拒单失败' },
  complete: { done: '报工成功', failed: '报工失败' },
}

function send({ id, product_name, unit = '' }: DispatchOrder, write: OrderWrite, options: WriteOptions) {
  // The kind is also the name of the API method, so another kind without a quantity needs a method
  // of that name.
  if (write.kind !== 'complete') return dispatchApi[write.kind](id, { ...options, summary: product_name })
  const { quantity } = write
  const summary = `${product_name} · ${formatQuantity(quantity)}${unit}`
  return dispatchApi.complete(id, { quantity }, { ...options, summary })
}

function confirmationFor({ product_name }: DispatchOrder, write: OrderWrite) {
  // Accepting and rejecting have no question, so there is no function to return.
  if (write.kind !== 'complete') return
  const message = `确认完成 ${write.quantity} 个${product_name}？`
  return () => confirmed({ title: '确认报工', message })
}

/**
 * Accepts or rejects an order, or reports a completed quantity once the worker has confirmed it. `changed`
 * receives the resulting order, also if the change is only queued.
 */
export function useOrderWrite(order: () => DispatchOrder, changed: (next: DispatchOrder) => void) {
  const { busy, faults, submit } = useSubmit<{ quantity: string }>()
  const key = useWriteKey()
  async function act(write: OrderWrite, wrongQuantity?: string | false) {
    const end = await submit({
      // The caller judges the quantity and passes the message; nothing here checks
      // `write.quantity` itself.
      wrong: () => ({ quantity: wrongQuantity }),
      confirm: confirmationFor(order(), write),
      body: () => write,
      key,
      send: (_, options) => send(order(), write, options),
      // For example, reporting 0.3 for an order with 0.9 of 1.2 made passes on an order with the
      // status `completed`.
      close: () => changed(afterWrite(order(), write)),
      saved: () => toast.success(MESSAGES[write.kind].done),
      failed: MESSAGES[write.kind].failed,
    })
    // The order was changed elsewhere, so the lists are loaded again.
    if (end === 'refused') emitDataChanged('dispatch')
  }
  return { busy, faults, act }
}
