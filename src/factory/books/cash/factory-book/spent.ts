import type { BookkeepingBudget } from '@/core/model/books/cash'

/** Colours for the spent share of a budget. */
export const SPENT_COLOURS = {
  good: 'var(--success)',
  info: 'var(--primary)',
  warn: 'var(--warning)',
  bad: 'var(--danger)',
}

/** Spent share of a budget for overviews: at most 100%, with the tone `warn` from 70% and `bad` from 90%. */
export function spentLevel({ spent, amount }: Pick<BookkeepingBudget, 'spent' | 'amount'>) {
  const share = (Number(spent) || 0) / (Number(amount) || 1)
  const percent = Math.min(100, Math.round(share * 100))
  return {
    percent,
    tone: percent >= 90 ? ('bad' as const) : percent >= 70 ? ('warn' as const) : ('good' as const),
  }
}

/**
 * Spent share of a budget for the budget page, which can exceed 100%. The tone is `info` from 50%, `warn`
 * from 80%, and `bad` if the service reports the budget as exceeded.
 */
export function budgetProgress({ spent, amount, is_over_budget }: BookkeepingBudget) {
  const percent = Math.round((Number(spent) / Number(amount)) * 100) || 0
  const tone = is_over_budget ? 'bad' : percent >= 80 ? 'warn' : percent >= 50 ? 'info' : 'good'
  return { percent, tone: tone as 'good' | 'info' | 'warn' | 'bad' }
}
