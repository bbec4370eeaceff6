/*
 * Gives access to the factory's accounts in two forms: double-entry finance with vouchers and
 * statements, and a cash book kept by hand. Finance replies are brought to camelCase before they
 * are returned, and finance writes go directly to the service with an idempotency key. Changes to
 * the cash book go through the outbox instead, and its replies are returned as they come. A small
 * third group checks consistency and forecasts the cash flow.
 */
import { makeIdempotencyKey } from '../../format/finance'
import { httpClient as http, path, type WriteOptions } from '../../http/client'
import { readList, withNames, type ListReply } from '../../http/readList'
import type {
  BalanceSheet,
  CashFlowStatement,
  FinanceAccount,
  FinancePeriod,
  IncomeStatement,
  ReconciliationResult,
  TrialBalance,
  Voucher,
  VoucherDraft,
  VoucherReason,
} from '../../model/books/finance'
import type { ConsistencyReport } from '../../model/books/consistency'
import type { IncomeSourceLine } from '../../model/reports/sources'
import type { Id, UnspecifiedBody } from '../types'
import type {
  AccountTransfer,
  BookkeepingAccount,
  BookkeepingAccountFields,
  BookkeepingBudget,
  BookkeepingSummary,
  BookkeepingTotals,
  BookkeepingTransaction,
  BookkeepingTrendPoint,
  BudgetFields,
  BudgetPeriod,
  CategorySpending,
  NewBookkeepingTransaction,
  StatisticsQuery,
  TransactionQuery,
} from '../../model/books/cash'
import { outbox } from '../../outbox/outbox'

/**
 * Returns the response with camelCase names: some services send `revenue_cents` for `revenueCents`. If both
 * have a value, the one in camelCase is used.
 */
function inCamelCase<T extends object>(response: object | null | undefined) {
  // Only the names at the top level are converted; objects and lists inside keep theirs.
  const named: Record<string, unknown> = {}
  // A null or undefined response yields an empty object, so callers don't get null but may find
  // every field absent.
  for (const [name, value] of Object.entries(response ?? {})) {
    // `total_debit_cents` becomes `totalDebitCents`. A name without an underscore stays as it is.
    const camel = name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
    // Makes the result independent of the order of the fields. With `revenue_cents: 5` and
    // `revenueCents: 7`, the result is 7 whichever comes first. If `revenueCents` is null, the 5
    // is kept: either `value ?? named[camel]` preserves it or the later name fills the gap.
    if (camel === name || named[camel] == null) named[camel] = value ?? named[camel]
  }
  // The cast checks nothing, so the type is only as right as the response.
  return named as T
}

/**
 * The addresses built with `path` below repeat this text in full, so they have to change along
 * with it.
 */
const BASE = '/factory/finance'
/**
 * Makes the request function for one financial statement. `statement('cash-flow')` returns a
 * function that takes a period and reads `/factory/finance/reports/cash-flow`.
 */
const statement =
  <T extends object>(name: string) =>
  async (params: { period: string }) =>
    inCamelCase<T>(await http.get<object>(`${BASE}/reports/${name}`, { params }))
/**
 * Rows that are plain strings pass through unconverted, because turning their characters into
 * fields would destroy them. The type therefore stays a union, which callers narrow or cast.
 */
const rowsOf = async <T extends object>(address: string, params?: object) =>
  readList<object | string>(await http.get(address, { params })).map((row) =>
    typeof row === 'string' ? row : inCamelCase<T>(row),
  )

/** Posts with the caller's idempotency key, or with a new one. */
function write<T = unknown>(action: string, address: string, body: object = {}, options: WriteOptions = {}) {
  // `||` also replaces an empty key. A caller that repeats a failed write has to pass the same key
  // again, since a call without one gets a new key and counts as a separate write.
  const idempotencyKey = options.idempotencyKey || makeIdempotencyKey(action)
  // The key comes after the spread, so that an empty or undefined key in `options` can't override
  // the one just chosen.
  return http.post<T>(address, body, { ...options, idempotencyKey })
}
/**
 * Makes the function for one step of a voucher. `voucherStep('submit')` called with id 12 posts to
 * `/factory/finance/vouchers/12/submit`, and its action `finance.voucher.submit:12` contains the
 * id, so steps of different vouchers have different actions. Without a body, `write` sends an
 * empty object.
 */
