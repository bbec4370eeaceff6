/*
 * Reads and changes a cash book made of transactions, budgets and accounts, with statistics over a
 * period. All reads go straight to `http`, and all writes go through `outbox`, each kind under a
 * name of its own, so they can be queued. Updates send only the changed fields, while creation
 * needs the full set. Figures such as the overview and the totals come from the server and are not
 * computed here, so they have to be read again after a write.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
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
} from '../model/books/factoryBookkeeping'
import { outbox } from '../outbox/outbox'

/**
 * The type allows "active" as the only status, so an update can bring an archived account back but
 * cannot archive one. Archiving is left to `archiveBookkeepingAccount`.
 */
type AccountChange = Partial<BookkeepingAccountFields> & { status?: 'active' }

/** The small cash of a factory that its boss keeps by hand; its categories are those of `bookkeepingApi`. */
export const factoryBookkeepingApi = {
  getBookkeepingOverview: () => http.get<BookkeepingSummary>('/bookkeeping/overview'),
  // Totals, trend and category spending take the same type of query. Passing one object to all
  // three keeps the figures on a screen for the same period.
  getPeriodTotals: (query: StatisticsQuery) =>
    http.get<BookkeepingTotals>('/bookkeeping/stats', { params: query }),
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
  // `changes` may hold any subset of the fields; those left out are not sent.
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
  // `undefined` stands in for the body, so that the options reach the fourth place, as in the
  // other deletions.
  deleteBookkeepingTransaction: (id: number, options?: WriteOptions) =>
    outbox.delete(
      'bookkeeping.transactions.delete',
      path`/bookkeeping/transactions/${id}`,
      undefined,
      options,
    ),

  // Returns a plain array, as the accounts do, while the transactions come as a list reply that
  // may be paged.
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

  // The query can be any object, so the compiler checks neither its names nor its values.
  getBookkeepingAccounts: (query?: object) =>
    http.get<BookkeepingAccount[]>('/bookkeeping/accounts', { params: query }),
  createBookkeepingAccount: (account: BookkeepingAccountFields, options?: WriteOptions) =>
    outbox.post<BookkeepingAccount>('bookkeeping.accounts', '/bookkeeping/accounts', account, options),
  updateBookkeepingAccount: (id: number, changes: AccountChange, options?: WriteOptions) =>
    outbox.put<BookkeepingAccount>(
      'bookkeeping.accounts.update',
      path`/bookkeeping/accounts/${id}`,
      changes,
      options,
    ),
  // Uses the same method and path as the permanent deletion below; the absence of `hard` makes the
  // difference.
  archiveBookkeepingAccount: (id: number, options?: WriteOptions) =>
    outbox.delete('bookkeeping.accounts.archive', path`/bookkeeping/accounts/${id}`, undefined, options),
  // `params` is written after the caller's options, so `hard: true` cannot be overridden, and any
  // other `params` of the caller are dropped. Without it, the request would be the same as the one
  // for archiving.
  hardDeleteBookkeepingAccount: (id: number, options?: WriteOptions) =>
    outbox.delete('bookkeeping.accounts.hard-delete', path`/bookkeeping/accounts/${id}`, undefined, {
      ...options,
      params: { hard: true },
    }),
  // The transfer is one request and one entry in the outbox, so its two sides cannot be queued or
  // sent separately.
  transferBetweenAccounts: (transfer: AccountTransfer, options?: WriteOptions) =>
    outbox.post('bookkeeping.accounts.transfer', '/bookkeeping/accounts/transfer', transfer, options),
}
