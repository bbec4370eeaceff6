import { formatDate, readDate, shortDayText, todayIsoDate, dayAfter } from '@/core/format/dates'
import { sumYuan } from '@/core/format/money'
import type { BookkeepingAccount, BookkeepingSummary } from '@/core/model/books/cash'

/** What the page shows, whichever of its names the service uses. */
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

/** 今天, 昨天, else the day, also of one that is still to come. */
export function dayLabel(moment?: string): string {
  const day = formatDate(readDate(moment) ?? null)
  if (day === todayIsoDate()) return day && '今天'
  return day && day === dayAfter(todayIsoDate(), -1) ? '昨天' : shortDayText(day)
}
