import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { AccountPeriodItem, AccountPeriodSummaryRow, DebtDirection } from '../model/trade/accountPeriod'
import type { Id } from './types'

/** What is to come in and go out, by the day it is due. */
export const accountPeriodApi = {
  ledger: (query: { type: DebtDirection; overdue?: '1' }) =>
    http.get<ListReply<AccountPeriodItem>>('/account-periods/ledger', { params: query }),
  summary: () => http.get<{ summary?: AccountPeriodSummaryRow[] }>('/account-periods/summary'),
  markPaid: (id: Id, body: { amount: string }, options?: WriteOptions) =>
    http.post(path`/account-periods/${id}/mark-paid`, body, options),
}
