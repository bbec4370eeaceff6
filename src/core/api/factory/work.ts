/*
 * Turns production work in a factory into requests: dispatch orders, work tickets, quality checks,
 * output records and shift handovers. Reads go straight to `http`. Writes either go through
 * `outbox`, under a name such as "records.submit" and with the ability to be queued, or directly
 * through `http`. `workApi` repeats some functions of `dispatchApi` and `qualityApi` by reference,
 * so a change there reaches both names; its `dispatchOrders` is `myList`, not the full `list`.
 * Changes to an existing record can carry the row as last loaded, which `expectedSnapshotOf` puts
 * into the body.
 */
import { factoryToday } from '../../format/dates'
import { httpClient as http, path, type ReadOptions, type WriteOptions } from '../../http/client'
import type { ListReply } from '../../http/readList'
import type { ExpectedSnapshot } from '../../model/office/factory'
import type {
  GroupReportResult,
  HandoversToday,
  NewGroupReport,
  NewHandover,
  NewProductionRecord,
  OutputToday,
  PricePreview,
  ProductionRecord,
  RecordDeletion,
  RecordQuery,
  RosterMember,
  ScanResolution,
  ShiftHandoverRecord,
} from '../../model/work/production'
import type { FactoryProduct } from '../../model/products/products'
import type { DispatchOrder, NewDispatchOrder, OrderChange } from '../../model/work/dispatch'
import { outbox } from '../../outbox/outbox'
import type { Id, PageQuery, Rows, UnspecifiedBody } from '../types'
import { isRecord, expectedSnapshotOf } from './expectedSnapshot'
import type { TicketSums, WorkTicket } from '../../model/work/tickets'
import type {
  NewDefect,
  NewQualityCheck,
  QualityCheck,
  QualityDefect,
  QualityOutcome,
  QualityStats,
} from '../../model/work/quality'
import type { ProgressBoard } from '../../model/work/progress'
import type { ProductionChainStatus } from '../../model/work/productionChain'

/**
 * Both spellings of the reason and of the snapshot are accepted here, and `deletionBody` reduces
 * them to one. Other fields of `RecordDeletion` pass through to the request unchanged.
 */
interface DeletionDetails extends Partial<RecordDeletion> {
  delete_reason?: string
  expected_snapshot?: ExpectedSnapshot
  expectedSnapshot?: ExpectedSnapshot
}

/** The body of a deletion. Callers pass the reason and the row as last loaded separately or in one record. */
function deletionBody(reasonOrDetails?: string | DeletionDetails | null, snapshot?: ExpectedSnapshot | null) {
  // When a record is passed, the separate `snapshot` argument is not read, so the snapshot has to
  // be inside that record. In the other form a missing reason becomes an empty string.
  const details: DeletionDetails = isRecord(reasonOrDetails)
    ? reasonOrDetails
    : { reason: reasonOrDetails ?? '', expected_snapshot: snapshot ?? undefined }
  // All four names are taken out so that `more` holds only the remaining fields. Otherwise an
  // alias such as `delete_reason` would be sent next to the `reason` that is built from it.
  const { reason, delete_reason, expected_snapshot, expectedSnapshot, ...more } = details
  // `more` is spread first, so the cleaned values win over it. `||` lets an empty `reason` fall
  // back to `delete_reason`: `{ reason: '', delete_reason: ' wrong size ' }` gives the reason
  // "wrong size", and with neither it is "". The snapshot uses `??`, so only null or undefined
  // falls back to the other spelling.
  return {
    ...more,
    reason: String(reason || delete_reason || '').trim(),
    ...expectedSnapshotOf(expected_snapshot ?? expectedSnapshot),
  }
}

interface DispatchQuery extends PageQuery {
  /** One state, or several joined by ",". */
  status?: string
}

