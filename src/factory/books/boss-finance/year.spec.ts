/*
 * Checks the totals of a year and the count of its closed months against a mocked finance API. The
 * cases separate months that failed, a factory without accounts and a lost connection, which
 * `loadTotals` reports in different ways.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { financeApi } from '@/core/api/factory/books'
import { ApiError } from '@/core/http/errors'
import { countClosed, loadTotals } from './year'

afterEach(() => vi.restoreAllMocks())

const MONTH = { revenueCents: 1000, cogsCents: 300, periodExpenseCents: 50, preTaxProfitCents: 650 }
/**
 * The mock is async, so its throw rejects only the request of that month and the others still
 * load.
 */
const response = (failing: string[]) =>
  vi.spyOn(financeApi, 'getIncomeStatement').mockImplementation(async ({ period }) => {
    if (failing.includes(period)) throw new Error('网络错误')
    return MONTH
  })

it('adds up the loaded months, and names those that failed', async () => {
  response(['2026-03', '2026-11'])
  // Ten months load: revenue is 10 × 1000, cost 10 × (300 + 50) and profit 10 × 650.
  expect(await loadTotals(2026)).toEqual({
    revenue: 10_000,
    cost: 3500,
    profit: 6500,
    missing: ['3月', '11月'],
  })
})

it('returns null for a factory without accounts, but throws if the connection is lost', async () => {
  const statements = vi.spyOn(financeApi, 'getIncomeStatement')
  statements.mockRejectedValue(new ApiError('网络错误', { isTransportError: true }))
  await expect(loadTotals(2026)).rejects.toThrow('网络错误')
  statements.mockRejectedValue(new ApiError('期间不存在', { httpStatus: 404 }))
  expect(await loadTotals(2026)).toBeNull()
  // An empty statement doesn't count as loaded, and as no request was rejected there is no error
  // to throw.
  statements.mockResolvedValue({})
  expect(await loadTotals(2026)).toBeNull()
})

it('counts the closed months of that year only', async () => {
  const months = (year: number, status: string) =>
    Array.from({ length: 12 }, (_, month) => ({
      period: `${year}-${String(month + 1).padStart(2, '0')}`,
      status,
    }))
  const periods = vi.spyOn(financeApi, 'getFinancePeriods')
  // The last period has no status, which must neither throw nor raise the count for 2025 to 13.
  periods.mockResolvedValue([...months(2025, 'CLOSED'), ...months(2026, 'open'), { period: '2025-13' }])
  expect([await countClosed(2025), await countClosed(2026)]).toEqual([12, 0])
})
