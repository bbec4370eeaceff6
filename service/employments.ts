import type { FactoryHistoryEntry, WorkSkill } from '../src/core/model/independent'
import type { ExitRecord, ExitType, NewExit } from '../src/core/model/people/staff'
import type { Account, FactoryRole } from './accounts'
import { addDays, monthAfter, monthOf, today } from './clock'
import { since } from './conditions'
import type { Database, StoredForm, AllFields } from './database'
import { fenOf, number, plainText, sum, text, roundQuantity } from './fields'

declare module './database' {
  interface Kinds {
    exit: StoredForm<NewExit & Omit<ExitRecord, 'id' | ExitAlias>, Exit>
    reward: Reward
  }
}

/** Names that other responses use for the person, the day and the reason. */
type ExitAlias = 'worker_id' | 'user_name' | 'exit_date' | 'remark'

/** The end of a person's membership in a factory, with the personal data that the factory still needs. */
interface Exit {
  factory_id: number
  user_id: number
  worker_name: string
  phone: string | null
  factory_role: FactoryRole | null
  group_id: number | null
  /** The person's last wage tier. */
  tier_id?: number | null
  joined_at?: string | null
  date: string
  type: ExitType
  reason: string
  /** "left", or "reemployed" after the person was hired again. */
  status: string
  position?: string
}
interface Output {
  product_name: string
  quantity: number
  unit: string
  quality: string
  work_date: string
}
interface Reward {
  user_id: number
  type: 'reward' | 'penalty'
  description: string
  date: string
}

/** Returns a function that says whether the person was employed by any factory on a given day. */
export function daysInFactories(db: Database, { id, factory_id, joined_at }: Account) {
  const periods = db.find('exit', { user_id: id }).map(({ joined_at: from, date }) => ({ from, date }))
  if (factory_id) periods.push({ from: joined_at ?? null, date: '9999' })
  return (day: string) => periods.some(({ from, date }) => text(from).slice(0, 10) <= day && day <= date)
}

/**
 * The months for which factories may owe the person wages, each with the factory's id; some occur repeatedly.
 * Besides the months of employment, these are the month after it, which pays work that was reported late, the
 * months that pay work priced even later, and all months with a salary statement.
 */
export function monthsInFactories(db: Database, { id, factory_id, joined_at }: Account) {
  const periods = db.find('exit', { user_id: id }).map((exit) => ({
    factoryId: exit.factory_id,
    from: exit.joined_at ?? exit.date,
    until: monthAfter(monthOf(exit.date)),
  }))
  const now = monthAfter(monthOf(today()))
  if (factory_id) periods.push({ factoryId: factory_id, from: joined_at ?? today(), until: now })
  const employed = periods.flatMap(({ factoryId, from, until }) => {
    const months = [monthOf(from)]
    while (months.at(-1)! < until && months.at(-1)! < now) months.push(monthAfter(months.at(-1)!))
    return months.map((month) => ({ factoryId, month }))
  })
  const pricedLater = periods.flatMap(({ factoryId, until }) =>
    db
      .find('output', { user_id: id, factory_id: factoryId, salary_month: since(monthAfter(until)) })
      .map(({ salary_month: month }) => ({ factoryId, month })),
  )
  const statements = db.find('salary', { user_id: id })
  return [
    ...employed,
    ...pricedLater,
    ...statements.map((row) => ({ factoryId: Number(row.factory_id), month: row.salary_month })),
  ]
}

/** Total quantities by name and unit, the largest first. */
function outputBy(output: Output[], nameOf: (made: Output) => string) {
  const rows = new Map<string, { name: string; quantity: number; unit: string }>()
  for (const made of output) {
    const key = `${nameOf(made)} ${made.unit}`
    const quantity = roundQuantity((rows.get(key)?.quantity ?? 0) + made.quantity)
    rows.set(key, { name: nameOf(made), quantity, unit: made.unit })
  }
  return [...rows.values()].sort((a, b) => b.quantity - a.quantity)
}

