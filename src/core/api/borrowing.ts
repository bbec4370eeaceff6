import { httpClient as http } from '../http/client'
import type { ListReply } from '../http/readList'
import type { BorrowingEntry } from '../model/bookkeeping'

/** What a person lent and borrowed. */
export const borrowingApi = {
  listBorrowing: (query?: { page?: number; pageSize?: number; type?: BorrowingEntry['type'] }) =>
    http.get<ListReply<BorrowingEntry>>('/borrowing', { params: query }),
  listOverdueBorrowing: () => http.get<{ list: BorrowingEntry[] }>('/borrowing/overdue'),
}
