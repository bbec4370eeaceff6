import { httpClient as http, path, type WriteOptions } from '../../http/client'
import { readAllPages, readList, type ListReply } from '../../http/readList'
import { sumYuan } from '../../format/money'
import * as mirror from '../../mirror/reads'
import type {
  ApprovedWages,
  BookedIncome,
  ChangedPrice,
  FactoryBudgets,
  FormerPay,
  FormerPayQuery,
  FormerPayReplacement,
  PayRuleKind,
  PaidMonth,
  PriceAdjustment,
  PriceCopy,
  PriceInTier,
  SalaryPreview,
  SalarySetupHealth,
  SalaryStatement,
  SalaryTier,
  TierEmployee,
  TierPeople,
  NewSalaryTier,
  NewTierBinding,
  TierBinding,
  TierPriceEntry,
  MySalaryHistory,
  MySalarySummary,
  NewOtherIncome,
  OtherIncomeEntry,
  SalaryDailyDetail,
  SalaryMonthReport,
  SalaryReportRow,
  WorkerAnnualReport,
} from '../../model/pay/wages'
import { outbox, outboxSeries } from '../../outbox/outbox'
import type { Decision } from '../../model/decision'
import type { AgreedPay } from '../../model/pay/agreedWage'
import type { Id, PageQuery, Rows, UnspecifiedBody } from '../types'
import { bindPerson, createBinding } from './peopleUpdate'
import { SaveError, saveBlobFile } from '../../../platform/device/files'
import { download } from '../../http/download'
import type { Advance, AdvanceStats, NewAdvance } from '../../model/pay/advances'

interface SalaryQuery extends PageQuery {
  month?: string
  /** Load from the service; the copy on this device is used only if there is no response. */
  forceApi?: boolean
}

const bindingRequest = (factoryId: Id, tierId: Id) =>
  ['salary-tiers.bind-employees', path`/factory/${factoryId}/salary-tiers/${tierId}/bind-employees`] as const

/**
 * Outbox subject of a tier's members. Each write contains all of them, so a newer one replaces an older one
 * that is still queued.
 */
const tierMembersSubject = (tierId: Id) => `tier-people:${tierId}`

