import { factoryToday } from '@/core/format/dates'
import { httpClient as http, type WriteOptions } from '@/core/http/client'
import { cachedRead } from '@/core/http/getCache'
import type { ListReply } from '@/core/http/readList'
import type {
  AuditLogEntry,
  DashboardSummary,
  FactoryConfig,
  FactorySettings,
  SearchResult,
} from '@/core/model/office/factory'
import type { ProgressBoard } from '@/core/model/work/progress'
import type { SalarySetupHealth } from '@/core/model/pay/wages'
import type { Id, Query } from '../types'

/** A factory at a glance, and how it is set up. */
export const officeApi = {
  dashboard: <T = DashboardSummary>() =>
    cachedRead('dashboard', factoryToday(), () =>
      http.get<T>('/factory/dashboard', { params: { today: factoryToday() } }),
    ),
  search: (text: string) => http.get<{ results: SearchResult[] }>('/factory/search', { params: { q: text } }),
  getSettings: () => http.get<FactorySettings>('/factory/settings'),
  updateSettings: (body: Partial<FactorySettings>, options?: WriteOptions) =>
    http.put('/factory/settings', body, options),
  factoryConfig: () => http.get<FactoryConfig>('/factory/config'),
  setConfig: (key: string, value: string, options?: WriteOptions) =>
    http.put('/factory/config', { updates: { [key]: value } }, options),
  applyTemplate: (templateId: Id, options?: WriteOptions) =>
    http.post<{ template?: string }>('/apply-template', { template_id: templateId }, options),
  getBackfillSwitch: () => http.get<{ enabled: boolean }>('/factory/backfill-switch'),
  setBackfillSwitch: (enabled: unknown, options?: WriteOptions) =>
    http.put('/factory/backfill-switch', { enabled: Boolean(enabled) }, options),
  auditLogs: (query?: Query) => http.get<ListReply<AuditLogEntry>>('/factory/audit-logs', { params: query }),
  setupHealth: (query?: Query) => http.get<SalarySetupHealth>('/factory/setup-health', { params: query }),
  progressDashboard: (query?: Query) =>
    http.get<ProgressBoard>('/factory/progress/dashboard', { params: query }),
}
