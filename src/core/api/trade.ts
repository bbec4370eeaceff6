/*
 * Keeps customers with their receivables, and suppliers with their payables, in two objects of the
 * same build. Partner records are written directly, while money received or paid goes through the
 * outbox. A debt is found through the list or overdue calls, and its id then leads to its payments
 * and sources. A change to one side often has a counterpart on the other.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import { outbox } from '../outbox/outbox'
import type {
  CompanyLookupResult,
  DebtPayment,
  DebtStatistics,
  TradeDebt,
  TradePartner,
} from '../model/trade/trade'
import type { TradeSources } from '../model/reports/sources'
import type { Id } from './types'

/** Customers, and what they owe for sales. */
export const customerApi = {
  // The query is passed on unchanged, and without one no filter is sent.
  list: (query?: object) => http.get<ListReply<TradePartner>>('/factory/customers', { params: query }),
  create: (body: object, options?: WriteOptions) =>
    http.post<TradePartner>('/factory/customers', body, options),
  update: (id: Id, body: object, options?: WriteOptions) =>
    http.put<TradePartner>(path`/factory/customers/${id}`, body, options),
  // Takes the customer's own id, unlike `receive` and `receivableSources`, which need the id of a
  // receivable.
  remove: (id: Id, options?: WriteOptions) => http.delete(path`/factory/customers/${id}`, options),
  receivablesStatistics: () => http.get<DebtStatistics>('/factory/sales-receivables/statistics'),
  receivablesList: (query?: object) =>
    http.get<ListReply<TradeDebt>>('/factory/sales-receivables', { params: query }),
  overdueReceivables: (query?: object) =>
    http.get<ListReply<TradeDebt>>('/factory/sales-receivables/overdue', { params: query }),
  // Expects an object with `receivable_id`, not a bare id as in `receivableSources`.
  receipts: ({ receivable_id }: { receivable_id: Id }) =>
    http.get<ListReply<DebtPayment>>(path`/factory/sales-receivables/${receivable_id}/receipts`),
  receivableSources: (id: Id) => http.get<TradeSources>(path`/factory/sales-receivables/${id}/sources`),
  // The id in the URL picks the receivable that the money is booked on, so one call serves one
  // debt. The domain differs from the one for supplier payments, which keeps the two kinds of
  // write apart in the outbox.
  receive: (id: Id, body: object, options?: WriteOptions) =>
    outbox.post(
      'arap.sales-receivables.receive',
      path`/factory/sales-receivables/${id}/receive`,
      body,
      options,
    ),
}

/** Suppliers, and what they are owed for purchases. */
export const supplierApi = {
  list: (query?: object) => http.get<ListReply<TradePartner>>('/factory/suppliers', { params: query }),
  create: (body: object, options?: WriteOptions) =>
    http.post<TradePartner>('/factory/suppliers', body, options),
  update: (id: Id, body: object, options?: WriteOptions) =>
    http.put<TradePartner>(path`/factory/suppliers/${id}`, body, options),
  // Sent directly, so unlike `pay` it does not pass through the outbox.
  remove: (id: Id, options?: WriteOptions) => http.delete(path`/factory/suppliers/${id}`, options),
  payablesStatistics: () => http.get<DebtStatistics>('/factory/purchase-payables/statistics'),
  payablesList: (query?: object) =>
    http.get<ListReply<TradeDebt>>('/factory/purchase-payables', { params: query }),
  overduePayables: (query?: object) =>
    http.get<ListReply<TradeDebt>>('/factory/purchase-payables/overdue', { params: query }),
  // The counterpart of `receipts`, with the key named `payable_id`.
  payments: ({ payable_id }: { payable_id: Id }) =>
    http.get<ListReply<DebtPayment>>(path`/factory/purchase-payables/${payable_id}/payments`),
  payableSources: (id: Id) => http.get<TradeSources>(path`/factory/purchase-payables/${id}/sources`),
  // Here the id is that of a payable, not of the supplier.
  pay: (id: Id, body: object, options?: WriteOptions) =>
    outbox.post('arap.purchase-payables.pay', path`/factory/purchase-payables/${id}/pay`, body, options),
}

/** What the register of companies knows under a name or a credit code. */
export const findCompany = (keyword: string) =>
  http.get<ListReply<CompanyLookupResult>>('/verification/company-lookup', { params: { keyword } })
