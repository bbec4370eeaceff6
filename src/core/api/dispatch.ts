/*
 * Carries a work order through its life, from creation and the worker's answer to completion or
 * early closing. Creating, accepting, rejecting and completing go through the outbox, whereas
 * changing the plan, closing short and settling are sent directly by the HTTP client and carry a
 * reason.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import { outbox } from '../outbox/outbox'
import type { DispatchOrder } from '../model/work/production'
import type { Id, PageAsked } from './types'

interface DispatchQuery extends PageAsked {
  /** One state, or several joined by ",". */
  status?: string
}

/** Work orders: given by the boss, done by a worker. */
export const dispatchApi = {
  list: (query?: DispatchQuery) =>
    http.get<ListReply<DispatchOrder>>('/factory/dispatch-orders', { params: query }),
  // The reply may be a bare array or a list object, so callers have to handle both forms.
  myList: (query?: DispatchQuery) =>
    http.get<ListReply<DispatchOrder> | DispatchOrder[]>('/factory/dispatch-orders/my', { params: query }),
  create: (body: object, options?: WriteOptions) =>
    outbox.post<DispatchOrder>('dispatch.create', '/factory/dispatch-orders', body, options),
  // Accepting needs no body, but `undefined` has to stand in its place, or `options` would be sent
  // as the body.
  accept: (id: Id, options?: WriteOptions) =>
    outbox.post<DispatchOrder>(
      'dispatch.accept',
      path`/factory/dispatch-orders/${id}/accept`,
      undefined,
      options,
    ),
  reject: (id: Id, options?: WriteOptions) =>
    outbox.post<DispatchOrder>(
      'dispatch.reject',
      path`/factory/dispatch-orders/${id}/reject`,
      undefined,
      options,
    ),
  complete: (id: Id, body: { quantity: number }, options?: WriteOptions) =>
    outbox.post<DispatchOrder>(
      'dispatch.complete',
      path`/factory/dispatch-orders/${id}/complete`,
      body,
      options,
    ),
  // Goes directly to the service without an action name, unlike the steps above.
  adjustPlan: (id: Id, body: { target_quantity: number; reason: string }, options?: WriteOptions) =>
    http.put(path`/factory/dispatch-orders/${id}/plan`, body, options),
  shortClose: (id: Id, body: { reason: string }, options?: WriteOptions) =>
    http.post(path`/factory/dispatch-orders/${id}/short-close`, body, options),
  settleAll: (body: { reason: string }, options?: WriteOptions) =>
    http.post<{ message?: string }>('/factory/dispatch-orders/settle', body, options),
}
