import { isUnfinished, type OutboxItem } from '@/core/outbox/outbox'
import type { DispatchOrder, DispatchStatus } from '@/core/model/work/dispatch'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export type OrderTab = 'pending' | 'active' | 'completed'

interface TabFacts {
  value: OrderTab
  label: string
  states: DispatchStatus[]
  empty: string
  end: string
}
/**
 * The tabs, each with the states of the orders that it lists, and the texts for an empty list (`empty`) and
 * below the last order (`end`).
 */
export const ORDER_TABS: TabFacts[] = [
  {
    value: 'pending',
    label: '待接单',
    states: ['pending'],
    empty: '暂无待接工单',
    end: '没有更多待接工单',
  },
  {
    value: 'active',
    label: '进行中',
    states: ['accepted', 'in_progress'],
    empty: '暂无进行中工单',
    end: '没有更多进行中工单',
  },
  {
    value: 'completed',
    label: '已完成',
    states: ['completed', 'cancelled'],
    empty: '暂无已完工单',
    end: '没有更多已完工单',
  },
]
export const tabFacts = (tab: OrderTab) => ORDER_TABS.find(({ value }) => value === tab)!

/** Labels and colours for the states of orders. */
export const ORDER_STATES: StatusTable = {
  pending: ['待接单', 'quiet'],
  accepted: ['已接单', 'info'],
  in_progress: ['进行中', 'warn'],
  completed: ['已完成', 'good'],
  cancelled: ['已取消', 'bad'],
  rejected: ['已拒单', 'bad'],
}

/** States of orders that are neither finished nor cancelled, including those that nobody has accepted yet. */
export const OPEN_STATES: DispatchStatus[] = ['pending', 'accepted', 'in_progress']
export const isOpenOrder = ({ status }: DispatchOrder) => OPEN_STATES.includes(status)

/**
 * The tab to open for an order in this state: "completed" for rejected orders too, "active" for unknown
 * states.
 */
export function tabOfState(status: unknown): OrderTab {
  if (status === 'rejected') return 'completed'
  return ORDER_TABS.find(({ states }) => states.includes(status as DispatchStatus))?.value ?? 'active'
}

/** A worker's change to an order. */
export type OrderWrite = { kind: 'accept' | 'reject' } | { kind: 'complete'; quantity: number }

const roundQuantity = (quantity: number) => Number(quantity.toFixed(3))
/** The quantity that is still to be made; 0 if more was made than ordered. */
export const remainingQuantity = ({ target_quantity, completed_quantity = 0 }: DispatchOrder) =>
  roundQuantity(Math.max(0, target_quantity - completed_quantity))

const withCompleted = (order: DispatchOrder, completed: number): DispatchOrder => ({
  ...order,
  completed_quantity: roundQuantity(completed),
  status: roundQuantity(completed) < order.target_quantity ? 'in_progress' : 'completed',
})

export function afterWrite(order: DispatchOrder, write: OrderWrite): DispatchOrder {
  if (write.kind === 'complete') return withCompleted(order, (order.completed_quantity ?? 0) + write.quantity)
  return { ...order, status: write.kind === 'accept' ? 'accepted' : 'rejected' }
}

/**
 * The order including its changes that wait in the outbox, so that the worker doesn't report the same pieces
 * twice. The service may have counted such a change already. So the completed quantity is limited to the one
 * last shown to the worker (`lastShown`) or, if that is higher, to the service's.
 */
export function withWaitingWrites(
  order: DispatchOrder,
  items: OutboxItem[],
  lastShown = Infinity,
): DispatchOrder {
  const address = `/factory/dispatch-orders/${order.id}/`
  const next = items
    .filter((item) => isUnfinished(item) && item.payload.url.startsWith(address))
    .sort((one, other) => one.createdAt - other.createdAt)
    .map(
      ({ payload }) => ({ ...Object(payload.data), kind: payload.url.slice(address.length) }) as OrderWrite,
    )
    .reduce(afterWrite, order)
  const [known = 0, counted = 0] = [order.completed_quantity, next.completed_quantity]
  return counted > Math.max(known, lastShown) ? withCompleted(order, Math.max(known, lastShown)) : next
}