/** Work orders that the boss gives to workers. */
export const dispatchApi = {
  list: (query?: DispatchQuery) =>
    http.get<ListReply<DispatchOrder>>('/factory/dispatch-orders', { params: query }),
  // The reply is either a page with a list or a plain array, so callers must handle both shapes
  // before they read rows. `workApi.dispatchOrders` passes on the same union.
  myList: (query?: DispatchQuery) =>
    http.get<ListReply<DispatchOrder> | DispatchOrder[]>('/factory/dispatch-orders/my', { params: query }),
  // Goes through the outbox, so the order can be queued; the other changes by the boss further
  // down, from `adjustPlan` on, are sent directly.
  create: (body: NewDispatchOrder, options?: WriteOptions) =>
    outbox.post<DispatchOrder>('dispatch.create', '/factory/dispatch-orders', body, options),
  // The order is named only in the path. `undefined` fills the place of the body, because the
  // outbox takes the options as its fourth argument.
  accept: (id: Id, options?: WriteOptions) =>
    outbox.post<DispatchOrder>(
      'dispatch.accept',
      path`/factory/dispatch-orders/${id}/accept`,
      undefined,
      options,
    ),
  // Built like `accept`, with its own outbox name, so the two answers to an order stay distinct.
  // There is no parameter for a reason.
  reject: (id: Id, options?: WriteOptions) =>
    outbox.post<DispatchOrder>(
      'dispatch.reject',
      path`/factory/dispatch-orders/${id}/reject`,
      undefined,
      options,
    ),
  /** Reports output for an order, which is completed once its whole quantity was made. */
  complete: (id: Id, body: OrderChange['done'], options?: WriteOptions) =>
    outbox.post<DispatchOrder>(
      'dispatch.complete',
      path`/factory/dispatch-orders/${id}/complete`,
      body,
      options,
    ),
  // Each kind of change has its own path and its own member of `OrderChange`, so a body for the
  // price does not fit here by type. The reply has no declared type.
  adjustPlan: (id: Id, body: OrderChange['plan'], options?: WriteOptions) =>
    http.put(path`/factory/dispatch-orders/${id}/plan`, body, options),
  /** Also changes the pay for earlier output of the order, except in closed months. */
  changePrice: (id: Id, body: OrderChange['price'], options?: WriteOptions) =>
    http.put(path`/factory/dispatch-orders/${id}/price`, body, options),
  /** Completes an order although part of its quantity is missing. */
  shortClose: (id: Id, body: OrderChange['end'], options?: WriteOptions) =>
    http.post(path`/factory/dispatch-orders/${id}/short-close`, body, options),
  /** Like `shortClose`, for all open orders of the factory. */
  settleAll: (body: OrderChange['end'], options?: WriteOptions) =>
    http.post<{ message?: string }>('/factory/dispatch-orders/settle', body, options),
}

/**
 * These names are sent as query parameters just as they are written, so renaming `dateFrom` or
 * `dateTo` changes the request. The type of `status` is taken from `WorkTicket` and follows that
 * model.
 */
interface TicketQuery extends PageQuery {
  status?: WorkTicket['status']
  dateFrom?: string
  dateTo?: string
}

/** Numbered work tickets for reported output. */
export const ticketApi = {
  // The sums stand beside the list in the same reply object, not inside the rows, so code that
  // keeps only the rows loses them.
  list: (query?: TicketQuery) =>
    http.get<ListReply<WorkTicket> & TicketSums>('/factory/tickets', { params: query }),
  // Both ends of the period are required here, while they are optional in `list`. The reply is
  // typed with a message only, so the tickets themselves have to be read with `list` afterwards.
  generate: (days: { dateFrom: string; dateTo: string }, options?: WriteOptions) =>
    http.post<{ message?: string }>('/factory/tickets/generate', days, options),
  // Returns the changed ticket, which can replace the row on screen; `batchPrint` returns just a
  // message, so its callers need to reload.
  markPrinted: (id: Id, options?: WriteOptions) =>
    http.put<WorkTicket>(path`/factory/tickets/${id}/print`, undefined, options),
  /** `markPrinted` for several tickets. */
  batchPrint: (ids: Id[], options?: WriteOptions) =>
    http.put<{ message?: string }>('/factory/tickets/batch-print', { ids }, options),
}

