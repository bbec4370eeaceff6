/*
 * Lists work tickets, generates them for a span of days and records that they were printed. All
 * calls go directly to the service.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { WorkTicket } from '../model/work/tickets'
import type { Id, PageAsked } from './types'

interface TicketQuery extends PageAsked {
  status?: WorkTicket['status']
  dateFrom?: string
  dateTo?: string
}

/** One page, with the sums of all tickets that were asked for. */
interface WorkTicketList extends ListReply<WorkTicket> {
  pendingCount?: number
  /**
   * A string, so convert it before calculating: `+` would join the digits.
   */
  sumAmount?: string
}

/** Numbered tickets for what workers reported. */
export const ticketApi = {
  list: (query?: TicketQuery) => http.get<WorkTicketList>('/factory/tickets', { params: query }),
  generate: (days: { dateFrom: string; dateTo: string }, options?: WriteOptions) =>
    http.post<{ message?: string }>('/factory/tickets/generate', days, options),
  // The undefined fills the body's place so that the options land in the third argument.
  markPrinted: (id: Id, options?: WriteOptions) =>
    http.put<WorkTicket>(path`/factory/tickets/${id}/print`, undefined, options),
  // One request covers all ids and returns at most a message, not the changed tickets.
  batchPrint: (ids: Id[], options?: WriteOptions) =>
    http.put<{ message?: string }>('/factory/tickets/batch-print', { ids }, options),
}
