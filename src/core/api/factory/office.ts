/*
 * Serves the factory's office: dashboard and settings, announcements, and the import of master
 * data. Reads take one of three ways: directly through the HTTP client, through a cache for the
 * dashboard, or through the mirror for announcements, which receives the request as a function.
 * Allowances and announcements are written through the outbox, whereas settings, templates and
 * imports go straight to the service. Fields that arrive under two spellings are settled here,
 * before callers see them.
 */
import { factoryToday } from '../../format/dates'
import { httpClient as http, path, type WriteOptions } from '../../http/client'
import { cachedRead } from '../../http/getCache'
import { type ListReply, withNames } from '../../http/readList'
import type {
  Allowance,
  DashboardSummary,
  FactoryConfig,
  FactoryProfileChanges,
  FactoryProfile,
  SearchResult,
} from '../../model/office/factory'
import type {
  AppliedImport,
  ImportBatch,
  ImportPreview,
  ImportRun,
  ImportTemplate,
  ImportType,
} from '../../model/office/masterData'
import type { AuditLogEntry, PayEquityGroup } from '../../model/office/audit'
import type { Id, PageQuery, Rows } from '../types'
import * as mirror from '../../mirror/reads'
import { outbox } from '../../outbox/outbox'
import type {
  Announcement,
  AnnouncementReadStats,
  NewAnnouncement,
  SendTarget,
  TeamWorkbench,
} from '../../model/office/announcements'

/**
 * A factory's dashboard, search, profile, switches, industry template, allowances, audit log and differences
 * in pay.
 */
export const officeApi = {
  // The day is given to the cache as well as to the request, so that the figures of one day aren't
  // taken for those of the next.
  dashboard: () =>
    cachedRead('dashboard', factoryToday(), () =>
      http.get<DashboardSummary>('/factory/dashboard', { params: { today: factoryToday() } }),
    ),
  search: (text: string) => http.get<{ results: SearchResult[] }>('/factory/search', { params: { q: text } }),
  getSettings: () => http.get<FactoryProfile>('/factory/settings'),
  updateSettings: (body: FactoryProfileChanges, options?: WriteOptions) =>
    http.put('/factory/settings', body, options),
  factoryConfig: () => http.get<FactoryConfig>('/factory/config'),
  // Sends a single switch in the form of a map of changes: key `a` with value `1` becomes `{
  // updates: { a: '1' } }`. Values are strings, so callers convert numbers and booleans first.
  setConfig: (key: string, value: string, options?: WriteOptions) =>
    http.put('/factory/config', { updates: { [key]: value } }, options),
  // Unlike its neighbours, this address has no `/factory` in front.
  applyTemplate: (templateId: Id, options?: WriteOptions) =>
    http.post<{ template?: string }>('/apply-template', { template_id: templateId }, options),
  // The times may come as `start_time` or `startTime`; callers read only the first form.
  allowances: async () =>
    withNames(await http.get<Rows<Allowance>>('/factory/allowances'), {
      start_time: ['start_time', 'startTime'],
      end_time: ['end_time', 'endTime'],
    }),
  addAllowance: (body: Omit<Allowance, 'id'>, options?: WriteOptions) =>
    outbox.post<Allowance>('allowances.create', '/factory/allowances', body, options),
  updateAllowance: (id: Id, body: Partial<Allowance>, options?: WriteOptions) =>
    outbox.put<Allowance>('allowances.update', path`/factory/allowances/${id}`, body, options),
  deleteAllowance: (id: Id, options?: WriteOptions) =>
    outbox.delete('allowances.delete', path`/factory/allowances/${id}`, undefined, options),
  auditLogs: (query?: { module?: string; page?: number; limit?: number }) =>
    http.get<ListReply<AuditLogEntry>>('/factory/audit-logs', { params: query }),
  staffPayEquity: () => http.get<ListReply<PayEquityGroup>>('/factory/staff/pay-equity'),
}

export const announceApi = {
  create: (body: NewAnnouncement, options?: WriteOptions) =>
    outbox.post<Announcement>('announce.create', '/factory/announce', body, options),
  // The mirror gets both the query and the function that asks the service, so the two must use the
  // same query.
  list: (query: PageQuery = {}) =>
    mirror.announcements(query, () =>
      http.get<ListReply<Announcement>>('/factory/announce', { params: query }),
    ),
  // The names are settled inside the function given to the mirror, so the mirror receives the
  // announcement with `read_users` already in place.
  detail: (id: Id) =>
    mirror.announcement(id, async () =>
      withNames(await http.get<Announcement>(path`/factory/announce/${id}`), {
        read_users: ['read_users', 'readUsers'],
      }),
    ),
  readStats: (id: Id) =>
    mirror.readStats(id, () => http.get<AnnouncementReadStats>(path`/factory/announce/${id}/read-stats`)),
  // Marking as read goes through the outbox with an empty body, as the address holds all that is
  // needed.
  markRead: (id: Id, options?: WriteOptions) =>
    outbox.post('announce.mark-read', path`/factory/announce/${id}/read`, {}, options),
  // The number may be in `count` or in `unread`, and both are optional, so callers need a
  // fallback.
  unreadCount: () => http.get<{ count?: number; unread?: number }>('/factory/announce/unread-count'),
  // The targets come as a bare array, or under `list` or `targets`; the caller has to tell these
  // apart.
  sendTargets: () =>
    http.get<SendTarget[] | { list?: SendTarget[]; targets?: SendTarget[] }>(
      '/factory/announce/send-targets',
    ),
  teamDashboard: (groupId: Id) =>
    http.get<TeamWorkbench>(path`/factory/groups/${groupId}/dashboard`, {
      params: { today: factoryToday() },
    }),
}

/**
 * The template's address is written out in full below, so a change here doesn't reach it.
 */
const IMPORT = '/factory/master-data/import'
/** The service needs longer for thousands of rows. */
const LONG_REQUEST = { quiet: true, timeout: 60_000 }

/**
 * Imports many products, customers or suppliers: after a preview, either all rows are applied or none. An
 * import can be rolled back.
 */
export const masterDataImportApi = {
  getTemplate: (type: ImportType) =>
    http.get<ImportTemplate>(path`/factory/master-data/import/template/${type}`),
  // Takes the same kind of batch as `applyImport`, so the rows are sent once for the preview and
  // again to apply them.
  previewImport: (batch: ImportBatch) => http.post<ImportPreview>(`${IMPORT}/preview`, batch, LONG_REQUEST),
  // The caller's options come last and can therefore replace the longer timeout or `quiet`.
  applyImport: (batch: ImportBatch, options?: WriteOptions) =>
    http.post<AppliedImport>(`${IMPORT}/apply`, batch, {
      ...LONG_REQUEST,
      ...options,
    }),
  // Needs the id of the batch, not its rows, so callers have to keep that id if they want to offer
  // a rollback.
  rollbackImport: (batchId: string) =>
    http.post<{ message?: string } | null>(`${IMPORT}/rollback`, { batchId }, LONG_REQUEST),
  listImportRuns: () => http.get<ImportRun[]>(`${IMPORT}/runs`),
}
