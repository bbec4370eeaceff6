import { shortDayText, todayIsoDate } from '@/core/format/dates'
import { sumYuan, yuanText } from '@/core/format/money'
import type { BookkeepingItem, BookkeepingMonth, BookkeepingType } from '@/core/model/bookkeeping'

/** The entries that the ledger shows. */
export type Filter = 'all' | BookkeepingType
/** A day with its entries and sums. */
export type LedgerDay = BookkeepingMonth['days'][number]

const sumOf = (items: BookkeepingItem[], type: BookkeepingType) =>
  sumYuan(items.map((item) => item.type === type && item.amount))

/** The days with entries of the chosen type, with sums for that type only. */
export function daysShown(days: LedgerDay[], filter: Filter): LedgerDay[] {
  if (filter === 'all') return days
  return days.flatMap((day) => {
    const items = (day.items ?? []).filter(({ type }) => type === filter)
    const sums = { day_income: sumOf(items, 'income'), day_expense: sumOf(items, 'expense') }
    return items.length ? [{ ...day, ...sums, items }] : []
  })
}

/** The day as a heading, marked if it is today. Text that isn't a date is returned unchanged. */
export function dayTitle(date: string): string {
  const day = date.slice(0, 10)
  if (day.split('-').length !== 3) return date
  return day === todayIsoDate() ? `今天 ${shortDayText(day)}` : shortDayText(day)
}

/** A day's income and expenses as text, without those that are 0. */
export const daySums = ({ day_income, day_expense }: LedgerDay) =>
  [
    Number(day_income) > 0 && `收 ${yuanText(day_income)}`,
    Number(day_expense) > 0 && `支 ${yuanText(day_expense)}`,
  ]
    .filter(Boolean)
    .join(' · ')
