/*
 * Reads and writes the entries of money that a user lent or borrowed. Reads go straight to the
 * HTTP client, while creating and updating pass through the outbox, each under an action name of
 * its own.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { BorrowingEntry, NewBorrowing } from '../model/bookkeeping'
import { outbox } from '../outbox/outbox'
import type { PageQuery } from './types'

/** Money that the user lent or borrowed. A repayment is a new entry in the other direction. */
export const borrowingApi = {
  listBorrowing: (query?: PageQuery & { type?: BorrowingEntry['type'] }) =>
    http.get<ListReply<BorrowingEntry>>('/borrowing', { params: query }),
  listOverdueBorrowing: () => http.get<{ list: BorrowingEntry[] }>('/borrowing/overdue'),
  createBorrowing: (entry: NewBorrowing, options?: WriteOptions) =>
    outbox.post<BorrowingEntry>('borrowing.create', '/borrowing', entry, options),
  // Takes any part of a new entry, so a caller can send just the fields that changed.
  updateBorrowing: (id: number, changes: Partial<NewBorrowing>, options?: WriteOptions) =>
    outbox.put<BorrowingEntry>('borrowing.update', path`/borrowing/${id}`, changes, options),
}
