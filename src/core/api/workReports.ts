/*
 * Files work reports, moves them through their steps and reads them back with a summary and the
 * configured periods. Each method sends one request and returns its promise; no state is kept
 * here. The writes pass their `WriteOptions` on unchanged, and `changes.ts` files their addresses
 * under `hr`.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type {
  NewWorkReport,
  WorkReport,
  WorkReportEvent,
  WorkReportPeriod,
  WorkReportStep,
  WorkReportSummary,
  WorkReportView,
} from '../model/people/workReports'
import type { Id, PageAsked } from './types'

const REPORTS = '/factory/work-reports'

/** What people report of their work, and who takes care of it. */
export const workReportApi = {
  listWorkReports: (query: PageAsked & { view: WorkReportView }) =>
    http.get<ListReply<WorkReport>>(REPORTS, { params: query }),
  submitWorkReport: (report: NewWorkReport, options?: WriteOptions) => http.post(REPORTS, report, options),
  // The step is the last part of the address. For `/factory/work-reports/7/${action}`, `changedAt`
  // drops the 7, finds no entry and climbs to the parent's `hr`.
  mutateWorkReport: (
    id: Id,
    action: WorkReportStep,
    body: { target_user_id?: number; reason?: string },
    options?: WriteOptions,
  ) => http.post(path`/factory/work-reports/${id}/${action}`, body, options),
  workReportHistory: (id: Id) =>
    http.get<{ list: WorkReportEvent[] }>(path`/factory/work-reports/${id}/history`),
  workReportSummary: (query: { view: WorkReportView }) =>
    http.get<WorkReportSummary>('/factory/work-reports/summary', { params: query }),
  // `periods` may be absent from the response, so callers need a fallback.
  getPeriodConfig: () => http.get<{ periods?: WorkReportPeriod[] }>('/factory/work-reports/period-config'),
  setPeriodConfig: (periods: WorkReportPeriod[], options?: WriteOptions) =>
    http.put('/factory/work-reports/period-config', { periods }, options),
}
