import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import { readAllPages, type ListReply } from '@/core/http/readList'
import * as mirror from '@/core/mirror/localReads'
import type { Allowance } from '@/core/model/office/factory'
import type {
  FactoryBudgets,
  PriceInTier,
  SalaryPreview,
  SalaryStatement,
  SalaryTier,
  TierEmployee,
  TierPeople,
} from '@/core/model/pay/wages'
import { outbox, outboxSeries } from '@/core/outbox/outbox'
import type { Body, Id, PageAsked, Rows } from '../types'

interface SalaryQuery extends PageAsked {
  month?: string
  /** Past the copy on this device. */
  forceApi?: boolean
}

const bindingOf = (factoryId: Id, tierId: Id) =>
  ['salary-tiers.bind-employees', path`/factory/${factoryId}/salary-tiers/${tierId}/bind-employees`] as const

/** Each write tells all who belong to the tier: an older one that still waits must not come after a newer. */
const tierPeople = (tierId: Id) => `tier-people:${tierId}`

/** What people are owed, and by which terms. */
export const payApi = {
  // Payroll, allowances and budgets
  salaries: (query: SalaryQuery = {}) => {
    const ask = () => http.get<ListReply<SalaryStatement>>('/factory/salaries', { params: query })
    return query.forceApi ? ask() : mirror.salaries(query, ask)
  },
  /** Every statement of a month as the service has it: who approves or pays must not miss the second page. */
  allSalaries: (query: SalaryQuery) =>
    readAllPages((page) => payApi.salaries({ ...query, ...page, forceApi: true })),
  salariesPreview: (query?: { user_id?: Id; month?: string }) =>
    http.get<SalaryPreview>('/factory/salaries/preview', { params: query }),
  generateSalaries: (body: Body = {}, options?: WriteOptions) =>
    http.post<{ count?: number }>('/factory/salaries/generate', body, options),
  lockSalary: (id: Id, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}/lock`, undefined, options),
  unlockSalary: (id: Id, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}/unlock`, undefined, options),
  reverseSalary: (id: Id, body: Body = {}, options?: WriteOptions) =>
    outbox.post('salary.reverse', path`/factory/salaries/${id}/reverse`, body, options),
  editSalaryDeduction: (id: Id, body: Body = {}, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}`, body, options),
  updateWages: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/factory/wages/${id}`, body, options),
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
  allowances: () => http.get<Rows<Allowance>>('/factory/allowances'),
  addAllowance: (body: Omit<Allowance, 'id'>, options?: WriteOptions) =>
    outbox.post<Allowance>('allowances.create', '/factory/allowances', body, options),
  updateAllowance: (id: Id, body: Partial<Allowance>, options?: WriteOptions) =>
    outbox.put<Allowance>('allowances.update', path`/factory/allowances/${id}`, body, options),
  deleteAllowance: (id: Id, options?: WriteOptions) =>
    outbox.delete('allowances.delete', path`/factory/allowances/${id}`, undefined, options),
  factoryBudgets: (query: { period?: string } = {}) =>
    mirror.factoryBudgets(query, () => http.get<FactoryBudgets>('/factory/budgets', { params: query })),

  // Wage tiers
  salaryTiers: () => http.get<Rows<SalaryTier>>('/factory/salary-tiers'),
  factorySalaryTiers: (factoryId: Id) => http.get<Rows<SalaryTier>>(path`/factory/${factoryId}/salary-tiers`),
  createFactorySalaryTier: (factoryId: Id, body: Body, options?: WriteOptions) =>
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
  bindFactorySalaryTierEmployees: (factoryId: Id, tierId: Id, body: Body, options?: WriteOptions) =>
    outbox.post(...bindingOf(factoryId, tierId), body, { ...options, subject: tierPeople(tierId) }),
  /** Several tiers at once: who moves to another one must not leave the old without reaching the new. */
  bindFactorySalaryTiers: (factoryId: Id, tiers: TierPeople[], options?: WriteOptions) =>
    outboxSeries(
      tiers.map((data) => {
        const [domain, url] = bindingOf(factoryId, data.tier_id)
        return { domain, url, data, subject: tierPeople(data.tier_id), part: data.tier_id }
      }),
      options,
    ),
  getFactoryTierPrices: (factoryId: Id, tierId: Id) =>
    http.get<Rows<PriceInTier>>(path`/factory/${factoryId}/salary-tiers/${tierId}/prices`),
  updateFactoryTierPrices: (
    factoryId: Id,
    tierId: Id,
    body: { prices: Array<Pick<PriceInTier, 'id' | 'unit_price'>> },
    options?: WriteOptions,
  ) =>
    outbox.put(
      'salary-tiers.prices.update',
      path`/factory/${factoryId}/salary-tiers/${tierId}/prices`,
      body,
      options,
    ),
  batchAdjustSalaryTier: (factoryId: Id, tierId: Id, body: { factor: number }, options?: WriteOptions) =>
    outbox.post(
      'salary-tiers.batch-adjust',
      path`/factory/${factoryId}/salary-tiers/${tierId}/batch-adjust`,
      body,
      options,
    ),
  copySalaryTierPrices: (
    factoryId: Id,
    tierId: Id,
    body: { source_tier_id: Id; ratio: number },
    options?: WriteOptions,
  ) =>
    outbox.post(
      'salary-tiers.copy-prices',
      path`/factory/${factoryId}/salary-tiers/${tierId}/copy-prices`,
      body,
      options,
    ),
  getFixedSalaryEmployees: (factoryId: Id) =>
    http.get<Rows<TierEmployee>>(path`/factory/${factoryId}/fixed-salary-employees`),
  updateFixedSalaryEmployee: (factoryId: Id, employeeId: Id, body: Body, options?: WriteOptions) =>
    outbox.put(
      'salary-tiers.fixed-salary.update',
      path`/factory/${factoryId}/fixed-salary-employees/${employeeId}`,
      body,
      options,
    ),
}
