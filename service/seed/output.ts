import { today } from '../clock'
import { fenOf, sum } from '../fields'
import type { OutputRecord } from '../routes/factory/output'
import { isWeighed } from '../routes/factory/prices'
import { timesPrice, yuanOf } from '../routes/factory/shared'
import type { Chronicle } from './chronicle'
import type { SeededProduct } from './goods'
import type { Worker } from './people'

/** Who came to work on each day, and what they made. */
export function seedOutput(
  { keep, between, days, at, past, byNow }: Chronicle,
  workers: Worker[],
  products: SeededProduct[],
) {
  const output: OutputRecord[] = []
  const attendance: { user_id: number; punch_date: string }[] = []
  for (const day of days)
    for (const [place, worker] of workers.entries()) {
      if (between(1, 30) === 1) continue
      const late = between(1, 25) === 1 ? between(6, 25) : 0
      const arrival = byNow(day, 480 + (late || -between(1, 15)))
      const punches = {
        user_id: worker.id,
        username: worker.nickname,
        punch_date: day,
        punch_in: at(day, arrival).slice(11),
        punch_out: past(day, 1080) ? at(day, 1050 + between(0, 30)).slice(11) : null,
        status: late ? 'late' : 'normal',
        late_minutes: late,
        early_minutes: 0,
        fine_amount: 0,
        created_at: at(day, arrival),
      }
      attendance.push(keep('attendance', punches))
      for (const [half, minutes] of [byNow(day, 690 + between(0, 25)), 1020 + between(0, 25)].entries()) {
        if (!past(day, minutes)) continue
        // What is made today counts in one unit, so that the day has one total.
        const made = day === today() ? products.filter(({ unit }) => unit === '个') : products
        const product = made[(place + half * 4 + between(0, 1) * 4) % made.length]!
        const quantity = Math.round((product.daily * between(42, 58)) / 100)
        const unit_price = Math.round(product.unit_price * worker.tier.factor * 1000) / 1000
        const defective = between(1, 60) === 1
        const record = {
          user_id: worker.id,
          user_name: worker.nickname,
          group_id: worker.group_id,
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
          created_at: at(day, minutes),
        }
        output.push(keep('output', record))
      }
    }
  return { output, attendance }
}

/** Last month's wages: what was made, priced and added up. */
export function seedWages(
  { keep, lastMonth, at }: Chronicle,
  workers: Worker[],
  { output, attendance }: ReturnType<typeof seedOutput>,
) {
  for (const { id, nickname, phone, team, tier } of workers) {
    const month = output.filter((record) => record.user_id === id && record.work_date.startsWith(lastMonth))
    const piece = sum(month, ({ amount }) => fenOf(amount))
    keep('salary', {
      user_id: id,
      name: nickname,
      phone,
      salary_month: lastMonth,
      group_name: team.name,
      salary_type: 'piece',
      work_days: attendance.filter(
        ({ user_id, punch_date }) => user_id === id && punch_date.startsWith(lastMonth),
      ).length,
      total_quantity: sum(month, ({ quantity }) => quantity),
      piece_amount: yuanOf(piece),
      production_amount: yuanOf(piece),
      base_salary: 0,
      base_amount: 0,
      bonus: 0,
      bonus_amount: 0,
      other_income: 0,
      deduct_amount: 0,
      borrow_deduct: 0,
      attendance_fine: 0,
      total_amount: yuanOf(piece),
      net_amount: yuanOf(piece),
      rate_snapshot: { tier_id: tier.id, tier_name: tier.tier_name },
      is_confirmed: 0,
      paid_at: null,
      status: 'calculated',
      created_at: at(`${today().slice(0, 7)}-01`, 0),
    })
  }
}
