import { httpClient as http, path, type WriteOptions } from '../http/client'
import type {
  ScopedCatalog,
  TutorialCatalog,
  TutorialDelivery,
  TutorialScope,
  TutorialSession,
  TutorialStepProgress,
} from '../model/tutorials'
import type { NewProductionRecord } from '../model/work/production'
import { officeApi } from './factory/office'
import { productsApi } from './factory/products'
import { stockApi } from './factory/stock'
import { workApi } from './factory/work'
import { independentApi } from './independent'

type Result = Record<string, unknown>
const newest = { page: 1, pageSize: 1 }
const quiet = { quiet: true }

/** Tutorials, and the requests that their steps send. */
export const tutorialApi = {
  /** Lists the scopes for which the user can open a tutorial. */
  getScopes: () => http.get<{ scopes?: TutorialScope[] }>('/tutorials/catalog'),
  getCatalog: ({ scope_type, scope_id }: TutorialScope) =>
    http.get<ScopedCatalog>('/tutorials/catalog', { params: { scope_type, scope_id } }),
  openSession: (body: { scope_type: string; scope_id: string; tutorial_key: string }) =>
    http.post<{ catalog?: TutorialCatalog; session?: TutorialSession }>(
      '/tutorial/sessions',
      { ...body, mode: 'live', mode_confirmed: true },
      quiet,
    ),
  getSession: (id: number) =>
    http.get<{ session?: TutorialSession; steps?: TutorialStepProgress[] }>(path`/tutorial/sessions/${id}`),
  completeStep: (id: number, step: string) =>
    http.post(path`/tutorial/sessions/${id}/steps/${step}/complete`, undefined, quiet),

  // Results of a step
  newestPersonalRecord: () => independentApi.getRecords(newest),
  newestFactoryRecord: () => workApi.records(newest),
  /** This month's wages of the factory's staff. */
  salaryRows: () =>
    http.get<Result[]>('/factory/reports/salary', {
      params: { start_date: '2000-01-01', end_date: '2099-12-31' },
    }),
  /** The factory's overview report. */
  summary: () => http.get<Result>('/factory/reports/summary'),

  // Requests of the guided forms
  saveWorkMode: independentApi.updateSalarySettings,
  savePersonalProduct: independentApi.createProduct,
  saveFactoryProduct: productsApi.addProduct,
  applyTutorialTemplate: officeApi.applyTemplate,
  saveTutorialWarehouse: stockApi.addWarehouse,

  // Never queued, unlike on the regular pages: the next step needs the result from the service
  generateTutorialInvite: (options: WriteOptions) =>
    http.post<{ code?: string; data?: { code?: string } }>('/factory/invite', {}, options),
  submitTutorialWorkRecord: (
    body: Pick<NewProductionRecord, 'product_name' | 'quantity' | 'unit'>,
    options: WriteOptions,
  ) => http.post('/factory/records', body, options),
  recordTutorialDelivery: (body: TutorialDelivery, options: WriteOptions) =>
    http.post('/independent/supplier/deliveries', body, options),
}
