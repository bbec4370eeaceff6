import { financeApi } from '@/core/api/factory/books'
import { isRejection } from '@/core/http/errors'
import type { IncomeStatement, ReconciliationResult } from '@/core/model/books/finance'

const valueOf = <T>(settled: PromiseSettledResult<T>) =>
  settled.status === 'fulfilled' ? settled.value : undefined
const figure = (value: unknown) => Number(value) || 0

/**
 * Adds up the monthly income statements of a year, in fen, and names the months that failed to load. Returns
 * null for a factory without accounts, and throws if no month could be loaded.
 */
export async function loadTotals(year: number) {
  const periods = Array.from({ length: 12 }, (_, month) => `${year}-${String(month + 1).padStart(2, '0')}`)
  const responses = await Promise.allSettled(
    periods.map((period) => financeApi.getIncomeStatement({ period })),
  )
  const statements = responses.map(valueOf)
  const loaded = statements.filter((each): each is IncomeStatement => Object.keys(each ?? {}).length > 0)
  if (!loaded.length) {
    const failed = responses.find(
      (response) => response.status === 'rejected' && !isRejection(response.reason),
    )
    if (failed) throw (failed as PromiseRejectedResult).reason
    return null
  }
  const total = (fen: (statement: IncomeStatement) => number) =>
    loaded.reduce((sum, statement) => sum + fen(statement), 0)
  return {
    revenue: total(({ revenueCents }) => figure(revenueCents)),
    cost: total(({ cogsCents, periodExpenseCents }) => figure(cogsCents) + figure(periodExpenseCents)),
    profit: total(({ preTaxProfitCents }) => figure(preTaxProfitCents)),
    missing: responses.flatMap(({ status }, month) => (status === 'rejected' ? [`${month + 1}月`] : [])),
  }
}

/** How many months of the year are closed. */
export const countClosed = async (year: number) =>
  (await financeApi.getFinancePeriods()).filter(
    ({ period, status }) => period.startsWith(`${year}-`) && status?.toLowerCase() === 'closed',
  ).length

function withOpen(loaded: ReconciliationResult = {}) {
  const { detailCents, notedCents = 0 } = loaded
  return { ...loaded, openCents: detailCents == null ? undefined : detailCents + notedCents }
}

/**
 * Compares the open receivables or payables with the accounts. `openCents` is their total in fen, including
 * those entered by hand (`notedCents`).
 */
export const loadOpen = async (kind: 'receivable' | 'payable', period: string) =>
  withOpen(await financeApi.getReconciliation(kind, { period }))