const voucherStep = (name: string) => (id: Id, body?: VoucherReason, options?: WriteOptions) =>
  write(`finance.voucher.${name}:${id}`, path`/factory/finance/vouchers/${id}/${name}`, body, options)

/** Double-entry bookkeeping: accounts, periods, vouchers and financial statements. */
export const financeApi = {
  // The cast assumes that accounts come as objects; a row sent as a string would pass through
  // unnoticed.
  getFinanceAccounts: () => rowsOf<FinanceAccount>(`${BASE}/accounts`) as Promise<FinanceAccount[]>,
  initFinanceAccounts: (body: Record<string, never> = {}, options?: WriteOptions) =>
    write('finance.accounts.init', `${BASE}/accounts/init`, body, options),
  /** Always returns objects, although some services send only strings, such as "2027-01". */
  getFinancePeriods: async (): Promise<FinancePeriod[]> =>
    (await rowsOf<FinancePeriod>(`${BASE}/periods`))
      .map((row) => (typeof row === 'string' ? { period: row } : row))
      .filter(({ period }) => period),
  // Without a year the body is empty, which leaves the choice to the service.
  initFinancePeriods: (body: { year?: number } = {}, options?: WriteOptions) =>
    write('finance.periods.init', `${BASE}/periods/init`, body, options),

  // The debit total can arrive under several names. They are listed in camelCase only, because
  // `rowsOf` has already converted the rows by then.
  listVouchers: async (params?: { period?: string; status?: string }) =>
    withNames((await rowsOf<Voucher>(`${BASE}/vouchers`, params)) as Voucher[], {
      debitTotalCents: ['debitTotalCents', 'totalDebitCents', 'amountCents'],
    }),
  createVoucher: (body: VoucherDraft, options?: WriteOptions) =>
    write('finance.voucher.create', `${BASE}/vouchers`, body, options),
  submitVoucher: voucherStep('submit'),
  approveVoucher: voucherStep('approve'),
  /** A rejected voucher can't be submitted again. */
  rejectVoucher: voucherStep('reject'),
  postVoucher: voucherStep('post'),
  reverseVoucher: voucherStep('reverse'),

  getTrialBalance: statement<TrialBalance>('trial-balance'),
  getIncomeStatement: statement<IncomeStatement>('income-statement'),
  /** The documents behind each line of the income statement. */
  getIncomeSources: (params: { period: string }) =>
    http.get<{ lines?: IncomeSourceLine[] }>('/finance/reports/income-statement/sources', { params }),
  getBalanceSheet: statement<BalanceSheet>('balance-sheet'),
  getCashFlow: statement<CashFlowStatement>('cash-flow'),
  // Both kinds share one address pattern, with the kind as its last part.
  getReconciliation: async (kind: 'receivable' | 'payable', params?: { period: string }) =>
    inCamelCase<ReconciliationResult>(
      await http.get<object>(path`/factory/finance/reconciliation/${kind}`, { params }),
    ),
}

/** Checks whether stock and debts agree with the documents behind them, and forecasts the cash flow. */
export const booksApi = {
  reconcile: () => http.get<ConsistencyReport>('/factory/reconcile'),
  cashFlowForecast: (query?: UnspecifiedBody) =>
    http.get('/factory/reports/cash-flow-forecast', { params: query }),
}

/**
 * An update can set the status to 'active' and to nothing else; archiving has a method of its own.
 */
type AccountChange = Partial<BookkeepingAccountFields> & { status?: 'active' }

/**
 * The factory's cash book, which the boss keeps by hand: transactions, budgets and accounts. Its categories
 * are in `bookkeepingApi`.
 */
