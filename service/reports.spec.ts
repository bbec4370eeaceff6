/*
 * Checks that the reports, statistics and bookkeeping pages, which are requested separately, agree
 * about one worker's income. The clock is set to June 2027, so that May is a complete month and
 * 2027 an incomplete year. Each test gets its service through `beforeEach`, adds or deletes
 * entries where needed, and compares the responses with one another rather than with fixed
 * amounts.
 */
import { beforeEach, expect, it } from 'vitest'
import { serveTests } from './testService'

const MONTH = '2027-05'
/** A worker from the demonstration data, in June, when May is complete. */
const worker = serveTests(beforeEach, '2027-06-20 12:00').as('13800000001')
const read = async (path: string) => (await worker('GET', path)).data

/**
 * Adds hundredths and rounds once at the end, because sums such as 0.1 + 0.2 aren't exact and the
 * totals are compared with `toBe`. `Number` also accepts amounts that arrive as text.
 */
const sumOf = (rows: object[], field: string) =>
  Math.round(rows.reduce((sum, row) => sum + Number((row as Record<string, unknown>)[field]) * 100, 0)) / 100

it('shows the same total for a month in every report', async () => {
  const penalty = { record_type: 'penalty', settlement_mode: 'daily', amount_cents: 5000 }
  // Must be stored before the first report is read, so that all of them include it.
  await worker('POST', '/independent/records', { ...penalty, work_date: `${MONTH}-03` })
  const query = 'year=2027&month=5'
  const summary = await read(`/independent/reports?type=summary&${query}`)
  const { days, totals } = await read(`/independent/reports?type=daily&${query}`)
  const { records } = await read(`/independent/reports?type=month_detail&${query}`)
  const trend = await read('/independent/reports?type=monthly')
  const ledger = await read(`/independent/reports/by-place?month=${MONTH}`)
  const stats = await read(`/independent/stats?${query}`)
  const bill = await read(`/bookkeeping/stats?month=${MONTH}`)
  const book = await read(`/bookkeeping/list?month=${MONTH}`)
  const { days: wages } = await read(`/independent/daily-wages?${query}`)

  // A penalty has a row of its own, and reduces no total.
  const isPenalty = ({ record_type: type }: { record_type: string }) => type === 'penalty'
  // The summary shows penalties as negative amounts in yuan, the ledger as positive ones in fen:
  // 5000 there is -50 here.
  const penalties = sumOf(summary.filter(isPenalty), 'total_amount')
  expect(penalties).toBe(-ledger.other.penaltyCents / 100)
  // Takes the penalties out again. With a sum of 950 and penalties of -50, the total is 950 + 50 =
  // 1000.
  const total = sumOf([{ all: sumOf(summary, 'total_amount') }, { all: -penalties }], 'all')
  // Reports that are all empty would agree too, with a total of 0.
  expect(total).toBeGreaterThan(5000)
  expect(days).toHaveLength(31)
  expect([
    sumOf(days, 'total_amount'),
    totals.total_amount,
    sumOf(
      records.filter((record: { record_type: string }) => !isPenalty(record)),
      'amount',
    ),
    trend.find(({ month }: { month: string }) => month === MONTH).total_amount,
  ]).toEqual([total, total, total, total])

  const bonus = Number(stats.month_bonus)
  expect([Number(stats.month_amount), bill.breakdown.work.total, sumOf(wages, 'amount')]).toEqual([
    total,
    total,
    total,
  ])
  // The ledger keeps the bonus out of its earnings, so it is added here. Dividing fen can leave
  // tiny remainders, hence `toBeCloseTo`.
  expect((ledger.totals.earnedCents + ledger.other.pieceCents) / 100 + bonus).toBeCloseTo(total, 6)
  expect(book.month_income).toBe(bill.breakdown.total)
  expect(stats.pending_amount).toBe(bill.breakdown.work.record)
})

it('updates the ledger when an entry is deleted and restored', async () => {
  const [{ id, amount }] = (await read(`/independent/payments/unpaid?month=${MONTH}`)).records
  // Finds the ledger item that belongs to the entry and returns its amount, or `undefined` if
  // there is none.
  const booked = async () => {
    const { days } = await read(`/bookkeeping/list?month=${MONTH}`)
    const items = days.flatMap((day: { items: object[] }) => day.items)
    return items.find((item: { work_record_id?: number }) => item.work_record_id === id)?.amount
  }
  expect(await booked()).toBe(Number(amount))
  // Has to be read before the deletion, as the balance should fall by exactly this entry.
  const before = (await read('/bookkeeping/balance')).current_balance as number
  await worker('DELETE', `/independent/records/${id}`)
  expect(await booked()).toBeUndefined()
  expect((await read('/bookkeeping/balance')).current_balance).toBeCloseTo(before - Number(amount), 6)
  await worker('POST', `/independent/records/${id}/restore`, { restore_reason: '删错了' })
  expect(await booked()).toBe(Number(amount))
})

it('compares the current year with the same period of the previous one', async () => {
  const { income, yoy, meta } = await read('/independent/annual')
  expect(income.net).toBeCloseTo(income.work_total + income.side_income - income.expense, 6)
  expect(sumOf(income.by_month, 'amount')).toBe(income.total)
  expect(meta).toEqual({ degraded: [] })
  // Expects no percentage for 2024, rather than a number such as 0.
  expect((await read('/independent/annual?year=2024')).yoy.delta_pct).toBeNull()
  // Compared with the whole previous year, the income would have fallen by half.
  expect(Math.abs(yoy.delta_pct)).toBeLessThan(20)
  const { sheets } = await read('/independent/annual/export?year=2027')
  expect(sheets[0].rows[0]).toEqual(['总收入', income.total])
})
