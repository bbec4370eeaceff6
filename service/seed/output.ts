/*
 * Produces the daily history on which pay rests: punches, output, extra income, advances,
 * allowances and wage statements. The output step walks through days and then workers, and returns
 * the stored rows for later steps that link to them or look for gaps. The wage step uses the
 * statement functions of the factory's routes instead of writing rows itself, so it belongs after
 * everything that should count towards pay.
 */
import type { Account } from '../accounts'
import { monthAfter, monthsBetween, today } from '../clock'
import type { Row } from '../database'
import type { OutputRecord } from '../routes/factory/base/output'
import { isWeighed } from '../routes/factory/base/products'
import { timesPrice } from '../routes/factory/base/shared'
import { makeStatements, settle } from '../routes/factory/pay/statements'
import type { Chronicle } from './chronicle'
import type { SeededProduct } from './goods'
import type { Worker } from './people'

/** Attendance and output of each day. */
export function seedOutput(
  { add, between, days, at, isPast, byNow }: Chronicle,
  workers: Worker[],
  products: SeededProduct[],
) {
  const output: Row<OutputRecord>[] = []
  const attendance: { user_id: number; punch_date: string }[] = []
  for (const day of days)
    for (const [place, worker] of workers.entries()) {
      // About one worker in thirty is missing on a day. Neither punches nor output are stored
      // then, and seedPresence turns such gaps into leave or absence.
      if (between(1, 30) === 1) continue
      const late = between(1, 25) === 1 ? between(6, 25) : 0
      // A late draw of 12 asks for minute 492, which is 8:12. A late value of 0 is falsy, so the
      // worker comes 1 to 15 minutes before 8:00 instead.
      const arrival = byNow(day, 480 + (late || -between(1, 15)))
      // The time of day is what follows the date and the space, hence the slice at 11. While the
      // day's end hasn't passed, punch_out stays null. Being 15 minutes late costs nothing, 16
      // minutes cost 10.
      const punches = {
        user_id: worker.id,
        username: worker.nickname,
        punch_date: day,
        punch_in: at(day, arrival).slice(11),
        punch_out: isPast(day, 1080) ? at(day, 1050 + between(0, 30)).slice(11) : null,
        shift_end: `${day} 17:00:00`,
        status: late ? 'late' : 'normal',
        late_minutes: late,
        early_minutes: 0,
        fine_amount: late > 15 ? 10 : 0,
        created_at: at(day, arrival),
      }
      attendance.push(add('attendance', punches))
      // Two rounds of work, one before noon and one in the late afternoon. Both times are drawn
      // before either is checked, and a round that hasn't happened yet is skipped.
      for (const [half, minutes] of [byNow(day, 690 + between(0, 25)), 1020 + between(0, 25)].entries()) {
        if (!isPast(day, minutes)) continue
        // Today's output has the same unit everywhere, so that the day has one total.
        const made = day === today() ? products.filter(({ unit }) => unit === '个') : products
        // The worker's place, the half of the day and a draw spread the products. For place 2, the
        // second half and a draw of 1 the sum is 10, which wraps to index 1 when there are nine
        // products.
        const product = made[(place + half * 4 + between(0, 1) * 4) % made.length]!
        // Each half yields 42 to 58 percent of the daily quantity, so two halves come to roughly
        // one day. A daily 1000 and a draw of 45 give 450.
        const quantity = Math.round((product.daily * between(42, 58)) / 100)
        // The tier's factor raises or lowers the piece price, kept to three decimals: 0.15 times
        // 1.12 is 0.168. Workers with another salary type get a price of 0 on their output.
        const unit_price =
          worker.salary_type === 'piece'
            ? Math.round(product.unit_price * worker.tier.factor * 1000) / 1000
            : 0
        const defective = between(1, 60) === 1
        // The record keeps its own copy of the names, the unit and the price, and its salary month
        // is cut from the work date.
        const record = add('output', {
          user_id: worker.id,
          user_name: worker.nickname,
          group_id: worker.group_id ?? null,
          product_id: product.id,
          product_name: product.name,
          quantity,
          unit: product.unit,
          unit_price,
          weight_factor: Number(isWeighed(product)),
          rate_unit: product.unit,
          amount: timesPrice(quantity, unit_price, defective ? 50 : 100),
          work_date: day,
          salary_month: day.slice(0, 7),
          work_time: at(day, minutes).slice(0, 16).replace(' ', 'T'),
          is_retroactive: 0,
          quality: defective ? 'defective' : 'good',
          privacy: 0,
          gross_weight: null,
          tare_weight: null,
          net_weight: null,
          judged_by: null,
          idempotency_key: '',
          created_at: at(day, minutes),
        })
        output.push(record)
      }
    }
  return { output, attendance }
}

