import { ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { DispatchOrder } from '@/core/model/work/dispatch'
import { toast } from '@/ui/overlays/toast'
import { type OrderTab, tabOfState } from './orderState'

/**
 * Finds the order that was scanned or opened by a link: opens its tab, and shows a message once it is found.
 * Another message says if it isn't among the worker's orders, so that the worker doesn't report on a similar
 * one.
 */
export function useOrderFocus() {
  const tab = ref<OrderTab>('pending')
  const focused = shallowRef<{ id: string }>()

  function focus(orderId: unknown, status?: unknown) {
    const id = String(orderId ?? '').trim()
    if (!id) return
    focused.value = { id }
    tab.value = tabOfState(status)
  }
  const isFocused = ({ id }: DispatchOrder) => String(id) === focused.value?.id

  let announced: object | undefined
  /** Shows the message once the order is in the list, or the list is complete (`isAll`) without it. */
  const findAmong = (orders: () => DispatchOrder[] | undefined, isAll: () => boolean) =>
    watch([orders, focused, isAll], () => {
      const isFound = orders()?.some(isFocused)
      if (announced === focused.value || !(isFound || isAll())) return
      announced = focused.value
      toast.info(isFound ? '已帮你找到这张工单' : '这张工单不在你的工单里，请核对')
    })

  const { query, path } = useRoute()
  if (query.order_id) {
    focus(query.order_id, query.status)
    // Without the query, a reload doesn't search again.
    void useRouter().replace(path)
  }
  return { tab, focus, isFocused, findAmong }
}
