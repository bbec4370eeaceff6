import { saveBlobFile } from '@/platform/device/files'
import { httpClient as http, type WriteOptions } from '../http/client'
import { download } from '../http/download'
import type {
  MySalaryHistory,
  MySalarySummary,
  NewOtherIncome,
  OtherIncomeEntry,
  SalaryDailyDetail,
  SalaryMonthReport,
  WorkerAnnualReport,
} from '../model/pay/wages'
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
  /** The same amount for each of these people, with the wages of that month. */
  addOtherIncome: (body: NewOtherIncome, options?: WriteOptions) =>
    http.post<{ count: number }>('/salary/other-income/batch', body, options),
  getAnnualReport: (year: number) => http.get<WorkerAnnualReport>('/worker/annual', { params: { year } }),
}

export const { getMySalary } = salaryReportApi

/** A host that knows no such address may answer with the application's own page, and call that a success. */
const isPdf = async (file: Blob) => (await file.slice(0, 5).text()) === '%PDF-'

/** Saves a worker's payslip of a month on this device. It tells of a failure itself and never fails its caller. */
export async function downloadPayslipPdf(userId: Id, month: string): Promise<void> {
  const query = new URLSearchParams({ user_id: String(userId), month })
  try {
    const file = await download(`/salary/payslip/by-user-pdf?${query}`)
    if (!file || !(await isPdf(file))) throw new Error('下载失败')
    await saveBlobFile(file, `工资条-${month}-${userId}.pdf`)
  } catch (error) {
    console.error('[Payslip] 下载失败:', error)
    window.alert('工资条下载失败，请重试')
  }
}
