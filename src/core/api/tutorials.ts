import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { NewIndependentProduct, SalarySettings } from '../model/independent'
import type { NewProduct } from '../model/products/products'
import type { NewWarehouse } from '../model/stock/stock'
import type {
  ScopedCatalog,
  TutorialCatalog,
  TutorialDelivery,
  TutorialScope,
  TutorialSession,
  TutorialStepProgress,
} from '../model/tutorials'
import type { NewProductionRecord } from '../model/work/production'

type Result = Record<string, unknown>
const newest = { params: { page: 1, pageSize: 1 }, quiet: true }
const quiet = { quiet: true }

/** Tutorials, and what their steps write: the same as the regular pages, sent at once. */
export const tutorialApi = {
  getScopes: () => http.get<{ scopes?: TutorialScope[] }>('/tutorials/catalog', quiet),
  getCatalog: ({ scope_type, scope_id }: TutorialScope) =>
    http.get<ScopedCatalog>('/tutorials/catalog', { params: { scope_type, scope_id }, quiet: true }),
  openSession: (body: { scope_type: string; scope_id: string; tutorial_key: string }) =>
    http.post<{ catalog?: TutorialCatalog; session?: TutorialSession }>(
      '/tutorial/sessions',
      { ...body, mode: 'live', mode_confirmed: true },
      quiet,
    ),
  getSession: (id: number) =>
    http.get<{ session?: TutorialSession; steps?: TutorialStepProgress[] }>(
      path`/tutorial/sessions/${id}`,
      quiet,
    ),
  completeStep: (id: number, step: string) =>
    http.post(path`/tutorial/sessions/${id}/steps/${step}/complete`, undefined, quiet),

  // What a step has led to
  newestPersonalRecord: () => http.get<ListReply<Result>>('/independent/records', newest),
  newestFactoryRecord: () => http.get<ListReply<Result>>('/factory/records', newest),
  salaryRows: () =>
    http.get<Result[]>('/factory/reports/salary', {
      params: { start_date: '2000-01-01', end_date: '2099-12-31' },
      quiet: true,
    }),
  summary: () => http.get<Result>('/factory/reports/summary', quiet),

  // What the guided forms write
  saveWorkMode: (body: Pick<SalarySettings, 'salary_type'>, options: WriteOptions) =>
    http.put('/independent/salary-settings', body, options),
  savePersonalProduct: (body: NewIndependentProduct, options: WriteOptions) =>
    http.post('/independent/products', body, options),
  saveFactoryProduct: (body: NewProduct, options: WriteOptions) =>
    http.post('/factory/products', body, options),
  applyTutorialTemplate: (body: { template_id: string }, options: WriteOptions) =>
    http.post('/apply-template', body, options),
  generateTutorialInvite: (options: WriteOptions) =>
    http.post<{ code?: string; data?: { code?: string } }>('/factory/invite', {}, options),
  saveTutorialWarehouse: (body: NewWarehouse, options: WriteOptions) =>
    http.post('/factory/warehouses', body, options),
  submitTutorialWorkRecord: (
    body: Pick<NewProductionRecord, 'product_name' | 'quantity' | 'unit'>,
    options: WriteOptions,
  ) => http.post('/factory/records', body, options),
  recordTutorialDelivery: (body: TutorialDelivery, options: WriteOptions) =>
    http.post('/independent/supplier/deliveries', body, options),
}
