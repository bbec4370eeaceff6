/*
 * Condenses the boss's petty cash entries into totals, a trend, spending per category and a
 * summary of the current month. The query becomes a pair of first and last day, `entriesIn` loads
 * the entries between them, and the handlers group and add these up. Sums stay in fen until a
 * final division by 100, so fractions of a yuan can't pile up rounding errors. The summary ignores
 * the requested period and also draws on the budgets and accounts.
 */
import type {
  BookkeepingSummary,
  BookkeepingTotals,
  BookkeepingTrendPoint,
  CategorySpending,
} from '../../../../src/core/model/books/cash'
import type { Api, ApiRequest } from '../../../api'
import { addDays, lastDayOf, mondayOf, monthOf, today } from '../../../clock'
import { between } from '../../../conditions'
import { isDay, isMonth, sum } from '../../../fields'
import { refuse } from '../../../refusal'
import type { EntryType } from '../../book'
import { categoriesOf } from '../../bookCategories'
import { groupBy, needBoss, ownPage, ownRows } from '../base/shared'
import { accountsOf, type BossEntry, entryView } from './cash'
import { budgetsOf } from './cashBudgets'

/** First and last day of the requested day, week (from Monday), month or year. */
function requestedPeriod({ period, date = '' }: ApiRequest['query']): [from: string, until: string] {
  // An empty date means today. Day and month are checked separately, so that "2025-03" is enough
  // for a month although it isn't a full day.
  const requestedDate = date || today()
  const day = isDay(requestedDate) ? requestedDate : ''
  const month = isMonth(requestedDate.slice(0, 7)) ? requestedDate.slice(0, 7) : ''
  // Only the first four digits matter for a year: "2025" and "2025-03-14" both give 2025-01-01 to
  // 2025-12-31.
  if (period === 'year' && /^\d{4}/.test(requestedDate))
    return [`${requestedDate.slice(0, 4)}-01-01`, `${requestedDate.slice(0, 4)}-12-31`]
  if (period === 'month' && month) return [`${month}-01`, lastDayOf(month)]
  if (period === 'day' && day) return [day, day]
  // Refuses unknown periods as well as dates that don't fit the period. Below this line, only a
  // week with a valid day is left.
  if (period !== 'week' || !day) return refuse('日期不正确')
  // For Wednesday 2025-03-12 the week runs from 2025-03-10 to 2025-03-16.
  const monday = mondayOf(day)
  return [monday, addDays(monday, 6)]
}

/**
 * Dates are compared as text and may carry a time. "2025-03-31 18:20" sorts after "2025-03-31" but
 * before "2025-03-31 99", so without the suffix the entries of the last day would be lost.
 */
const entriesIn = (request: ApiRequest, [from, until]: [string, string]) =>
  ownRows(request, 'boss_entry', { transaction_date: between(from, `${until} 99`) })

const totals = (entries: BossEntry[]): BookkeepingTotals => {
  const of = (type: EntryType) => sum(entries, (entry) => (entry.type === type ? entry.fen : 0)) / 100
  return { income: of('income'), expense: of('expense') }
}

/** Income and expenses of the boss's petty cash in the requested day, week, month or year. */
export function periodStatistics(request: ApiRequest) {
  needBoss(request)
  return totals(entriesIn(request, requestedPeriod(request.query)))
}

/** Income and expenses per day, or per month of a year, up to today. Empty if there are no entries. */
function trend(request: ApiRequest): BookkeepingTrendPoint[] {
  needBoss(request)
  const [from, until] = requestedPeriod(request.query)
  const entries = entriesIn(request, [from, until])
  if (!entries.length) return []
  const byMonth = request.query.period === 'year'
  // The key of a point: the month for a year, otherwise the day with any time cut off.
  const stepOf = (day: string) => (byMonth ? monthOf(day) : day.slice(0, 10))
  const parts = groupBy(entries, ({ transaction_date }) => stepOf(transaction_date))
  // The trend ends today or at the end of the period, whichever is earlier, unless an entry has a
  // later date. With today 2025-03-10 and an entry on 2025-03-20, it runs to the 20th.
  const last = [...parts.keys(), stepOf(today() < until ? today() : until)].sort().at(-1)!
  const steps: string[] = []
  // Walks day by day even for a year and adds a step only when the key changes. Days or months
  // without entries get a step too, so the trend has no gaps.
  for (let day = from; stepOf(day) <= last && day <= until; day = addDays(day, 1))
    if (steps.at(-1) !== stepOf(day)) steps.push(stepOf(day))
  return steps.map((step): BookkeepingTrendPoint => {
    // "2025-03-09" becomes "3/9"; "2025-03" has no third part, so `day` is undefined and the label
    // is "3月".
    const [, month, day] = step.split('-').map(Number)
    return { date: day ? `${month}/${day}` : `${month}月`, ...totals(parts.get(step) ?? []) }
  })
}

/** Expenses per category, largest first. */
function spending(request: ApiRequest) {
  needBoss(request)
  const spent = entriesIn(request, requestedPeriod(request.query)).filter(({ type }) => type === 'expense')
  const known = new Map(categoriesOf(request.db, request.user.id).map(({ id, name }) => [id, name]))
  // A category missing from the current list keeps the name stored in the last entry of its group.
  return [...groupBy(spent, ({ category_id }) => category_id)]
    .map(
      ([category_id, entries]) =>
        ({
          category_id,
          name: known.get(category_id) ?? entries.at(-1)!.category_name,
          total: sum(entries, ({ fen }) => fen) / 100,
        }) satisfies CategorySpending,
    )
    .sort((a, b) => b.total - a.total)
}

/** This month's totals, with the budgets, accounts and latest entries. */
function overview(request: ApiRequest): BookkeepingSummary {
  needBoss(request)
  const month = today().slice(0, 7)
  // The ten latest entries come from any date, not just from this month.
  const latest = ownPage(request, 'boss_entry', {}, { newest: 'transaction_date', start: 0, size: 10 })
  // As the bounds are compared as text, day 31 works for shorter months too.
  return {
    ...totals(entriesIn(request, [`${month}-01`, `${month}-31`])),
    budgets: budgetsOf(request),
    accounts: accountsOf(request),
    recent_transactions: latest.list.map(entryView),
  }
}

/** Endpoints for statistics of the petty cash. */
export function addCashStatisticsRoutes(api: Api) {
  api.get('/bookkeeping/stats/trend', trend)
  api.get('/bookkeeping/stats/category', spending)
  api.get('/bookkeeping/overview', overview)
}
