/*
 * Leads a credit sale with a part payment and returns, and then a purchase, through the endpoints,
 * and compares the movements of `factoryBook` with the figures shown there. `read` collects the
 * movements, `sums` adds them up by account, and `agree` checks them against the debt pages.
 * Amounts are expected relative to an earlier call of `agree`, so the test doesn't depend on the
 * data the service starts with.
 */
import { expect, it } from 'vitest'
import { lastMonths, monthOf, today } from '../../../clock'
import { type Fields, openDatabase } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { createTestService } from '../../../testService'
import { accountSums } from '../base/money'
import { factoryBook } from './factoryBook'

it('adds up to the revenue, debts and payments that every page shows', async () => {
  const service = createTestService()
  const boss = await service.as('13800000002')
  const months = lastMonths(4)
  const get = async (path: string) => (await boss('GET', path)).data
  const post = async (path: string, fields: Fields) => (await boss('POST', path, fields)).data
  const read = () => {
    // Takes a new copy on each call, so that it contains the effects of all requests so far.
    const db = openDatabase(service.copy())
    const factoryId = db.first('account', { phone: '13800000002' })!.factory_id!
    const movements = factoryBook({ db, factoryId }, `${months[0]!}-01`, today())
    db.close()
    return movements
  }
  const sums = () => {
    const all = accountSums(read())
    // Every amount has a counterpart with the opposite sign, so all accounts together must give
    // zero.
    expect(sum(Object.values(all), (fen) => fen)).toBe(0)
    // An account without movements is absent from the sums; the zeros keep the later subtractions
    // from giving NaN.
    return { cash: 0, revenue: 0, purchases: 0, ...all }
  }
  const agree = async () => {
    const now = sums()
    const [owed, due] = [
      await get('/factory/sales-receivables/statistics'),
      await get('/factory/purchase-payables/statistics'),
    ]
    // Payables are negative in the book because they are owed by the factory, hence the changed
    // sign.
    expect([now.receivable, -now.payable!]).toEqual([fenOf(owed.unpaid_amount), fenOf(due.unpaid_amount)])
    const open = (await get('/factory/sales-receivables')).list as Fields[]
    expect(sum(open, ({ unpaid_amount }) => fenOf(unpaid_amount))).toBe(now.receivable)
    return now
  }
  const start = await agree()

  // The rounding differences of several returns must not add up.
  const terms = { payment_mode: 'credit', payment_days: 30 }
  const sale = await post('/factory/sales', {
    product_name: '旧货架',
    quantity: 3,
    unit_price: 33.335,
    ...terms,
  })
  const receivables = `/factory/sales-receivables/${sale.id as number}`
  // 3 × 33.335 = 100.005 is rounded to 10001 fen. Revenue is negative in the book, so a sale
  // lowers it.
  expect((await agree()).revenue).toBe(start.revenue - 10001)
  await post(`${receivables}/receive`, { amount: 60 })
  // Both returns are sent without waiting for the first to finish.
  const refunds = [1, 1].map(
    async () => (await post(`/factory/sales/${sale.id as number}/return`, { return_qty: 1 })).refund_amount,
  )
  // One unit worth 33.34 remains, so the refunds should total 100.01 − 33.34 = 66.67, however they
  // are split.
  const returned = sum(await Promise.all(refunds), fenOf)
  const after = await agree()
  expect(after.revenue).toBe(start.revenue - 10001 + returned)
  // 60.00 was received for goods that are worth 33.34 now, so the rest was refunded.
  expect(after.cash).toBe(start.cash + 10001 - returned)
  // The customer owes nothing more, so the receivables are back where they began.
  expect(after.receivable).toBe(start.receivable)

  const bought = await post('/factory/purchases', {
    product_name: '机油',
    quantity: 2,
    unit_price: 45,
    ...terms,
  })
  await post(`/factory/purchase-payables/${bought.id as number}/pay`, { amount: 50 })
  const last = await agree()
  // The purchase counts in full, 2 × 45 yuan, but only the 50 yuan paid leave the cash. The other
  // 40 stay in the payables.
  expect([last.purchases - after.purchases, last.cash - after.cash]).toEqual([9000, -5000])

  // In the current month, a salary has only cost the days so far.
  const past = months.slice(0, -1)
  const reports = await Promise.all(past.map((month) => get(`/salary/report?month=${month}`)))
  const due = read().filter(
    ({ document, account, day }) =>
      document === 'wages' && account === 'wages_due' && past.includes(monthOf(day)),
  )
  expect(-sum(due, ({ fen }) => fen)).toBe(sum(reports, ({ summary }) => fenOf(summary.total_actual)))
  service.close()
})
