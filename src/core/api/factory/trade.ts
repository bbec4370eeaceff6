/*
 * Builds the requests for purchases, sales, customers, suppliers and the debts between them and
 * the factory. Purchases, sales, their reversal and payments go through `outbox`, so they can be
 * queued without a connection. Returns of goods, changes to customers and suppliers, and the
 * reversal of payments go directly through `http` and fail instead. `customerApi` and
 * `supplierApi` are built alike, one for receivables and the other for payables, so a change to
 * one often concerns the other.
 */
import { httpClient as http, path, type WriteOptions } from '../../http/client'
import type { ListReply } from '../../http/readList'
import type {
  SettlementReminders,
  AccountPeriodItem,
  AccountPeriodSummaryRow,
  DebtDirection,
  NewNotedPayment,
} from '../../model/trade/accountPeriod'
import type { ExpectedSnapshot } from '../../model/office/factory'
import type {
  CompanyLookupResult,
  DealQuery,
  DebtPayment,
  DebtStatistics,
  NewDebtPayment,
  NewPurchase,
  NewSale,
  PartnerFields,
  PurchaseOrder,
  SalePrintSheet,
  SupplierInviteCode,
  SaleReturn,
  SaleReturned,
  SalesOrder,
  TradeDebt,
  TradePartner,
} from '../../model/trade/trade'
import { outbox } from '../../outbox/outbox'
import type { Id, PageQuery } from '../types'
import { expectedSnapshotOf } from './expectedSnapshot'
import type { TradeSources } from '../../model/reports/sources'

/**
 * Filters for customers and suppliers alike.
 */
interface PartnerQuery extends PageQuery {
  keyword?: string
}

/**
 * Filters for receivables and payables alike. `id` is the id of a debt, not of a customer or
 * supplier.
 */
interface DebtQuery extends PageQuery {
  id?: Id
  /** Only debts that aren't fully paid, the earliest due date first. */
  open?: 1 | '1'
}

/** Purchases, sales and returns, debts that are overdue or due soon, and invitation codes for suppliers. */
export const tradeApi = {
  submitPurchase: (purchase: NewPurchase, options?: WriteOptions) =>
    outbox.post<PurchaseOrder>('purchases.create', '/factory/purchases', purchase, options),
  purchases: (query: DealQuery = {}) =>
    http.get<ListReply<PurchaseOrder>>('/factory/purchases', { params: query }),
  // The domain speaks of a reversal, though the request is a DELETE. The row that the caller last
  // saw is wrapped as `expected_snapshot`; with null or no row, the body is {}.
  deletePurchase: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.delete('purchases.reverse', path`/factory/purchases/${id}`, expectedSnapshotOf(snapshot), options),
  // Can be queued, unlike `scrapApi.sell`, which posts to the same URL directly.
  submitSale: (sale: NewSale, options?: WriteOptions) =>
    outbox.post<SalesOrder>('sales.create', '/factory/sales', sale, options),
  sales: (query: DealQuery = {}) => http.get<ListReply<SalesOrder>>('/factory/sales', { params: query }),
  // Takes the bare row, as `deletePurchase` does. A row that is already inside an
  // `expected_snapshot` would be wrapped a second time.
  deleteSale: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.delete('sales.reverse', path`/factory/sales/${id}`, expectedSnapshotOf(snapshot), options),
  /** Takes back some of the sold goods, and returns the refund. Never queued. */
  returnSale: (id: Id, body: SaleReturn = {}, options?: WriteOptions) =>
    http.post<SaleReturned>(path`/factory/sales/${id}/return`, body, options),
  salePrint: (id: Id) => http.get<SalePrintSheet>(path`/factory/sales/${id}/print`),
  /** Overdue debts, and those due within the given number of days, by default 7. */
  settlementReminders: (query?: { days?: number }) =>
    http.get<SettlementReminders>('/factory/settlement-reminders', { params: query }),

  // Codes by which suppliers connect to the factory
  supplierInviteCodes: () => http.get<{ list?: SupplierInviteCode[] }>('/factory/supplier-invite-codes'),
  // The reply has the new codes under `codes`, each typed with nothing but its `code`, while the
  // list above uses `list`. If the request is queued, there are no codes to show yet.
  generateSupplierInviteCode: (body: { count: number }, options?: WriteOptions) =>
    outbox.post<{ codes?: Pick<SupplierInviteCode, 'code'>[] }>(
      'invite.supplier-generate',
      '/factory/supplier-invite-codes/generate',
      body,
      options,
    ),
  // The code itself identifies the entry in the URL, not an id.
  deleteSupplierInviteCode: (code: string, options?: WriteOptions) =>
    outbox.delete('invite.supplier-delete', path`/factory/supplier-invite-codes/${code}`, undefined, options),
}

