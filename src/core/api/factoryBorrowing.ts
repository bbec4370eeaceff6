/*
 * Requests for wage advances, from applying to the decision. The two lists hand their query and a
 * function that does the real request to `mirror`, which stands between the caller and the server.
 * The statistics are read directly, and both writes go through the outbox.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import * as mirror from '../mirror/presenceReads'
import type { BorrowingRequest, BorrowingStats } from '../model/pay/advances'
import { outbox } from '../outbox/outbox'
import type { Id, PageAsked } from './types'

interface Query extends PageAsked {
  status?: string
}
/**
 * `approve` spells this path out again inside its `path` template, so a change here must be
 * repeated there.
 */
const REQUESTS = '/factory/borrowing-requests'

/** Wages that are asked for before pay day; whoever approves one hands the money over himself. */
export const factoryBorrowingApi = {
  stats: () => http.get<BorrowingStats>(`${REQUESTS}/stats`),
  list: (query: Query = {}) =>
    mirror.advances(query, () => http.get<ListReply<BorrowingRequest>>(REQUESTS, { params: query })),
  // Leaves `status` out of the query type, so one's own requests cannot be filtered by state.
  myList: (query: Omit<Query, 'status'> = {}) =>
    mirror.ownAdvances(query, () =>
      http.get<ListReply<BorrowingRequest>>(`${REQUESTS}/my`, { params: query }),
    ),
  apply: (body: { amount: number; note: string | null; deduct_month: string }, options?: WriteOptions) =>
    outbox.post<BorrowingRequest>('borrowing-requests.create', REQUESTS, body, options),
  // Serves for both decisions: a rejection goes to the same path with `status` "rejected", and its
  // reason is optional.
  approve: (id: Id, body: { status: 'approved' | 'rejected'; reason?: string }, options?: WriteOptions) =>
    outbox.post('borrowing-requests.approve', path`/factory/borrowing-requests/${id}/approve`, body, options),
}
