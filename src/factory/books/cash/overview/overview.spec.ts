/*
 * Checks how the overview's figures are read from differing responses, and how a day is labelled
 * relative to today.
 */
import { expect, it } from 'vitest'
import { dayAfter, shortDayText, todayIsoDate } from '@/core/format/dates'
import type { BookkeepingAccount } from '@/core/model/books/cash'
import { dayLabel, readSummary } from './overview'

const purse = { id: 1, name: '现金' } as BookkeepingAccount

it('reads totals and lists by either field name, and keeps an empty list', () => {
  // An `income` of 0 gives way to `total_income`, hence 500, and the balance is 500 - 120.1.
  expect(readSummary({ total_income: 500, income: 0, total_expense: 120.1 }, [purse])).toMatchObject({
    income: 500,
    expense: 120.1,
    balance: 379.9,
    accounts: [purse],
  })
  // Only a missing list is replaced by the given accounts.
  expect(readSummary({ accounts: [] }, [purse]).accounts).toEqual([])
  expect(readSummary(null, [])).toMatchObject({ income: 0, balance: 0, budgets: [], latest: [] })
})

it('names today and yesterday, and any other day by its date', () => {
  const at = (by: number) => `${dayAfter(todayIsoDate(), by)} 23:10:00`
  expect([dayLabel(at(0)), dayLabel(at(-1)), dayLabel()]).toEqual(['今天', '昨天', ''])
  // Tomorrow and the day before yesterday are the nearest days without a name of their own.
  for (const by of [1, -2]) expect(dayLabel(at(by))).toBe(shortDayText(at(by)))
})