/** Quality checks, the defects found in them, and statistics of both. */
export const qualityApi = {
  // `check_type` and `result` are plain strings, so the compiler does not catch a misspelt value.
  checks: (
    query?: PageQuery & { factory_id?: number; check_type?: string; result?: string; keyword?: string },
  ) => http.get<ListReply<QualityCheck>>('/quality/checks', { params: query }),
  createCheck: (body: NewQualityCheck, options?: WriteOptions) =>
    outbox.post<QualityCheck>('quality.checks.create', '/quality/checks', body, options),
  // The reply is either the check itself or an object with the check under `check` and perhaps its
  // defects. Callers must test for `check` before they read fields, and must expect `defects` to
  // be absent even in the second shape.
  checkDetail: (id: Id) =>
    http.get<QualityCheck | { check: QualityCheck; defects?: QualityDefect[] }>(path`/quality/checks/${id}`),
  // Accepts only the outcome of a check, not the fields it was created with. It has a different
  // outbox name from `createCheck`, since it changes an existing check by its id.
  updateCheck: (id: Id, body: QualityOutcome, options?: WriteOptions) =>
    outbox.put<QualityCheck>('quality.checks.update', path`/quality/checks/${id}`, body, options),
  createDefect: (body: NewDefect, options?: WriteOptions) =>
    outbox.post<QualityDefect>('quality.defects.create', '/quality/defects', body, options),
  // Called without an argument, it sends no factory filter.
  stats: (query: { factory_id?: number } = {}) => http.get<QualityStats>('/quality/stats', { params: query }),
}

/** Checks whether everything is in place to make and sell a product. */
export const productionChainApi = {
  // The parameter is in snake case because the shorthand `{ product_id }` makes its name the name
  // of the query parameter. Renaming it would change the request.
  chainStatus: (product_id: Id) =>
    http.get<ProductionChainStatus>('/factory/production-chain/status', {
      params: { product_id },
    }),
}