/** Customers, what they owe for sales, and their payments. */
export const customerApi = {
  list: (query?: PartnerQuery) => http.get<ListReply<TradePartner>>('/factory/customers', { params: query }),
  // Not queued, so the caller has the new customer's id as soon as the promise resolves, and can
  // use it in further writes.
  create: (body: PartnerFields, options?: WriteOptions) =>
    http.post<TradePartner>('/factory/customers', body, options),
  // Takes just the fields to change. Here the caller must add `expected_snapshot` to the body,
  // since this call doesn't wrap a row as `deleteSale` does.
  update: (id: Id, body: Partial<PartnerFields> & { expected_snapshot?: object }, options?: WriteOptions) =>
    http.put<TradePartner>(path`/factory/customers/${id}`, body, options),
  remove: (id: Id, options?: WriteOptions) => http.delete(path`/factory/customers/${id}`, options),
  receivablesStatistics: () => http.get<DebtStatistics>('/factory/sales-receivables/statistics'),
  // Covers paid and unpaid debts unless `open` is set.
  receivablesList: (query?: DebtQuery) =>
    http.get<ListReply<TradeDebt>>('/factory/sales-receivables', { params: query }),
  // Takes paging but no other filters, because the URL already selects the overdue debts.
  overdueReceivables: (query?: PageQuery) =>
    http.get<ListReply<TradeDebt>>('/factory/sales-receivables/overdue', { params: query }),
  // Expects an object with the id of the debt, not the bare id that the neighbouring calls take.
  receipts: ({ receivable_id }: { receivable_id: Id }) =>
    http.get<ListReply<DebtPayment>>(path`/factory/sales-receivables/${receivable_id}/receipts`),
  // Needs the id of the debt as well as that of the receipt. It is sent directly, although the
  // receipt itself may have been queued.
  reverseReceipt: (id: Id, receiptId: Id, options?: WriteOptions) =>
    http.delete(path`/factory/sales-receivables/${id}/receipts/${receiptId}`, options),
  receivableSources: (id: Id) => http.get<TradeSources>(path`/factory/sales-receivables/${id}/sources`),
  // `id` is that of the receivable, not of the customer. If the payment is queued, the promise
  // rejects although the payment is kept, so entering it again could record it twice.
  receive: (id: Id, body: NewDebtPayment, options?: WriteOptions) =>
    outbox.post(
      'arap.sales-receivables.receive',
      path`/factory/sales-receivables/${id}/receive`,
      body,
      options,
    ),
}

/** Suppliers, what the factory owes them for purchases, and its payments. */
export const supplierApi = {
  list: (query?: PartnerQuery) => http.get<ListReply<TradePartner>>('/factory/suppliers', { params: query }),
  create: (body: PartnerFields, options?: WriteOptions) =>
    http.post<TradePartner>('/factory/suppliers', body, options),
  // Follows the same rules as `customerApi.update`.
  update: (id: Id, body: Partial<PartnerFields> & { expected_snapshot?: object }, options?: WriteOptions) =>
    http.put<TradePartner>(path`/factory/suppliers/${id}`, body, options),
  remove: (id: Id, options?: WriteOptions) => http.delete(path`/factory/suppliers/${id}`, options),
  payablesStatistics: () => http.get<DebtStatistics>('/factory/purchase-payables/statistics'),
  payablesList: (query?: DebtQuery) =>
    http.get<ListReply<TradeDebt>>('/factory/purchase-payables', { params: query }),
  overduePayables: (query?: PageQuery) =>
    http.get<ListReply<TradeDebt>>('/factory/purchase-payables/overdue', { params: query }),
  // The counterpart of `receipts`, with `payable_id` as the name of the id.
  payments: ({ payable_id }: { payable_id: Id }) =>
    http.get<ListReply<DebtPayment>>(path`/factory/purchase-payables/${payable_id}/payments`),
  // The debt comes first and the payment second. Both may have the same type, so the compiler
  // doesn't notice if they are swapped.
  reversePayment: (id: Id, paymentId: Id, options?: WriteOptions) =>
    http.delete(path`/factory/purchase-payables/${id}/payments/${paymentId}`, options),
  payableSources: (id: Id) => http.get<TradeSources>(path`/factory/purchase-payables/${id}/sources`),
  // The counterpart of `receive`, with its own domain in the outbox.
  pay: (id: Id, body: NewDebtPayment, options?: WriteOptions) =>
    outbox.post('arap.purchase-payables.pay', path`/factory/purchase-payables/${id}/pay`, body, options),
}

/** Searches the company register by name or credit code. */
export const findCompany = (keyword: string) =>
  http.get<ListReply<CompanyLookupResult>>('/verification/company-lookup', { params: { keyword } })

/**
 * Open and recently settled receivables and payables by due date, and payments for those that were entered by
 * hand.
 */
export const accountPeriodApi = {
  // Loads one direction per call, so a view of both receivables and payables needs two calls.
  // `overdue` is either '1' or left out; there is no value for "not overdue".
  ledger: (query: { type: DebtDirection; overdue?: '1' }) =>
    http.get<ListReply<AccountPeriodItem>>('/account-periods/ledger', { params: query }),
  summary: () => http.get<{ summary?: AccountPeriodSummaryRow[] }>('/account-periods/summary'),
  // `id` is that of an entry in this ledger. Debts from sales and purchases are paid with
  // `receive` and `pay` instead, which have other URLs and domains.
  markPaid: (id: Id, body: NewNotedPayment, options?: WriteOptions) =>
    outbox.post('arap.noted.pay', path`/account-periods/${id}/mark-paid`, body, options),
}
