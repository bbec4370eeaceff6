/*
 * Builds a finished job history for one worker: the factory, eight months of attendance, output
 * and paid wages, a few rewards and penalties, and his exit. Rows are inserted directly with their
 * past dates. Each month collects its pay lines while the output is stored, and those lines then
 * feed both the salary figures and the stored paid lines.
 */
import type { Account } from '../accounts'
import { addDays, daysOfMonth, lastMonths, monthAfter, today } from '../clock'
import { anyKind, type Database } from '../database'
import { fenOf } from '../fields'
import type { PayLine } from '../routes/factory/pay/lines'
import { monthFigures } from '../routes/factory/pay/monthPay'
import { timesPrice } from '../routes/factory/base/shared'
import { seededNumbers } from './steadyNumbers'

const PRODUCTS = [
  { product_name: '冲压垫片', unit: '件', unit_price: 0.18, daily: 1150 },
  { product_name: '铰链组装', unit: '件', unit_price: 0.62, daily: 340 },
]

/** The factory that the worker left to work independently, with eight months of his output and wages there. */
export function seedPastFactory(db: Database, worker: Account, firstOwnMonth: string) {
  const factory = db.insert('factory', {
    name: '永发五金制品厂',
    created_at: `${addDays(today(), -1500)} 09:00:00`,
  })
  const membership = { user_id: worker.id, factory_id: factory.id }
  const between = seededNumbers(20250101)
  // The last day before the worker's first independent month. For 2027-04 this is 2027-03-31, and
  // the month of that day is handed on as the end of the eight months.
  const end = addDays(`${firstOwnMonth}-01`, -1)
  const months = lastMonths(8, end.slice(0, 7))

  for (const month of months) {
    const lines: PayLine[] = []
    for (const work_date of daysOfMonth(month)) {
      // A date without a time would be read as UTC and could give the wrong weekday in local time,
      // so noon is added. Sundays are free, and so is about one working day in 22.
      if (new Date(`${work_date}T12:00:00`).getDay() === 0 || between(1, 22) === 1) continue
      // The daily quantity is only needed for the calculation and is split off so that it isn't
      // stored with the output.
      const { daily, ...product } = PRODUCTS[between(0, 1)]!
      // Between 85 and 115 percent of a usual day: 340 with a draw of 90 gives 306.
      const quantity = Math.round((daily * between(85, 115)) / 100)
      const amount = timesPrice(quantity, product.unit_price)
      const quality = between(1, 30) === 1 ? 'defective' : 'good'
      const created_at = `${work_date} 17:30:00`
      const price = { unit_price: product.unit_price, weight_factor: 0, rate_unit: product.unit, quality }
      const made = { ...product, ...price, quantity, amount, work_date, salary_month: month, created_at }
      const { id } = db.insert(anyKind('output'), { ...membership, ...made })
      db.insert(anyKind('attendance'), { ...membership, punch_date: work_date, status: 'normal', created_at })
      const { product_name: name, unit } = product
      // The line points back to its output row through source, and holds the amount in fen where
      // the row holds yuan.
      lines.push({
        kind: 'piece',
        day: work_date,
        fen: fenOf(amount),
        source: id,
        name,
        quantity,
        unit,
        price,
      })
    }
    const rules = { fullDays: 0, bonus: 0 }
    // One line is made per day worked, so the days have no duplicates. The same object goes into
    // the figures and the paid lines below, which keeps them in agreement.
    const whole = { days: lines.map(({ day }) => day), lines, carried: 0, overpaid: 0, rules }
    // Wages are paid on the 15th of the following month, so the last payment comes after the exit.
    const paid_at = `${monthAfter(month)}-15 10:00:00`
    const statement = { salary_month: month, status: 'paid', paid_at, created_at: paid_at }
    db.insert(anyKind('salary'), { ...membership, ...statement, ...monthFigures(whole, month) })
    db.insert('paid_lines', { ...membership, salary_month: month, ...whole })
  }

  const [first, last] = [`${months[0]}-01`, end]
  // The indexes rely on the eight months above, and the days chosen exist in every month.
  const rewards = [
    { type: 'reward' as const, description: '季度产量第一', date: `${months[2]}-28` },
    { type: 'penalty' as const, description: '未戴护目镜', date: `${months[4]}-12` },
    { type: 'reward' as const, description: '全年无安全事故', date: `${months[6]}-26` },
  ]
  for (const reward of rewards) db.insert('reward', { ...membership, ...reward })
  db.insert('exit', {
    ...membership,
    worker_name: worker.nickname,
    phone: worker.phone,
    factory_role: 'worker',
    group_id: null,
    position: '冲压工',
    joined_at: `${first} 08:00:00`,
    type: 'exit',
    date: last,
    reason: '回家乡工作',
    status: 'left',
  })
}
