import { formatDate, readDate, shortDayText, todayIsoDate, dayAfter } from '@/core/format/dates'
import { sumYuan } from '@/core/format/money'
import type { BookkeepingAccount, BookkeepingSummary } from '@/core/model/books/cash'

/**
 * Reads the figures of the overview, whose fields have different names in some responses. `accounts` is
 * returned if the response has no list of accounts.
 */
export function readSummary(summary: BookkeepingSummary | null, accounts: BookkeepingAccount[]) {
  const income = Number(summary?.income || summary?.total_income || 0)
  const expense = Number(summary?.expense || summary?.total_expense || 0)
  return {
    income,
    expense,
    balance: sumYuan([income, -expense]),
    budgets: summary?.budgets ?? [],
    accounts: summary?.accounts ?? accounts,
    latest: summary?.recent_transactions ?? summary?.transactions ?? [],
  }
}

/** "今天", "昨天" or the date. */
export function dayLabel(moment?: string): string {
  const day = formatDate(readDate(moment) ?? null)
  if (day === todayIsoDate()) return day && '今天'
  return day && day === dayAfter(todayIsoDate(), -1) ? '昨天' : shortDayText(day)
}