/** The number of days without Sundays, both ends included. */
function workingDays(from: string, to: string) {
  let days = 0
  for (let day = from; day <= to; day = addDays(day, 1))
    if (new Date(`${day}T12:00:00`).getDay() !== 0) days++
  return days
}

/** The work orders that a person has completed, in one factory or in all. */
export const ordersDone = (db: Database, userId: number, factoryId?: number) =>
  db
    .find('dispatch_order', { assignee_id: userId, status: 'completed' })
    .filter((order) => !factoryId || order.factory_id === factoryId)

type PastEmployment = AllFields<FactoryHistoryEntry> & { days: number; orders: number }

/** A person's work and wages in factories that he has left, the latest first. */
export function pastEmployments(db: Database, userId: number): PastEmployment[] {
  const employments = db.find('exit', { user_id: userId }).map((exit) => {
    const inFactory = { user_id: userId, factory_id: exit.factory_id }
    const [start, end] = [text(exit.joined_at).slice(0, 10) || exit.date, exit.date]
    const within = (day: string) => day >= start && day <= end
    const output = db.find('output', inFactory).filter(({ work_date }) => within(work_date))
    const present = db
      .find('attendance', inFactory)
      .filter(({ punch_date, status }) => within(punch_date) && status !== 'absent')
    // As in salary statements: days on which he clocked in or reported output.
    const worked = new Set([
      ...present.map(({ punch_date }) => punch_date),
      ...output.map(({ work_date }) => work_date),
    ]).size
    const salaries = db
      .find('salary', inFactory)
      .filter(({ salary_month: month }) => month >= start.slice(0, 7) && month <= end.slice(0, 7))
      .map(({ total_amount }) => fenOf(total_amount))
    const rewards = db.find('reward', inFactory).filter(({ date }) => within(date))
    const total = sum(salaries, (fen) => fen)
    const [largest] = outputBy(output, () => '')
    return {
      exit_id: exit.id,
      factory_name: plainText(db.get('factory', exit.factory_id)?.name),
      start_date: start,
      end_date: end,
      position: exit.position ?? null,
      days: worked,
      orders: ordersDone(db, userId, exit.factory_id).length,
      total_output: largest?.quantity ?? 0,
      output_unit: largest?.unit ?? '件',
      attendance_rate: Math.min(100, Math.round((worked / (workingDays(start, end) || 1)) * 100)),
      monthly_avg_salary: salaries.length ? Math.round(total / salaries.length) / 100 : 0,
      products: outputBy(output, ({ product_name }) => product_name),
      yearly_output: outputBy(output, ({ work_date }) => work_date.slice(0, 4))
        .map(({ name, ...made }) => ({ year: number(name), ...made }))
        .sort((a, b) => b.year - a.year),
      rewards: rewards.map(({ type, description, date }) => ({ type, description, date })),
      reward_count: rewards.filter(({ type }) => type === 'reward').length,
      penalty_count: rewards.filter(({ type }) => type !== 'reward').length,
      salary_summary: salaries.length
        ? {
            total: total / 100,
            max_monthly: Math.max(...salaries) / 100,
            min_monthly: Math.min(...salaries) / 100,
            work_months: salaries.length,
          }
        : null,
    }
  })
  return employments.reverse()
}

/**
 * The products that a person has made in factories, with total quantity and the percentage of good quality.
 */
export function skillsOf(db: Database, userId: number): WorkSkill[] {
  const output = db.find('output', { user_id: userId })
  return outputBy(output, ({ product_name }) => product_name).map(({ name, quantity, unit }) => {
    const made = output.filter((each) => each.product_name === name && each.unit === unit)
    const good = sum(made, (each) => (each.quality === 'good' ? each.quantity : 0))
    return {
      skill_name: name,
      total_output: quantity,
      unit,
      quality_rate: Math.round((good / quantity) * 1000) / 10,
    }
  })
}
