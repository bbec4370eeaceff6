import { factoryToday } from '@/core/format/dates'
import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import type { ListReply } from '@/core/http/readList'
import type { ExpectedSnapshot } from '@/core/model/office/factory'
import type {
  DispatchOrder,
  FactoryProduct,
  GroupReportResult,
  NewProductionRecord,
  OutputToday,
  PricePreview,
  ProductionRecord,
  ScanResolution,
  ShiftHandoverRecord,
} from '@/core/model/work/production'
import { outbox } from '@/core/outbox/outbox'
import type { Body, Id, Query, ReadOptions, Rows } from '../types'
import { isRecord, seen } from './seen'

interface RecordDeletion {
  reason?: string
  delete_reason?: string
  expected_snapshot?: ExpectedSnapshot
  expectedSnapshot?: ExpectedSnapshot
}

/** The reason and the row as last seen, given one by one or as one record. */
function deletionBody(second?: string | RecordDeletion | null, third?: ExpectedSnapshot | null) {
  const given: RecordDeletion = isRecord(second)
    ? second
    : { reason: second ?? '', expected_snapshot: third ?? undefined }
  const reason = String(given.reason || given.delete_reason || '').trim()
  return { reason, ...seen(given.expected_snapshot ?? given.expectedSnapshot) }
}

/** What is to be done, and what was. */
export const workApi = {
  // Production records and reporting
  submitRecord: (record: NewProductionRecord, options?: WriteOptions) =>
    outbox.post<ProductionRecord>('records.submit', '/factory/records', record, options),
  records: (query: Query = {}, options?: ReadOptions) =>
    http.get<Rows<ProductionRecord>>('/factory/records', { ...options, params: query }),
  updateRecord: (id: Id, body: Body = {}, options?: WriteOptions) =>
    outbox.put('records.update', path`/factory/records/${id}`, body, options),
  deleteRecord: (
    id: Id,
    reason?: string | RecordDeletion | null,
    snapshot?: ExpectedSnapshot | null,
    options?: WriteOptions,
  ) => outbox.delete('records.delete', path`/factory/records/${id}`, deletionBody(reason, snapshot), options),
  updateQuality: (id: Id, quality: string, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.put(
      'records.quality',
      path`/factory/records/${id}/quality`,
      { quality, ...seen(snapshot) },
      options,
    ),
  reworkRecord: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.post('records.rework', path`/factory/records/${id}/rework`, seen(snapshot), options),
  reworkPending: (query?: Query) =>
    http.get<Rows<ProductionRecord>>('/factory/records/rework-pending', { params: query }),
  splitQuality: (id: Id, defectiveQuantity: number, options?: WriteOptions) =>
    http.post(path`/factory/records/${id}/quality-split`, { defective_qty: defectiveQuantity }, options),
  recordsToday: () => http.get<OutputToday>('/factory/records/today', { params: { today: factoryToday() } }),
  groupRoster: (groupId: Id) =>
    http.get<{ roster: Array<{ id: number; name: string; role?: string }> }>(
      path`/factory/group-roster/${groupId}`,
    ),
  groupReport: <T = GroupReportResult>(body: Body, options?: WriteOptions) =>
    outbox.post<T>('records.group-report', '/factory/records/group-report', body, options),
  groupReportDetail: (id: Id) => http.get(path`/factory/records/group/${id}`),
  workerProducts: () => http.get<{ list: FactoryProduct[] }>('/worker/products'),
  pricePreview: <T = PricePreview>(body: { product_id: Id }, options?: WriteOptions) =>
    http.post<T>('/factory/price-preview', body, options),
  scanCodeResolve: (code: string, options?: WriteOptions) =>
    http.post<ScanResolution | null>('/factory/scan-code/resolve', { code }, options),
  visionWorkReportHint: (body: Body) => http.post('/vision/work-report-hint', body),

  // Dispatch and quality
  dispatchOrders: (query?: Query) =>
    http.get<Rows<DispatchOrder>>('/factory/dispatch-orders/my', { params: query }),
  acceptDispatch: (id: Id, options?: WriteOptions) =>
    http.post(path`/factory/dispatch-orders/${id}/accept`, undefined, options),
  productionGantt: (query?: Query) => http.get('/factory/dispatch-orders/gantt', { params: query }),
  qualityChecks: (query?: Query) => http.get('/quality/checks', { params: query }),
  addQualityCheck: (body: Body, options?: WriteOptions) =>
    outbox.post('quality.checks.create', '/quality/checks', body, options),
  qualityCheckDetail: (id: Id) => http.get(path`/quality/checks/${id}`),

  // Shift handovers
  shiftHandoversToday: () =>
    http.get<{ totalCount: number; shiftStats: Array<{ shift: string; count: number }> }>(
      '/factory/shift-handovers/today',
      { params: { today: factoryToday() } },
    ),
  shiftHandovers: (query?: Query) =>
    http.get<ListReply<ShiftHandoverRecord>>('/factory/shift-handovers', { params: query }),
  addShiftHandover: (body: Body, options?: WriteOptions) =>
    outbox.post('shift-handovers.create', '/factory/shift-handovers', body, options),
}
