/*
 * Loads inspection data straight from the service, but hands new and changed records to the
 * outbox. Each kind of write has its own domain name there.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { QualityCheck, QualityDefect, QualityStats } from '../model/work/quality'
import { outbox } from '../outbox/outbox'
import type { Body, Id, Query } from './types'

/** Inspection batches, the defects found in them, and what both come to. */
export const qualityApi = {
  checks: (query?: Query) => http.get<ListReply<QualityCheck>>('/quality/checks', { params: query }),
  createCheck: (body: Body, options?: WriteOptions) =>
    outbox.post<QualityCheck>('quality.checks.create', '/quality/checks', body, options),
  // The check arrives either bare or wrapped as `check` with optional defects. Callers must tell
  // the two apart before reading a field.
  checkDetail: (id: Id) =>
    http.get<QualityCheck | { check: QualityCheck; defects?: QualityDefect[] }>(path`/quality/checks/${id}`),
  updateCheck: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put<QualityCheck>('quality.checks.update', path`/quality/checks/${id}`, body, options),
  // The URL names no check, so only the body can tie the defect to one.
  createDefect: (body: Body, options?: WriteOptions) =>
    outbox.post<QualityDefect>('quality.defects.create', '/quality/defects', body, options),
  stats: (query?: Query) => http.get<QualityStats>('/quality/stats', { params: query }),
}
