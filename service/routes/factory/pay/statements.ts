import type { Account } from '../../../accounts'
import type { Ask } from '../../../api'
import type { Fields, Row } from '../../../database'
import { isMonth, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { type Group, tiersOn } from '../people/members'
import { type Advance, type MonthPay, monthPays, peopleOf } from './monthPay'
import { isSettled } from './payMonths'
import { type Books, byId, ownRows, readsWages } from '../base/shared'

/** One person's wages of one month. Its figures follow the work until they are approved. */
export interface Salary extends Fields {
  user_id: number
  name: string
  salary_month: string
  status: string
  locked?: number
  paid_at: string | null
  rate_snapshot: object
}

/** A worker sees his own statements, those who read wages see all. */
export const salaryVisible = (ask: Ask, { user_id }: { user_id: number }) =>
  user_id === ask.user.id || readsWages(ask)

export const needMonth = (value: unknown) => (isMonth(text(value)) ? text(value) : refuse('月份不正确'))

/** The tier and the one rate that a person is paid by. */
export function rateSnapshot(books: Books) {
  const tierOf = tiersOn(books)
  const tiers = byId(ownRows<{ tier_name: string; piece_rate: number }>(books, 'tier'))
  return ({ id, salary_type, daily_salary, monthly_salary, hourly_rate }: Account) => {
    const tier = tiers.get(tierOf.get(id) ?? 0)
    return {
      tier_id: tier?.id ?? null,
      tier_name: tier?.tier_name ?? null,
      salary_type,
      ...(salary_type === 'piece' && tier?.piece_rate ? { piece_rate: tier.piece_rate } : {}),
      ...(salary_type === 'daily' ? { daily_wage: daily_salary } : {}),
      ...(salary_type === 'monthly' ? { monthly_salary } : {}),
      ...(salary_type === 'hourly' ? { hourly_rate } : {}),
    }
  }
}

/** The same figures under the names that older and newer screens read. */
const figuresOf = (pay: MonthPay) => ({
  ...pay,
  production_amount: pay.piece_amount,
  production_salary: pay.piece_amount,
  base_salary: pay.base_amount,
  bonus_amount: pay.other_income,
  bonus: pay.other_income,
  deduct_amount: Math.round((pay.borrow_deduct + pay.attendance_fine) * 100) / 100,
  deduction_breakdown: { borrow: pay.borrow_deduct, attendance_fine: pay.attendance_fine },
})
export type Statement = Row<Salary> & ReturnType<typeof figuresOf>

/** Statements as they stand: settled ones keep their figures, the others are worked out anew. */
export function statementView(books: Books) {
  let payOf: ReturnType<typeof monthPays> | undefined
  return (row: Row<Salary>): Statement => {
    if (isSettled(row)) return row as Statement
    const person = books.db.get('account', row.user_id) as Account | undefined
    payOf ??= monthPays(books)
    return { ...row, ...(person && figuresOf(payOf(person, row.salary_month))) } as Statement
  }
}

/** From now on the figures of a statement stand. */
export function settle(books: Books, row: Row<Salary>, changes: Partial<Salary>) {
  deductAdvances(books, row)
  return books.db.change<Salary>('salary', row.id, { ...statementView(books)(row), ...changes })
}

/** What everybody gets for a month, by their statements, or worked out where there are none yet. */
export function wagesOf(books: Books, month: string) {
  const statements = new Map(
    ownRows<Salary>(books, 'salary', { salary_month: month }).map((row) => [row.user_id, row]),
  )
  const payOf = monthPays(books)
  return (person: Account) => {
    const statement = statements.get(person.id)
    return statement && isSettled(statement) ? (statement as Statement) : figuresOf(payOf(person, month))
  }
}

/** Makes the statements of a month for everybody who has something to get, or to give back, and has none yet. */
export function makeStatements(books: Books, month: string, more: Fields = {}) {
  const { db, factoryId } = books
  const known = new Set(
    ownRows<Salary>(books, 'salary', { salary_month: month }).map(({ user_id }) => user_id),
  )
  const payOf = monthPays(books)
  const snapshotOf = rateSnapshot(books)
  const groups = byId(ownRows<Group>(books, 'group'))
  const made = peopleOf(books, month).flatMap((person) => {
    const pay = payOf(person, month)
    if (known.has(person.id) || (!pay.total_amount && !pay.net_amount)) return []
    const statement = {
      factory_id: factoryId,
      user_id: person.id,
      name: person.nickname,
      phone: person.phone,
      salary_month: month,
      group_name: groups.get(person.group_id ?? 0)?.name ?? null,
      salary_type: person.salary_type,
      rate_snapshot: snapshotOf(person),
      is_confirmed: 0,
      paid_at: null,
      status: 'calculated',
      ...figuresOf(pay),
      ...more,
    }
    return db.insert<Salary>('salary', statement)
  })
  for (const statement of made) deductAdvances(books, statement)
  return made
}

function deductAdvances(books: Books, { user_id, salary_month: deduct_month }: Salary) {
  const wanted = { user_id, deduct_month, status: 'approved' }
  for (const { id } of ownRows<Advance>(books, 'borrowing_request', wanted))
    books.db.change<Advance>('borrowing_request', id, { status: 'deducted' })
}