/** Output records, team reports, work orders, quality checks and shift handovers. */
export const workApi = {
  // Production records and reporting
  submitRecord: (record: NewProductionRecord, options?: WriteOptions) =>
    outbox.post<ProductionRecord>('records.submit', '/factory/records', record, options),
  // The options are spread after `params`, so a `params` entry in them would replace the query
  // instead of being merged with it.
  records: (query: RecordQuery = {}, options?: ReadOptions) =>
    http.get<Rows<ProductionRecord>>('/factory/records', { params: query, ...options }),
  // Here the snapshot is part of the body, under `expected_snapshot`, and is sent as given.
  // `updateQuality`, `reworkRecord` and `deleteRecord` take it as an argument and pass it through
  // `expectedSnapshotOf`.
  updateRecord: (
    id: Id,
    body: NewProductionRecord & { expected_snapshot?: ExpectedSnapshot } = {},
    options?: WriteOptions,
  ) => outbox.put('records.update', path`/factory/records/${id}`, body, options),
  // Two forms lead to the same body: `(id, 'typo', row)` and `(id, { reason: 'typo',
  // expected_snapshot: row })`. The options stay in fourth place in both, so the second form needs
  // `undefined` as its third argument when options follow.
  deleteRecord: (
    id: Id,
    reason?: string | DeletionDetails | null,
    snapshot?: ExpectedSnapshot | null,
    options?: WriteOptions,
  ) => outbox.delete('records.delete', path`/factory/records/${id}`, deletionBody(reason, snapshot), options),
  // The result of `expectedSnapshotOf` is spread, so the snapshot stands beside `quality` at the
  // top level of the body.
  updateQuality: (id: Id, quality: string, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.put(
      'records.quality',
      path`/factory/records/${id}/quality`,
      { quality, ...expectedSnapshotOf(snapshot) },
      options,
    ),
  /** Sends the pieces of a record back for rework. */
  reworkRecord: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.post('records.rework', path`/factory/records/${id}/rework`, expectedSnapshotOf(snapshot), options),
  /** Whether all workers may report output for past days, not only those with that right. */
  getBackfillSwitch: () => http.get<{ enabled: boolean }>('/factory/backfill-switch'),
  // Sent directly and not through the outbox, unlike most changes to records above.
  setBackfillSwitch: (enabled: boolean, options?: WriteOptions) =>
    http.put('/factory/backfill-switch', { enabled }, options),
  reworkPending: (query?: PageQuery) =>
    http.get<Rows<ProductionRecord>>('/factory/records/rework-pending', { params: query }),
  /** Splits a record into a good and a defective one. */
  splitQuality: (id: Id, defectiveQuantity: number, options?: WriteOptions) =>
    http.post(path`/factory/records/${id}/quality-split`, { defective_qty: defectiveQuantity }, options),
  // The date is computed anew for each call and sent along, so a screen that stays open overnight
  // asks for the new day as soon as `factoryToday` returns it. `shiftHandoversToday` works the
  // same way.
  recordsToday: () => http.get<OutputToday>('/factory/records/today', { params: { today: factoryToday() } }),
  groupRoster: (groupId: Id) => http.get<{ roster: RosterMember[] }>(path`/factory/group-roster/${groupId}`),
  /** Credits each member of a team with the full quantity. */
  groupReport: (body: NewGroupReport, options?: WriteOptions) =>
    outbox.post<GroupReportResult>('records.group-report', '/factory/records/group-report', body, options),
  groupReportDetail: (id: Id) => http.get(path`/factory/records/group/${id}`),
  workerProducts: () => http.get<{ list: FactoryProduct[] }>('/worker/products'),
  // A POST that asks for a price and takes no options from the caller: `quiet` is set for every
  // call.
  pricePreview: (body: { product_id: Id }) =>
    http.post<PricePreview>('/factory/price-preview', body, { quiet: true }),
  // The reply can be null, so a successful request does not mean that the code was resolved.
  // Callers must check before they read the result.
  scanCodeResolve: (code: string, options?: WriteOptions) =>
    http.post<ScanResolution | null>('/factory/scan-code/resolve', { code }, options),
  visionWorkReportHint: (body: UnspecifiedBody) => http.post('/vision/work-report-hint', body),

  // Dispatch and quality
  progressDashboard: (query?: { factory_id?: Id | null; month?: string }) =>
    http.get<ProgressBoard>('/factory/progress/dashboard', { params: query }),
  dispatchOrders: dispatchApi.myList,
  acceptDispatch: dispatchApi.accept,
  productionGantt: (query?: PageQuery) => http.get('/factory/dispatch-orders/gantt', { params: query }),
  qualityChecks: qualityApi.checks,
  addQualityCheck: qualityApi.createCheck,
  qualityCheckDetail: qualityApi.checkDetail,

  // Shift handovers
  /** The number of today's handovers in each shift. */
  shiftHandoversToday: () =>
    http.get<HandoversToday>('/factory/shift-handovers/today', { params: { today: factoryToday() } }),
  shiftHandovers: (query?: PageQuery) =>
    http.get<ListReply<ShiftHandoverRecord>>('/factory/shift-handovers', { params: query }),
  // Can be queued like a submitted record. `shiftHandoversToday` counts the handovers on the
  // server's side, so it is no measure of what is still in the queue.
  addShiftHandover: (body: NewHandover, options?: WriteOptions) =>
    outbox.post('shift-handovers.create', '/factory/shift-handovers', body, options),
}