/** Other income, wage advances and allowances. */
export function seedExtras({ add, lastMonth, at, days }: Chronicle, workers: Worker[], boss: Account) {
  const month = today().slice(0, 7)
  const income = (worker: Worker, due: string, amount: number, description: string) =>
    add('other_income', {
      user_id: worker.id,
      month: due,
      amount,
      description,
      created_at: at(days.at(-1)!, 0),
    })
  for (const [place, worker] of workers.entries()) {
    // The two conditions are independent, so the first worker, at place 0, gets both payments.
    if (place % 3 === 0) income(worker, lastMonth, 200, '月底盘点加班')
    if (place % 5 === 0) income(worker, month, 120, '设备清洁')
  }
  // The month of deduction also sets the creation date: this month's requests date from the second
  // to last day, others from the 8th of last month. A pending request has nobody who decided it.
  const advance = (
    worker: Worker,
    deduct_month: string,
    amount: number,
    status: string,
    note: string,
    reject_reason: string | null = null,
  ) =>
    add('advance', {
      user_id: worker.id,
      user_name: worker.nickname,
      user_phone: worker.phone,
      amount,
      note,
      deduct_month,
      status,
      reject_reason,
      decided_by: status === 'pending' ? null : boss.id,
      idempotency_key: '',
      created_at: deduct_month === month ? at(days.at(-2)!, 1062) : at(`${lastMonth}-08`, 615),
    })
  advance(workers[3]!, lastMonth, 800, 'approved', '房租')
  advance(workers[0]!, lastMonth, 5000, 'rejected', '买摩托车', '超过一个月工资，先借一半吧')
  advance(workers[0]!, month, 500, 'approved', '孩子交学费')
  advance(workers[9]!, month, 700, 'pending', '老家修房子，月底前要交定金')
  advance(workers[6]!, month, 600, 'pending', '回家看病人')

  const allowance = (name: string, start_time: string, end_time: string, amount: number, enabled: number) =>
    add('allowance', { name, start_time, end_time, amount, enabled })
  // The end is earlier than the start because the night shift passes midnight.
  allowance('夜班补贴', '22:00', '06:00', 20, 1)
  allowance('高温补贴', '12:00', '15:00', 10, 0)
}

/** Wage statements. The last month's wait for approval; earlier ones are paid. */
export function seedWages({ db, factoryId, lastMonth, days, at }: Chronicle) {
  const books = { db, factoryId }
  // Months in the form YYYY-MM sort correctly as text. If the history begins in the last month,
  // the list is empty and nothing is settled.
  for (const month of monthsBetween(days[0]!, lastMonth).filter((each) => each < lastMonth)) {
    // The statements of March are created on 1 April at 9:00 and paid on 5 April at 18:00.
    const next = monthAfter(month)
    for (const statement of makeStatements(books, month, undefined, { created_at: at(`${next}-01`, 540) }))
      settle(books, statement, { status: 'paid', is_confirmed: 1, paid_at: at(`${next}-05`, 1080) })
  }
  // Minute 0 of the first can't lie in the future, even if the demonstration starts on that day
  // just after midnight.
  makeStatements(books, lastMonth, undefined, { created_at: at(`${today().slice(0, 7)}-01`, 0) })
}
