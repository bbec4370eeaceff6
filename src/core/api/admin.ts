/*
 * Builds the requests of the operators' console: users, notices, feature requests, support
 * tickets, error logs and the promoter programme. Each method hands its request directly to the
 * HTTP client and returns the client's promise. Lists arrive in several shapes, which the return
 * types spell out and callers must unpack themselves.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type {
  AdminUser,
  AdminUserDetail,
  BroadcastDelivery,
  BroadcastNotice,
  ErrorLogEntry,
  ErrorLogStats,
  FeatureRequest,
  PlatformDailyRow,
  PlatformStats,
  PromoterProgrammeSettings,
  PromoterRateOverride,
  PromoterRateRow,
  SupportTicket,
} from '../model/console'
import type { PageQuery } from './types'

/** A list that some responses wrap in `data`. */
interface Wrapped<T> {
  /**
   * Both places are optional, so callers must look in each and cope with neither being there.
   */
  data?: { list: T[] }
  list?: T[]
}

/**
 * Filters travel as query parameters, so even `resolved` is text and not a boolean.
 */
interface ErrorQuery extends PageQuery {
  level?: string
  source?: string
  time?: string
  resolved?: string
  search?: string
}

/** Requests that only the platform's operators may send. */
export const adminApi = {
  getAdminStats: () => http.get<PlatformStats>('/admin/stats'),
  getAdminDaily: () => http.get<PlatformDailyRow[]>('/admin/daily'),
  // The keyword is required by the type; without a search, callers pass an empty string.
  getAdminUsers: (query: PageQuery & { keyword: string }) =>
    http.get<ListReply<AdminUser>>('/admin/users', { params: query }),
  getAdminUserDetail: (id: number) => http.get<AdminUserDetail>(path`/admin/users/${id}`),
  broadcastNotice: (notice: BroadcastNotice, options?: WriteOptions) =>
    http.post<BroadcastDelivery>('/admin/notifications/broadcast', notice, options),

  getFeatureRequests: () => http.get<Wrapped<FeatureRequest>>('/admin/feature-requests'),
  updateFeatureRequest: (id: number, body: { status: string }, options?: WriteOptions) =>
    http.put(path`/admin/feature-requests/${id}`, body, options),
  getSupportTickets: (query: { status?: string }) =>
    http.get<Wrapped<SupportTicket>>('/support-tickets', { params: query }),
  // Status and resolution are sent together, so a change of status alone must still pass a
  // resolution. The reply is the ticket itself or an object with the ticket in `data`.
  updateSupportTicket: (id: number, body: { status: string; resolution: string }, options?: WriteOptions) =>
    http.patch<SupportTicket | { data: SupportTicket }>(path`/support-tickets/${id}`, body, options),

  getErrorStats: () => http.get<ErrorLogStats>('/logs/stats'),
  // The reply is either a bare array or a list object, so callers must accept both.
  getErrorList: (query: ErrorQuery) =>
    http.get<ErrorLogEntry[] | ListReply<ErrorLogEntry>>('/logs/list', { params: query }),
  resolveError: (body: { id: number; note: string }, options?: WriteOptions) =>
    http.put('/logs/resolve', body, options),
  // Unlike `resolveError`, this takes no note for the entries.
  batchResolveErrors: (body: { ids: number[] }, options?: WriteOptions) =>
    http.post('/logs/batch-resolve', body, options),

  getPromoterActivitySettings: () => http.get<PromoterProgrammeSettings>('/admin/promoter/activity-settings'),
  updatePromoterActivitySettings: (settings: PromoterProgrammeSettings, options?: WriteOptions) =>
    http.put('/admin/promoter/activity-settings', settings, options),
  // An empty search becomes undefined, so `getPromoterRates('')` and `getPromoterRates()` send the
  // same request.
  getPromoterRates: (q = '') =>
    http.get<PromoterRateRow[]>('/admin/promoter/rates', { params: { q: q || undefined } }),
  updatePromoterRate: (id: number, rate: PromoterRateOverride, options?: WriteOptions) =>
    http.put(path`/admin/promoter/rates/${id}`, rate, options),
}
