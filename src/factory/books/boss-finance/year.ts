import { financeApi } from '@/core/api/factory/books'
import type { IncomeStatement, ReconciliationResult } from '@/core/model/books/finance'

const valueOf = <T>(settled: PromiseSettledResult<T>) =>
  settled.status === 'fulfilled' ? settled.value : undefined
const figure = (value: unknown) => Number(value) || 0

/** What the year's months come to, and which of them could not be read. */
export async function loadTotals(year: number) {
  const periods = Array.from({ length: 12 }, (_, month) => `${year}-${String(month + 1).padStart(2, '0')}`)
  const answers = await Promise.allSettled(periods.map((period) => financeApi.getIncomeStatement({ period })))
  const statements = answers.map(valueOf)
  const told = statements.filter((each): each is IncomeStatement => Object.keys(each ?? {}).length > 0)
  if (!told.length) throw new Error('年度财务数据暂不可用，请先初始化科目与期间')
  const total = (fen: (statement: IncomeStatement) => number) =>
    told.reduce((sum, statement) => sum + fen(statement), 0)
  return {
    revenue: total(({ revenueCents }) => figure(revenueCents)),
    cost: total(({ cogsCents, periodExpenseCents }) => figure(cogsCents) + figure(periodExpenseCents)),
    profit: total(({ preTaxProfitCents }) => figure(preTaxProfitCents)),
    missing: answers.flatMap(({ status }, month) => (status === 'rejected' ? [`${month + 1}月`] : [])),
  }
}

/** How many months of the year are closed; none as far as anybody knows. */
export const countClosed = (year: number) =>
  financeApi.getFinancePeriods().then(
    (periods) =>
      periods.filter(
        ({ period, status }) => period.startsWith(`${year}-`) && status?.toLowerCase() === 'closed',
      ).length,
    () => 0,
  )

/** All that is open, as every page tells it. */
function withOpen(told: ReconciliationResult = {}) {
  const { detailCents, notedCents = 0 } = told
  return { ...told, openCents: detailCents == null ? undefined : detailCents + notedCents }
}

/** What is still to come in and to go out, and whether the accounts say the same of sales and purchases. */
export async function loadOpen(period: string) {
  const [receivable, payable] = await Promise.allSettled([
    financeApi.getReconciliation('receivable', { period }),
    financeApi.getReconciliation('payable', { period }),
  ])
  return { receivable: withOpen(valueOf(receivable)), payable: withOpen(valueOf(payable)) }
}