export const factoryBookkeepingApi = {
  getBookkeepingOverview: () => http.get<BookkeepingSummary>('/bookkeeping/overview'),
  /** Without a `period`, the same URL returns the user's personal figures. */
  getPeriodTotals: (query: StatisticsQuery) =>
    http.get<BookkeepingTotals>('/bookkeeping/stats', { params: query }),
  // Uses the same query type as the totals and the spending by category, so one selection can
  // serve all three.
  getPeriodTrend: (query: StatisticsQuery) =>
    http.get<BookkeepingTrendPoint[]>('/bookkeeping/stats/trend', { params: query }),
  getCategorySpending: (query: StatisticsQuery) =>
    http.get<CategorySpending[]>('/bookkeeping/stats/category', { params: query }),

  getBookkeepingTransactions: (query?: TransactionQuery) =>
    http.get<ListReply<BookkeepingTransaction>>('/bookkeeping/transactions', { params: query }),
  createBookkeepingTransaction: (entry: NewBookkeepingTransaction, options?: WriteOptions) =>
    outbox.post<BookkeepingTransaction>(
      'bookkeeping.transactions',
      '/bookkeeping/transactions',
      entry,
      options,
    ),
  updateBookkeepingTransaction: (
    id: number,
    changes: Partial<NewBookkeepingTransaction>,
    options?: WriteOptions,
  ) =>
    outbox.put<BookkeepingTransaction>(
      'bookkeeping.transactions.update',
      path`/bookkeeping/transactions/${id}`,
      changes,
      options,
    ),
  // The third argument is the body, which a deletion doesn't have; `undefined` keeps `options` in
  // fourth place.
  deleteBookkeepingTransaction: (id: number, options?: WriteOptions) =>
    outbox.delete(
      'bookkeeping.transactions.delete',
      path`/bookkeeping/transactions/${id}`,
      undefined,
      options,
    ),

  getBookkeepingBudgets: (query?: { period?: BudgetPeriod }) =>
    http.get<BookkeepingBudget[]>('/bookkeeping/budgets', { params: query }),
  createBookkeepingBudget: (budget: BudgetFields, options?: WriteOptions) =>
    outbox.post<BookkeepingBudget>('bookkeeping.budgets', '/bookkeeping/budgets', budget, options),
  updateBookkeepingBudget: (id: number, changes: Partial<BudgetFields>, options?: WriteOptions) =>
    outbox.put<BookkeepingBudget>(
      'bookkeeping.budgets.update',
      path`/bookkeeping/budgets/${id}`,
      changes,
      options,
    ),
  deleteBookkeepingBudget: (id: number, options?: WriteOptions) =>
    outbox.delete('bookkeeping.budgets.delete', path`/bookkeeping/budgets/${id}`, undefined, options),

  getBookkeepingAccounts: () => http.get<BookkeepingAccount[]>('/bookkeeping/accounts'),
  createBookkeepingAccount: (account: BookkeepingAccountFields, options?: WriteOptions) =>
    outbox.post<BookkeepingAccount>('bookkeeping.accounts', '/bookkeeping/accounts', account, options),
  updateBookkeepingAccount: (id: number, changes: AccountChange, options?: WriteOptions) =>
    outbox.put<BookkeepingAccount>(
      'bookkeeping.accounts.update',
      path`/bookkeeping/accounts/${id}`,
      changes,
      options,
    ),
  // Archiving and deleting for good use the same method and address. Only `hard: true` tells them
  // apart, and the method below sets it after spreading `options`, so a caller's own `params` are
  // replaced and can't turn the deletion into archiving.
  archiveBookkeepingAccount: (id: number, options?: WriteOptions) =>
    outbox.delete('bookkeeping.accounts.archive', path`/bookkeeping/accounts/${id}`, undefined, options),
  /** Also deletes an account that has transactions, which remain. */
  hardDeleteBookkeepingAccount: (id: number, options?: WriteOptions) =>
    outbox.delete('bookkeeping.accounts.hard-delete', path`/bookkeeping/accounts/${id}`, undefined, {
      ...options,
      params: { hard: true },
    }),
  // The whole transfer is one write, so the outbox handles it as a unit.
  transferBetweenAccounts: (transfer: AccountTransfer, options?: WriteOptions) =>
    outbox.post('bookkeeping.accounts.transfer', '/bookkeeping/accounts/transfer', transfer, options),
}
