import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import type { ListReply } from '@/core/http/readList'
import type { SettlementReminders } from '@/core/model/trade/accountPeriod'
import type { ConsistencyReport } from '@/core/model/books/consistency'
import type { ExpectedSnapshot } from '@/core/model/office/factory'
import type { NewPurchase, NewSale, PurchaseOrder, SalePrintSheet, SalesOrder } from '@/core/model/trade/trade'
import { outbox } from '@/core/outbox/outbox'
import type { Body, Id, Query, ReadOptions } from '../types'
import { seen } from './seen'

/** What is bought and sold. */
export const tradeApi = {
  submitPurchase: (purchase: NewPurchase, options?: WriteOptions) =>
    outbox.post<PurchaseOrder>('purchases.create', '/factory/purchases', purchase, options),
  purchases: (query: Query = {}, options?: ReadOptions) =>
    http.get<ListReply<PurchaseOrder>>('/factory/purchases', { ...options, params: query }),
  deletePurchase: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.delete('purchases.reverse', path`/factory/purchases/${id}`, seen(snapshot), options),
  submitSale: (sale: NewSale, options?: WriteOptions) =>
    outbox.post<SalesOrder>('sales.create', '/factory/sales', sale, options),
  sales: (query: Query = {}, options?: ReadOptions) =>
    http.get<ListReply<SalesOrder>>('/factory/sales', { ...options, params: query }),
  deleteSale: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.delete('sales.reverse', path`/factory/sales/${id}`, seen(snapshot), options),
  /** Sent at once or not at all: what came back lies in front of whoever enters it. */
  returnSale: (id: Id, body: Body = {}, options?: WriteOptions) =>
    http.post<{ message?: string; refund_amount?: number }>(path`/factory/sales/${id}/return`, body, options),
  salePrint: (id: Id, options?: ReadOptions) =>
    http.get<SalePrintSheet>(path`/factory/sales/${id}/print`, options),
  settlementReminders: (query?: Query) =>
    http.get<SettlementReminders>('/factory/settlement-reminders', { params: query }),
  reconcile: () => http.get<ConsistencyReport>('/factory/reconcile'),
  cashFlowForecast: (query?: Query) => http.get('/factory/reports/cash-flow-forecast', { params: query }),
}
