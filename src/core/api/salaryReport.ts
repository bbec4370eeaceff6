import { httpClient as http, type WriteOptions } from '../http/client'
import type {
  MySalaryHistory,
  MySalarySummary,
  OtherIncomeEntry,
  SalaryDailyDetail,
  SalaryMonthReport,
  WorkerAnnualReport,
} from '../records/wages'
import type { Id } from './types'

/** The month's payroll of a factory, and what a worker reads of his own. */
export const salaryReportApi = {
  report: (query: { month: string; group_id?: Id }) =>
    http.get<SalaryMonthReport>('/salary/report', { params: query }),
  daily: (query: { user_id: Id; month: string }) =>
    http.get<SalaryDailyDetail>('/salary/report/daily', { params: query }),
  pay: (body: { month: string }, options?: WriteOptions) =>
    http.put<{ paid: boolean; paid_at?: string; paid_amount?: number }>('/salary/report/pay', body, options),
  approve: (body: { ids: number[] }, options?: WriteOptions) =>
    http.post<{ approved?: boolean; already?: boolean; count?: number }>(
      '/salary/report/approve',
      body,
      options,
    ),
  review: (body: object, options?: WriteOptions) => http.post('/salary/report/review', body, options),
  /** One month; without a query all months, as `getMySalary<MySalaryHistory>()`. */
  getMySalary: <T extends MySalarySummary | MySalaryHistory = MySalarySummary>(query?: { month: string }) =>
    http.get<T>('/salary/my-salary', { params: query }),
  getOtherIncome: (query: { year: number; month: number }) =>
    http.get<{ list: OtherIncomeEntry[] }>('/salary/other-income', { params: query }),
  getAnnualReport: (year: number) => http.get<WorkerAnnualReport>('/worker/annual', { params: { year } }),
}
