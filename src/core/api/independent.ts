/*
 * Covers a user's own records, attendance, payments, products, reports and supplier deliveries.
 * Most requests go directly through `http`; new entries such as work records, leave, payments,
 * bonuses and deliveries go through the outbox, so they can be queued. `accountApi` is spread in
 * first, so an entry here with the same name replaces the one from there. Where replies differ in
 * shape or spelling, `getProfile` and `getProducts` even them out with `withNames`, so that
 * callers can rely on one set of names.
 */
import { todayIsoDate } from '../format/dates'
import { httpClient as http, path, type WriteOptions } from '../http/client'
import { type ListReply, withNames } from '../http/readList'
import { outbox } from '../outbox/outbox'
import type {
  AttendanceAgreement,
  AttendanceMonth,
  BonusRecord,
  DailyWages,
  DeletedWorkRecord,
  IndependentPayment,
  IndependentProduct,
  IndependentStats,
  IndependentWorkRecord,
  MonthlyWages,
  NewDayMark,
  NewIndependentProduct,
  NewLeave,
  NewPayment,
  NewRating,
  NewWorkPlace,
  NewWorkRecord,
  PaymentPreview,
  PaymentSelection,
  SalarySettings,
  SettlementSummary,
  WorkPlace,
  WorkProfile,
  WorkProfileStats,
  WorkRecordEdit,
  WorkbenchSummary,
} from '../model/independent'
import type { FormerPay, FormerPayQuery, FormerPayReplacement, PayRuleKind } from '../model/pay/wages'
import type {
  AnnualExport,
  AnnualReport,
  DailyReport,
  MonthlySummaryRow,
  MonthlyTrendRow,
  PlaceLedger,
  PlaceLedgerRecord,
  RecordsReport,
} from '../model/independentReports'
import type {
  NewSupplierDelivery,
  SupplierGoodsRow,
  SupplierCustomer,
  SupplierPayment,
  SupplierPaymentStats,
  SupplierRelation,
} from '../model/supplierBook'
import type { ShareCode } from '../model/user'
import { accountApi } from './account'
import type { Id, PageQuery, Rows } from './types'

/**
 * Year and month as two numbers. Several other queries here take `month` as a single string
 * instead, and the two forms are not interchangeable.
 */
interface Month {
  year: number
  month: number
}

/** Outbox subject of a day's attendance mark: a newer mark or deletion replaces one that is still queued. */
const dayMarkSubject = (day: string) => `attendance:${day}`

/** Creates the request for one type of report; all types have the same URL. */
const report =
  <Reply, Query>(type: string) =>
  (query: Query) =>
    http.get<Reply>('/independent/reports', { params: { type, ...query } })

/**
 * Brings the two places where the salary settings can arrive down to one. For example, `{ data: {
 * salary_settings: s } }` becomes `{ salary_settings: s }`, and `data` itself is not passed on. If
 * both places are filled, the top level wins; if neither is, the field is undefined. `getUserInfo`
 * is the same function.
 */
async function getProfile() {
  const { data, ...profile } = await http.get<
    WorkProfile & { data?: Pick<WorkProfile, 'salary_settings'> | null }
  >('/independent/profile')
  // The two lists give the spellings under which a field may arrive, in snake case and in camel
  // case.
  return withNames(
    { ...profile, salary_settings: profile.salary_settings ?? data?.salary_settings },
    { factory_history: ['factory_history', 'factoryHistory'], salary_stats: ['salary_stats', 'salaryStats'] },
  )
}

/**
 * Requests about the user's own profile, work, wages and deliveries to customers, whether or not the user
 * belongs to a factory. Also contains all of `accountApi`.
 */