/** Payroll, budgets, wage tiers and fixed wages. */
export const payApi = {
  // Payroll and budgets
  salaries: (query: SalaryQuery = {}) => {
    const load = () => http.get<ListReply<SalaryStatement>>('/factory/salaries', { params: query })
    return query.forceApi ? load() : mirror.salaries(query, load)
  },
  /**
   * Loads all pages of a month's salary statements, because approving must not miss a row. If the service
   * doesn't respond, they may be an old copy, but approving only sends their ids.
   */
  allSalaries: (query: SalaryQuery) =>
    readAllPages((page) => payApi.salaries({ ...query, ...page, forceApi: true })),
  salariesPreview: (query?: { user_id?: Id; month?: string }) =>
    http.get<SalaryPreview>('/factory/salaries/preview', { params: query }),
  generateSalaries: (body: { month?: string } = {}, options?: WriteOptions) =>
    http.post<{ count?: number }>('/factory/salaries/generate', body, options),
  /** Makes a statement's figures final until it is unlocked, without approving it. */
  lockSalary: (id: Id, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}/lock`, undefined, options),
  unlockSalary: (id: Id, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}/unlock`, undefined, options),
  reverseSalary: (id: Id, body: UnspecifiedBody = {}, options?: WriteOptions) =>
    outbox.post('salary.reverse', path`/factory/salaries/${id}/reverse`, body, options),
  editSalaryDeduction: (id: Id, body: UnspecifiedBody = {}, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}`, body, options),
  updateWages: (id: Id, body: AgreedPay, options?: WriteOptions) =>
    http.put(path`/factory/wages/${id}`, body, options),
  /** Closes a month for one person until `unsealPerson`. Pay added later goes into the next open month. */
  sealPerson: (userId: Id, month: string, reason?: string, options?: WriteOptions) =>
    http.post('/factory/person-seal', { user_id: userId, month, reason }, options),
  unsealPerson: (userId: Id, month: string, reason?: string, options?: WriteOptions) =>
    http.request({
      ...options,
      method: 'delete',
      url: '/factory/person-seal',
      data: { user_id: userId, month, reason },
    }),
  sealedPersons: (month?: string) =>
    http.get('/factory/person-seal', { params: month ? { month } : undefined }),
  setupHealth: (query?: { factory_id?: Id | null }) =>
    http.get<SalarySetupHealth>('/factory/setup-health', { params: query }),
  factoryBudgets: (query: { period?: string } = {}) =>
    mirror.factoryBudgets(query, () => http.get<FactoryBudgets>('/factory/budgets', { params: query })),

  // Wage tiers, the same as in `salaryRateApi`
  salaryTiers: () => http.get<Rows<SalaryTier>>('/factory/salary-tiers'),
  factorySalaryTiers: (factoryId: Id) => http.get<Rows<SalaryTier>>(path`/factory/${factoryId}/salary-tiers`),
  createFactorySalaryTier: (factoryId: Id, body: NewSalaryTier, options?: WriteOptions) =>
    outbox.post<SalaryTier>('salary-tiers.create', path`/factory/${factoryId}/salary-tiers`, body, options),
  deleteFactorySalaryTier: (factoryId: Id, tierId: Id, options?: WriteOptions) =>
    outbox.delete(
      'salary-tiers.delete',
      path`/factory/${factoryId}/salary-tiers/${tierId}`,
      undefined,
      options,
    ),
  factorySalaryTierEmployees: (factoryId: Id, tierId: Id) =>
    http.get<Rows<TierEmployee>>(path`/factory/${factoryId}/salary-tiers/${tierId}/employees`),
  /** Replaces the members of a tier. `salaryRateApi.batchBindings` only adds people. */
  bindFactorySalaryTierEmployees: (factoryId: Id, tierId: Id, body: TierPeople, options?: WriteOptions) =>
    outbox.post(...bindingRequest(factoryId, tierId), body, {
      ...options,
      subject: tierMembersSubject(tierId),
    }),
  /** Updates several tiers together, so that a person who moves to another tier is never left without one. */
  bindFactorySalaryTiers: (factoryId: Id, tiers: TierPeople[], options?: WriteOptions) =>
    outboxSeries(
      tiers.map((data) => {
        const [domain, url] = bindingRequest(factoryId, data.tier_id)
        return { domain, url, data, subject: tierMembersSubject(data.tier_id), part: data.tier_id }
      }),
      options,
    ),
  getFactoryTierPrices: (factoryId: Id, tierId: Id) =>
    http.get<Rows<PriceInTier>>(path`/factory/${factoryId}/salary-tiers/${tierId}/prices`),
  updateFactoryTierPrices: (
    factoryId: Id,
    tierId: Id,
    body: { prices: ChangedPrice[] },
    options?: WriteOptions,
  ) =>
    outbox.put(
      'salary-tiers.prices.update',
      path`/factory/${factoryId}/salary-tiers/${tierId}/prices`,
      body,
      options,
    ),
  batchAdjustSalaryTier: (factoryId: Id, tierId: Id, body: PriceAdjustment, options?: WriteOptions) =>
    outbox.post(
      'salary-tiers.batch-adjust',
      path`/factory/${factoryId}/salary-tiers/${tierId}/batch-adjust`,
      body,
      options,
    ),
  copySalaryTierPrices: (factoryId: Id, tierId: Id, body: PriceCopy, options?: WriteOptions) =>
    outbox.post(
      'salary-tiers.copy-prices',
      path`/factory/${factoryId}/salary-tiers/${tierId}/copy-prices`,
      body,
      options,
    ),
  getFixedSalaryEmployees: (factoryId: Id) =>
    http.get<Rows<TierEmployee>>(path`/factory/${factoryId}/fixed-salary-employees`),
  updateFixedSalaryEmployee: (
    factoryId: Id,
    employeeId: Id,
    body: AgreedPay & { expected_snapshot?: AgreedPay },
    options?: WriteOptions,
  ) =>
    outbox.put(
      'salary-tiers.fixed-salary.update',
      path`/factory/${factoryId}/fixed-salary-employees/${employeeId}`,
      body,
      options,
    ),
}

/**
 * Finds work in months that aren't approved yet and that is still paid by an earlier price, wage or rule, and
 * applies the current one to it.
 */
export const formerPayApi = {
  list: (query: FormerPayQuery & { of: PayRuleKind }) =>
    http.get<Rows<FormerPay>>('/factory/former-pay', { params: query }),
  replace: (body: FormerPayReplacement, options?: WriteOptions) =>
    outbox.post<{ replaced: boolean }>('former-pay.replace', '/factory/former-pay/replace', body, options),
}

const TIER_PRICES = { domain: 'salary-rate.tier-prices.save', url: '/salary-rate/tier-prices' }

/** Wage tiers, their prices for products, and their members. A person has one tier for all products. */
export const salaryRateApi = {
  getTiers: (query?: { factory_id?: Id | null }) =>
    http.get<Rows<SalaryTier>>('/salary-rate/tiers', { params: query }),
  createTier: (tier: NewSalaryTier, options?: WriteOptions) =>
    outbox.post<SalaryTier>('salary-rate.tiers.create', '/salary-rate/tiers', tier, options),
  updateTier: (id: Id, tier: Partial<NewSalaryTier>, options?: WriteOptions) =>
    outbox.put('salary-rate.tiers.update', path`/salary-rate/tiers/${id}`, tier, options),
  deleteTier: (id: Id, options?: WriteOptions) =>
    outbox.delete('salary-rate.tiers.delete', path`/salary-rate/tiers/${id}`, undefined, options),
  getTierPrices: (query?: { product_id?: Id; tier_id?: Id }) =>
    http.get('/salary-rate/tier-prices', { params: query }),

  /** Sends one write for each product and process step. */
  async batchPrices(body: { prices?: TierPriceEntry[] }, options?: WriteOptions) {
    if (!body.prices?.length) return outbox.post(TIER_PRICES.domain, TIER_PRICES.url, body, options)
    const products = new Map<
      string,
      { product_id: number; process_step_id: number | null; prices: object[] }
    >()
    for (const { product_id, process_step_id: step, ...price } of body.prices) {
      const part = `${product_id}:${step || ''}`
      const { prices = [] } = products.get(part) ?? {}
      prices.push({ ...price, rate_unit_id: price.rate_unit_id ?? null })
      products.set(part, { product_id, process_step_id: step || null, prices })
    }
    const writes = Array.from(products, ([part, data]) => ({
      ...TIER_PRICES,
      data,
      subject: `tier-prices:${part}`,
      part,
    }))
    return (await outboxSeries(writes, options)).at(-1)
  },

  getBindings: (query?: { factory_id?: Id; user_id?: Id }) =>
    http.get<Rows<TierBinding>>('/salary-rate/bindings', { params: query }),
  createBinding,
  bindPerson,
  batchBindings: (body: TierPeople & Pick<NewTierBinding, 'effective_date'>, options?: WriteOptions) =>
    outbox.post('salary-rate.bindings.batch', '/salary-rate/bindings/batch', body, options),
}

export function getMySalary(query: { month: string }): Promise<MySalarySummary>
export function getMySalary(): Promise<MySalaryHistory>
export function getMySalary(query?: { month: string }) {
  return http.get<MySalarySummary | MySalaryHistory>('/salary/my-salary', { params: query })
}

/** Totals of a month's payroll, for services that don't send them. */
const totalsOf = (list: SalaryReportRow[]): SalaryMonthReport['summary'] => ({
  total_workers: list.length,
  total_piece: sumYuan(list.map(({ piece_amount }) => piece_amount)),
  total_bonus: sumYuan(list.map(({ bonus }) => bonus)),
  total_deduction: sumYuan(list.map(({ deduction }) => deduction)),
  total_actual: sumYuan(list.map(({ actual }) => actual)),
})

/** A factory's monthly payroll with its approval, payment and other income, and the worker's own wages. */
export const salaryReportApi = {
  async report(query: { month: string; group_id?: Id }): Promise<SalaryMonthReport> {
    const report = await http.get<SalaryMonthReport>('/salary/report', { params: query })
    const list = readList<SalaryReportRow>(report)
    return { ...report, list, summary: report.summary ?? totalsOf(list) }
  },
  daily: (query: { user_id: Id; month: string }) =>
    http.get<SalaryDailyDetail>('/salary/report/daily', { params: query }),
  pay: (body: { month: string }, options?: WriteOptions) =>
    http.put<PaidMonth>('/salary/report/pay', body, options),
  approve: (body: { ids: number[] }, options?: WriteOptions) =>
    http.post<ApprovedWages>('/salary/report/approve', body, options),
  /** Marks statements as reviewed. Their figures only become final when they are approved. */
  review: (body: { ids: number[] }, options?: WriteOptions) =>
    http.post('/salary/report/review', body, options),
  getMySalary,
  /** Wages from factories that the worker has left, month by month, both paid and still owed. */
  getPastWages: () => http.get<MySalaryHistory>('/salary/past'),
  getOtherIncome: (query: { year: number; month: number }) =>
    http.get<{ list: OtherIncomeEntry[] }>('/salary/other-income', { params: query }),
  /** Adds the same amount to the month's wages of each person. */
  addOtherIncome: (body: NewOtherIncome, options?: WriteOptions) =>
    outbox.post<{ count: number }>('salary.other-income', '/salary/other-income/batch', body, options),
  /** Other income of a month: one row for each booking, with all its recipients. */
  getBookedOtherIncome: (query: { month: string }) =>
    http.get<Rows<BookedIncome>>('/salary/other-income/booked', { params: query }),
  deleteOtherIncome: (body: { ids: number[] }, options?: WriteOptions) =>
    http.post<{ count: number }>('/salary/other-income/withdraw', body, options),
  getAnnualReport: (year: number) => http.get<WorkerAnnualReport>('/worker/annual', { params: { year } }),
}

/**
 * Checks the content, because some hosts respond to unknown URLs with the application's page and status 200.
 */
const isPdf = async (file: Blob) => (await file.slice(0, 5).text()) === '%PDF-'

/**
 * Saves a worker's payslip for a month on this device, with `leftFactory` from a factory that the worker has
 * left. Returns whether it was saved; shows errors itself and never rejects.
 */
export async function downloadPayslipPdf(userId: Id, month: string, leftFactory?: Id): Promise<boolean> {
  const address = leftFactory
    ? `/salary/past/payslip-pdf?factory_id=${leftFactory}`
    : `/salary/payslip/by-user-pdf?user_id=${userId}`
  try {
    const file = await download(`${address}&${new URLSearchParams({ month })}`)
    if (!file || !(await isPdf(file))) throw new Error('下载失败')
    return await saveBlobFile(file, `工资条-${month}-${userId}.pdf`)
  } catch (error) {
    console.error('[Payslip] 下载失败:', error)
    window.alert(error instanceof SaveError ? error.message : '工资条下载失败，请重试')
    return false
  }
}

interface Query extends PageQuery {
  status?: string
}
const REQUESTS = '/factory/borrowing-requests'

/** Advances on wages. The manager who approves an advance also pays it out. */
export const advancesApi = {
  stats: () => http.get<AdvanceStats>(`${REQUESTS}/stats`),
  list: (query: Query = {}) =>
    mirror.advances(query, () => http.get<ListReply<Advance>>(REQUESTS, { params: query })),
  myList: (query: Omit<Query, 'status'> = {}) =>
    mirror.ownAdvances(query, () => http.get<ListReply<Advance>>(`${REQUESTS}/my`, { params: query })),
  apply: (body: NewAdvance, options?: WriteOptions) =>
    outbox.post<Advance>('borrowing-requests.create', REQUESTS, body, options),
  approve: (id: Id, body: Decision, options?: WriteOptions) =>
    outbox.post('borrowing-requests.approve', path`/factory/borrowing-requests/${id}/approve`, body, options),
}

export const factoryBorrowingApi = advancesApi
