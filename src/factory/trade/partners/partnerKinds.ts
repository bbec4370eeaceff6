/*
 * Describes customers and suppliers by two objects of one type, so that shared code can work with
 * either without checking which it has. Text, columns and status rules are plain values, while
 * small functions hide that the two sides name their fields differently. To record a payment,
 * payDebt builds the body with `bodyOfPayment` and hands it to `api.pay`; useDebtPayments loads
 * payments through `api.payments` and finds the queued ones by `paysAs`.
 */
import { customerApi, supplierApi } from '@/core/api/factory/trade'
import type { Id } from '@/core/api/types'
import type { DebtDirection } from '@/core/model/trade/accountPeriod'
import type { DebtPayment, NewDebtPayment, TradeDebt, TradePartner } from '@/core/model/trade/trade'
import type { DataTableColumn } from '@/ui/lists/table'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Customers and suppliers share their pages; this type contains the differences. */
export interface PartnerKind {
  noun: string
  title: string
  search: string
  /** Money comes in from customers (收), and goes out to suppliers (付). */
  verb: '收' | '付'
  /** Kind of changes after which the lists are reloaded. */
  shows: 'sales' | 'purchase'
  debt: DebtDirection
  /**
   * Field of a partner that holds the contact, which the two kinds name differently.
   */
  contact: 'contact' | 'contact_person'
  columns: DataTableColumn<TradePartner>[]
  isEnabled: (partner: TradePartner) => boolean
  /** The tab that shows the totals. */
  totals: 'list' | 'debts'
  debtStates: StatusTable
  /** Placeholder of the field for the payment method. */
  methods: string
  /**
   * Name of the partner on a debt, or 未记名 if it is missing or empty.
   */
  partyOf: (debt: TradeDebt) => string
  /** Paid amount of a debt, in yuan. */
  settledOf: (debt: Partial<TradeDebt>) => unknown
  /** Date and method of a payment, as text. */
  paymentLine: (payment: DebtPayment) => string
  /**
   * The types come from the customer functions, so the supplier functions must stay assignable to
   * them. The first four are taken over under their own names by spreading the API object; the
   * others are mapped by hand.
   */
  api: {
    list: typeof customerApi.list
    create: typeof customerApi.create
    update: typeof customerApi.update
    remove: typeof customerApi.remove
    statistics: typeof customerApi.receivablesStatistics
    debts: typeof customerApi.receivablesList
    overdue: typeof customerApi.overdueReceivables
    /**
     * Takes the bare id of a debt; each kind puts it into the query field that its own API
     * expects.
     */
    payments: (id: Id) => ReturnType<typeof customerApi.receipts>
    pay: typeof customerApi.receive
    takeBack: typeof customerApi.reverseReceipt
  }
  /** Outbox domain of the payments. */
  paysAs: string
  /**
   * The amount is in yuan; the method may be left out, as payDebt does when it gets none.
   */
  bodyOfPayment: (amount: number, day: string, method?: string | null) => NewDebtPayment
}

/**
 * Without a day the part before the bar is empty, so a payment with neither value reads " | 未记录".
 */
const lineOf = (day?: string, method?: string | null) => `${day ?? ''} | ${method || '未记录'}`

/**
 * `verb` and `paysAs` must differ from those of SUPPLIERS: useDebtPayments tells a sale from a
 * purchase with the same id by the verb, and keys its queues by `paysAs`.
 */
export const CUSTOMERS: PartnerKind = {
  noun: '客户',
  title: '客户管理',
  search: '搜索客户名称/联系人/电话',
  verb: '收',
  shows: 'sales',
  debt: 'receivable',
  contact: 'contact',
  columns: [
    { key: 'name', label: '客户名称', width: '160px', card: 'title' },
    { key: 'contact', label: '联系人', width: '120px', card: 'detail' },
    { key: 'phone', label: '电话', width: '140px', card: 'detail' },
    { key: 'address', label: '地址', width: '200px', spare: 1 },
    { key: 'status', label: '状态', width: '80px', card: 'end' },
  ],
  // The comparison is strict, so only the number 1 counts as enabled, not the text '1'.
  isEnabled: ({ status }) => status === 1,
  totals: 'debts',
  debtStates: {
    unpaid: ['未收', 'warn'],
    partial: ['部分收款', 'info'],
    paid: ['已收清', 'good'],
    overdue: ['逾期', 'bad'],
    cash_settled: ['现金结清', 'good'],
    cancelled: ['已撤销'],
  },
  methods: '现金/微信/支付宝/银行转账',
  partyOf: ({ customer_name }) => customer_name || '未记名',
  settledOf: ({ received_amount }) => received_amount,
  paymentLine: ({ receipt_date, receipt_method }) => lineOf(receipt_date, receipt_method),
  api: {
    ...customerApi,
    statistics: customerApi.receivablesStatistics,
    debts: customerApi.receivablesList,
    overdue: customerApi.overdueReceivables,
    payments: (receivable_id) => customerApi.receipts({ receivable_id }),
    pay: customerApi.receive,
    takeBack: customerApi.reverseReceipt,
  },
  paysAs: 'arap.sales-receivables.receive',
  // The parameter names become the field names of the request, so renaming one changes what is
  // sent.
  bodyOfPayment: (amount, receipt_date, receipt_method) => ({ amount, receipt_date, receipt_method }),
}

export const SUPPLIERS: PartnerKind = {
  noun: '供应商',
  title: '供应商管理',
  search: '搜索供应商名称/联系人/电话',
  verb: '付',
  shows: 'purchase',
  debt: 'payable',
  contact: 'contact_person',
  columns: [
    { key: 'name', label: '供应商名称', width: '180px', card: 'title' },
    { key: 'contact_person', label: '联系人', width: '120px', card: 'detail' },
    { key: 'phone', label: '电话', width: '140px', card: 'detail' },
    { key: 'status', label: '状态', width: '100px', card: 'end' },
  ],
  // Suppliers have a text as their status, where customers have a number.
  isEnabled: ({ status }) => status === 'active',
  totals: 'list',
  debtStates: {
    unpaid: ['未付', 'warn'],
    partial: ['部分付款', 'info'],
    paid: ['已付清', 'good'],
    overdue: ['逾期', 'bad'],
    cash_settled: ['现金结清', 'good'],
  },
  methods: '选填',
  partyOf: ({ supplier_name }) => supplier_name || '未记名',
  settledOf: ({ paid_amount }) => paid_amount,
  paymentLine: ({ payment_date, payment_method }) => lineOf(payment_date, payment_method),
  api: {
    ...supplierApi,
    statistics: supplierApi.payablesStatistics,
    debts: supplierApi.payablesList,
    overdue: supplierApi.overduePayables,
    payments: (payable_id) => supplierApi.payments({ payable_id }),
    pay: supplierApi.pay,
    takeBack: supplierApi.reversePayment,
  },
  paysAs: 'arap.purchase-payables.pay',
  bodyOfPayment: (amount, payment_date, payment_method) => ({ amount, payment_date, payment_method }),
}