export const independentApi = {
  ...accountApi,

  // Profile, settings and referral
  getProfile,
  getUserInfo: getProfile,
  getProfileStats: () => http.get<WorkProfileStats>('/independent/profile/stats'),
  updateProfileSkills: (body: { skill_tags: string }, options?: WriteOptions) =>
    http.put('/independent/profile/skills', body, options),
  /** A manager's rating of a worker for one month. */
  addRating: (body: NewRating, options?: WriteOptions) =>
    http.post('/independent/profile/rating', body, options),
  getNickname: () => http.get<{ nickname: string }>('/independent/nickname'),
  updateNickname: (body: { nickname: string }, options?: WriteOptions) =>
    http.post<{ nickname: string }>('/independent/update-nickname', body, options),
  // Takes any subset of the settings and returns `SalarySettings` directly, without the fallback
  // to `data` that `getProfile` has.
  updateSalarySettings: (body: Partial<SalarySettings>, options?: WriteOptions) =>
    http.put<SalarySettings>('/independent/salary-settings', body, options),
  updateBalance: (body: { initial_balance: number }, options?: WriteOptions) =>
    http.put('/independent/user/balance', body, options),
  // Goes through the outbox but sets no subject, unlike the attendance marks, so this call itself
  // does not mark an earlier queued leave as replaceable.
  takeLeave: (leave: NewLeave, options?: WriteOptions) =>
    outbox.post('independent.leave', '/independent/mark-leave', leave, options),
  getShareCode: () => http.get<{ share_code: ShareCode }>('/independent/user/share-code'),
  // A POST with an empty body, and without a parameter for options. `ref` may be missing from the
  // reply.
  getMiniInviteLink: () =>
    http.post<{ url: string; ref?: ShareCode }>('/independent/user/mini-invite-link', {}),

  // Figures
  getDashboard: () =>
    http.get<WorkbenchSummary>('/independent/dashboard', { params: { today: todayIsoDate() } }),
  /**
   * Figures of a month, or of today. Today's date is part of the request, so that yesterday's cached response
   * is never used.
   */
  getStats: (query: Month | { today: string } = { today: todayIsoDate() }) =>
    http.get<IndependentStats>('/independent/stats', { params: query }),
  // Needs both year and month, while the monthly wages below are asked for a whole year.
  getDailyWages: (query: Month) => http.get<DailyWages>('/independent/daily-wages', { params: query }),
  getMonthlyWages: (query: { year: number }) =>
    http.get<MonthlyWages>('/independent/monthly-wages', { params: query }),

  // Work records
  getRecords: (query?: PageQuery & { month?: string }) =>
    http.get<Rows<IndependentWorkRecord>>('/independent/records', { params: query }),
  /** Piece work, time wages, overtime or a penalty. Queued without a connection. */
  createRecord: (record: NewWorkRecord, options?: WriteOptions) =>
    outbox.post<IndependentWorkRecord>(
      `independent.${record.record_type ?? record.settlement_mode ?? 'piece'}`,
      '/independent/records',
      record,
      options,
    ),
  // Sent directly, although `createRecord` can be queued: an edit needs the id of a record, which
  // comes from the server's reply.
  updateRecord: (id: Id, edit: Partial<WorkRecordEdit>, options?: WriteOptions) =>
    http.put<IndependentWorkRecord>(path`/independent/records/${id}`, edit, options),
  // A deleted record can still be listed with `getDeletedRecords` and brought back with
  // `restoreRecord`, which requires a reason.
  deleteRecord: (id: Id, options?: WriteOptions) => http.delete(path`/independent/records/${id}`, options),
  getDeletedRecords: () => http.get<Rows<DeletedWorkRecord>>('/independent/records/deleted'),
  restoreRecord: (id: Id, body: { restore_reason: string }, options?: WriteOptions) =>
    http.post(path`/independent/records/${id}/restore`, body, options),

  // Work places
  getWorkPlaces: (query?: { status?: WorkPlace['status'] }) =>
    http.get<Rows<WorkPlace>>('/independent/places', { params: query }),
  createWorkPlace: (place: NewWorkPlace, options?: WriteOptions) =>
    http.post<WorkPlace>('/independent/places', place, options),
  /** Also reopens an ended place, by setting its `status` to "active". */
  updateWorkPlace: (
    id: Id,
    place: Partial<NewWorkPlace> & Pick<WorkPlace, 'status'>,
    options?: WriteOptions,
  ) => http.put<WorkPlace>(path`/independent/places/${id}`, place, options),
  // Ends a place through a path of its own; `updateWorkPlace` is the way back.
  archiveWorkPlace: (id: Id, options?: WriteOptions) =>
    http.post(path`/independent/places/${id}/archive`, undefined, options),

  // Attendance
  getAttendanceMonths: () => http.get<Rows<AttendanceAgreement>>('/independent/attendance/months'),
  saveAttendanceMonth: (agreement: AttendanceAgreement, options?: WriteOptions) =>
    http.post('/independent/attendance/months', agreement, options),
  // `month` is a string here, not the pair of numbers in `Month`.
  getAttendanceLogs: (query: { month: string }) =>
    http.get<AttendanceMonth>('/independent/attendance/logs', { params: query }),
  // `subject` comes after the caller's options, so it cannot be overridden. Saving and deleting
  // use the same subject for a day, which is why the last action on that day is the one that stays
  // queued. Marks for different days have different subjects and do not displace each other.
  saveAttendanceLog: (mark: NewDayMark, options?: WriteOptions) =>
    outbox.post('independent.attendance', '/independent/attendance/logs', mark, {
      ...options,
      subject: dayMarkSubject(mark.work_date),
    }),
  // `workDate` must be written exactly like the `work_date` of the mark. With another notation for
  // the same day the subjects would differ, and a queued mark would not be replaced by this
  // deletion.
  deleteAttendanceLog: (workDate: string, options?: WriteOptions) =>
    outbox.delete('independent.attendance', path`/independent/attendance/logs/${workDate}`, undefined, {
      ...options,
      subject: dayMarkSubject(workDate),
    }),

  // Collections
  getUnpaidRecords: (query: { month: string; place_id?: number }) =>
    http.get<{ records: IndependentWorkRecord[] }>('/independent/payments/unpaid', { params: query }),
  // Takes the selection and returns a preview, without an outbox entry. `quiet` is fixed, because
  // the caller cannot pass options.
  previewPayment: (selection: PaymentSelection) =>
    http.post<PaymentPreview>('/independent/payments/preview', selection, { quiet: true }),
  // Can be queued, while `voidPayment` is sent directly because it needs the id of a payment the
  // server already knows.
  createPayment: (payment: NewPayment, options?: WriteOptions) =>
    outbox.post<IndependentPayment>('independent.payment', '/independent/payments', payment, options),
  voidPayment: (id: Id, body: { void_reason?: string } = {}, options?: WriteOptions) =>
    http.post(path`/independent/payments/${id}/void`, body, options),
  // The rows are under `payments` here, but under `records` in the replies for unpaid and for all
  // records.
  listPayments: (query: { month: string }) =>
    http.get<{ payments: IndependentPayment[] }>('/independent/payments', { params: query }),
  getSettlementSummary: (query: { month: string }) =>
    http.get<SettlementSummary>('/independent/payments/summary', { params: query }),
  /** All paid and unpaid records of a month. */
  getPaymentsRecords: (query?: { month: string }) =>
    http.get<{ records: IndependentWorkRecord[] }>('/independent/payments/records', { params: query }),

  // Piece-rate products
  getProducts: async (query?: PageQuery) =>
    withNames(await http.get<Rows<IndependentProduct>>('/independent/products', { params: query }), {
      product_name: ['product_name', 'name'],
      unit_price: ['unit_price', 'price'],
    }),
  // Replies to creating and updating are returned as they come; only `getProducts` passes its rows
  // through `withNames`. Reload the list if both spellings of the name and price matter.
  createProduct: (product: NewIndependentProduct, options?: WriteOptions) =>
    http.post<IndependentProduct>('/independent/products', product, options),
  updateProduct: (id: Id, product: Partial<NewIndependentProduct>, options?: WriteOptions) =>
    http.put<IndependentProduct>(path`/independent/products/${id}`, product, options),
  deleteProduct: (id: Id, options?: WriteOptions) => http.delete(path`/independent/products/${id}`, options),
  /** The user's own work that is still paid by the price or wage from before a change. */
  formerPay: (query: FormerPayQuery & { of: PayRuleKind }) =>
    http.get<Rows<FormerPay>>('/independent/former-pay', { params: query }),
  // A successful request can still return `replaced: false`, so callers should read the flag
  // before they report a change.
  replaceFormerPay: (body: FormerPayReplacement, options?: WriteOptions) =>
    http.post<{ replaced: boolean }>('/independent/former-pay/replace', body, options),

  // Reports
  /** "summary" groups a month by product or kind of pay; "monthly" contains the last six months. */
  getReports: (query: { type: 'summary' | 'monthly'; year?: number; month?: number }) =>
    http.get<Rows<MonthlySummaryRow | MonthlyTrendRow>>('/independent/reports', { params: query }),
  getReportDaily: report<DailyReport, Month>('daily'),
  getReportDayDetail: report<RecordsReport, Month & PageQuery & { date: string }>('detail'),
  getReportMonthDetail: report<RecordsReport, Month>('month_detail'),
  // Takes the month as one string, unlike the reports built with `report`, and has its own path
  // instead of a `type` parameter.
  getReportsByPlace: (query: { month: string }) =>
    http.get<PlaceLedger>('/independent/reports/by-place', { params: query }),
  // Loads the records behind one group of the ledger. `group_key` and `status` are plain strings,
  // so the compiler does not check them.
  getReportsByPlaceRecords: (query: { month: string; group_key: string; status: string }) =>
    http.get<{ records: PlaceLedgerRecord[] }>('/independent/reports/by-place/records', { params: query }),

  getAnnualReport: (query: { year: number }) =>
    http.get<AnnualReport>('/independent/annual', { params: query }),
  // Takes the same query as `getAnnualReport` but has its own path and reply type, so the two
  // results cannot be swapped.
  getAnnualExport: (query: { year: number }) =>
    http.get<AnnualExport>('/independent/annual/export', { params: query }),

  // Bonuses, and the customers and deliveries of a user who is a supplier
  getBonuses: (query: PageQuery & { year: number; month: number }) =>
    http.get<BonusRecord[] | ListReply<BonusRecord>>('/independent/bonuses', { params: query }),
  // The type leaves out `id`, which is present in the reply. A bonus that is still queued
  // therefore has no id to give to `deleteBonus`.
  createBonus: (bonus: Omit<BonusRecord, 'id'>, options?: WriteOptions) =>
    outbox.post<BonusRecord>('independent.bonus', '/independent/bonuses', bonus, options),
  deleteBonus: (id: Id, options?: WriteOptions) => http.delete(path`/independent/bonuses/${id}`, options),
  getSupplierRelations: (query?: { q?: string }) =>
    http.get<ListReply<SupplierRelation>>('/independent/supplier/relations', { params: query }),
  // Looks up the name of the factory for a code, so that it can be shown before `inviteSupplier`
  // is called with the same code.
  getSupplierRelationByCode: (code: string) =>
    http.get<{ factory_name: string }>('/independent/supplier/relations/by-code', { params: { code } }),
  inviteSupplier: (body: { code: string }, options?: WriteOptions) =>
    http.post('/independent/supplier/relations/invite', body, options),
  // Adds a customer from typed-in details, for cases without a code.
  addSupplierManual: (customer: SupplierCustomer, options?: WriteOptions) =>
    http.post('/independent/supplier/relations/manual', customer, options),
  // The filters are optional and can be combined; `relation_id` limits the list to one customer.
  getSupplierPayments: (query?: { pageSize?: number; status?: string; relation_id?: Id; q?: string }) =>
    http.get<ListReply<SupplierPayment>>('/independent/supplier/payments', { params: query }),
  getSupplierPaymentStats: () => http.get<SupplierPaymentStats>('/independent/supplier/payments/stats'),
  // The goods of a payment are loaded separately by its id, since the list of payments has its own
  // row type.
  getSupplierPaymentItems: (id: Id) =>
    http.get<ListReply<SupplierGoodsRow>>(path`/independent/supplier/payments/${id}/items`),
  // Takes the same body as `createSupplierDelivery` below, so the compiler does not notice if the
  // two are mixed up. Path and outbox name are what separate them.
  createSupplierPayment: (delivery: NewSupplierDelivery, options?: WriteOptions) =>
    outbox.post('supplier.payment', '/independent/supplier/payments', delivery, options),
  createSupplierDelivery: (delivery: NewSupplierDelivery, options?: WriteOptions) =>
    outbox.post('supplier.delivery', '/independent/supplier/deliveries', delivery, options),
  // Sent directly and without a body; the id in the path is all that the request carries.
  confirmSupplierPayment: (id: Id, options?: WriteOptions) =>
    http.post(path`/independent/supplier/payments/${id}/confirm`, undefined, options),
}
