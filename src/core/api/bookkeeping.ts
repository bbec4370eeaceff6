import { localStore } from '@/platform/device/storage'
import { httpClient as http, path, type WriteOptions } from '../http/client'
import { outbox } from '../outbox/outbox'
import type {
  BookkeepingBalance,
  BookkeepingCategory,
  BookkeepingCategoryFields,
  BookkeepingCategoryOrder,
  BookkeepingMonth,
  BookkeepingStats,
  PersonalBookkeepingEntry,
  WagePaidStatus,
} from '../model/bookkeeping'
import type { UserInfo } from '../model/user'
import type { Id } from './types'

interface WagePaidMark {
  month: string
  idempotency_key?: string
  idempotencyKey?: string
}

/**
 * The idempotency key for marking a month as paid: the same for the same user and month, so that marking it
 * twice has no further effect.
 */
function wagePaidKey({ month, idempotency_key, idempotencyKey }: WagePaidMark): string {
  const user = localStore.getJson<UserInfo | null>('userInfo')
  const userKey = user?.id || user?.permanent_id || user?.phone || 'anonymous'
  return idempotency_key || idempotencyKey || `bookkeeping.mark_wage_paid:${userKey}:${month ?? ''}`
}

/**
 * The user's own income and expenses, whether a month's wages were paid, and the categories, which the
 * factory's cash book uses as well.
 */
export const bookkeepingApi = {
  getBookkeepingBalance: () => http.get<BookkeepingBalance>('/bookkeeping/balance'),
  /** The scope "personal" leaves out wages. */
  getBookkeepingList: (query: { month: string; scope?: string }) =>
    http.get<BookkeepingMonth>('/bookkeeping/list', { params: query }),
  getBookkeepingStats: (query: { month: string }) =>
    http.get<BookkeepingStats>('/bookkeeping/stats', { params: query }),
  getBookkeepingTrend: () =>
    http.get<Array<{ month: string; income: number; expense: number }>>('/bookkeeping/trend'),

  getWagePaidStatus: (query: { month: string }) =>
    http.get<WagePaidStatus>('/bookkeeping/wage-paid-status', { params: query }),
  /** The user's own note that a month's wages were paid. It doesn't change the income. */
  markWagePaid: (mark: WagePaidMark, options?: WriteOptions) =>
    outbox.post<{ message?: string }>('bookkeeping.mark_wage_paid', '/bookkeeping/mark-wage-paid', mark, {
      ...options,
      idempotencyKey: wagePaidKey(mark),
    }),

  addBookkeepingIncome: (entry: PersonalBookkeepingEntry, options?: WriteOptions) =>
    outbox.post('bookkeeping.income', '/bookkeeping/income', entry, options),
  addBookkeepingExpense: (entry: PersonalBookkeepingEntry, options?: WriteOptions) =>
    outbox.post('bookkeeping.expense', '/bookkeeping/expense', entry, options),

  getBookkeepingCategories: () => http.get<BookkeepingCategory[]>('/bookkeeping/categories'),
  createBookkeepingCategory: (body: BookkeepingCategoryFields, options?: WriteOptions) =>
    outbox.post<BookkeepingCategory>(
      'bookkeeping.categories.create',
      '/bookkeeping/categories',
      body,
      options,
    ),
  updateBookkeepingCategory: (id: Id, body: Partial<BookkeepingCategoryFields>, options?: WriteOptions) =>
    outbox.put('bookkeeping.categories.update', path`/bookkeeping/categories/${id}`, body, options),
  deleteBookkeepingCategory: (id: Id, options?: WriteOptions) =>
    outbox.delete('bookkeeping.categories.delete', path`/bookkeeping/categories/${id}`, undefined, options),
  reorderBookkeepingCategories: (body: BookkeepingCategoryOrder, options?: WriteOptions) =>
    outbox.post('bookkeeping.categories.reorder', '/bookkeeping/categories/reorder', body, options),
}
