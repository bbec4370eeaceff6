import type { BookkeepingBudget } from '@/core/model/books/cash'

/** How much of a budget is spent: its colour says whether that is much. */
export const SPENT_COLOURS = {
  good: 'var(--success)',
  info: 'var(--primary)',
  warn: 'var(--warning)',
  bad: 'var(--danger)',
}

/** Where budgets stand among other figures: how full, at most 100 %, and from when on that is much. */
export function spentLevel({ spent, amount }: Pick<BookkeepingBudget, 'spent' | 'amount'>) {
  const share = (Number(spent) || 0) / (Number(amount) || 1)
  const percent = Math.min(100, Math.round(share * 100))
  return {
    percent,
    tone: percent >= 90 ? ('bad' as const) : percent >= 70 ? ('warn' as const) : ('good' as const),
  }
}

/** On the budgets' own page: what is too much is told by the service, and counts beyond 100 %. */
export function budgetStanding({ spent, amount, is_over_budget }: BookkeepingBudget) {
  const percent = Math.round((Number(spent) / Number(amount)) * 100) || 0
  const tone = is_over_budget ? 'bad' : percent >= 80 ? 'warn' : percent >= 50 ? 'info' : 'good'
  return { percent, tone: tone as 'good' | 'info' | 'warn' | 'bad' }
}
