/*
 * Settles the wages of finished months by grouping a worker's unpaid records per month and place
 * and booking one payment for each group. The records are read once at the start, so they must be
 * in the database before this runs.
 */
import type { Account } from '../accounts'
import { monthAfter, today } from '../clock'
import type { Database } from '../database'
import { sum } from '../fields'
import { bookPayment, undoPayment } from '../routes/payments'
import { recordsOf, unpaidFen } from '../workBook'
import type { Diary } from './diary'

/** Payments for each month's wages, received in the month after. */
export function seedCollections(db: Database, worker: Account, months: string[], places: Diary['places']) {
  const records = recordsOf(db, worker.id).reverse()
  function collect(month: string, placeId: number | undefined, payment_date: string, share = 1) {
    const owed = records.filter(
      (record) =>
        (record.place_id ?? undefined) === placeId && record.work_date.startsWith(month) && unpaidFen(record),
    )
    const all = sum(owed, unpaidFen)
    // A part payment is rounded down to a multiple of 5000 fen: 0.75 of 123400 is 92550, which
    // becomes 90000.
    const amount_cents = share < 1 ? Math.floor((all * share) / 5000) * 5000 : all
    // Nothing owed, a share below 5000 fen or a payment date still to come books nothing.
    if (!amount_cents || payment_date > today()) return undefined
    const payment: Parameters<typeof bookPayment>[1] & { created_at: string } = {
      user_id: worker.id,
      month,
      place_id: placeId ?? null,
      payment_date,
      payment_time: '18:30:00',
      amount_cents,
      method: placeId ? 'wechat' : 'bank',
      note: placeId ? '' : `${Number(month.slice(5))}月计件工资`,
      created_at: `${payment_date} 18:32:00`,
    }
    return { payment: bookPayment(db, payment, owed), again: () => bookPayment(db, payment, owed) }
  }

  for (const month of months.slice(0, -1)) {
    const nextMonth = monthAfter(month)
    collect(month, undefined, `${nextMonth}-10`)
    collect(month, places.packing, `${nextMonth}-12`)
    const wages = collect(month, places.lathe, `${nextMonth}-06`)
    if (wages && month === months.at(-3)) {
      // One payment is undone and booked again with the same fields and records, so the history
      // also holds a reversal.
      undoPayment(db, wages.payment, '日期选错了')
      wages.again()
    }
    // Building sites pay late, and only in part.
    const isLate = month >= months.at(-4)!
    // Skipping this call leaves the school's latest months wholly unpaid.
    if (!isLate) collect(month, places.school, `${nextMonth}-20`)
    collect(month, places.garden, `${nextMonth}-08`, isLate ? 0.75 : 1)
  }
}
