import type { Ask } from '../../../api'
import { fenOf, monthAsked, sum, without } from '../../../fields'
import { type Books, groupBy, ownRows, yuanOf } from '../base/shared'
import { labourOf, factoryBook, profitOf } from '../books/factoryBook'
import { wagesInSight } from '../people/members'
import { monthSpan, percentOf } from './reporting'

/** Other income of people whom no statement of the month pays yet. */
export function incomeBesidePayroll(books: Books, month: string) {
  const paid = new Set(ownRows(books, 'salary', { salary_month: month }).map(({ user_id }) => user_id))
  const waiting = ownRows(books, 'other_income', { month }).filter(({ user_id }) => !paid.has(user_id))
  return sum(waiting, ({ amount }) => fenOf(amount))
}

/** Who cost how much in wages, the most first. An advance counts as a part that was paid before. */
export function wagesByPerson(books: Books, month: string, labour = labourOf(books, month)) {
  const statements = new Map(
    ownRows(books, 'salary', { salary_month: month }).map((row) => [row.user_id, row.status]),
  )
  const groups = new Map(ownRows(books, 'group').map(({ id, name }) => [id, name]))
  return labour
    .filter(({ fen }) => fen)
    .sort((one, other) => other.fen - one.fen)
    .map(({ person, pay, fen }) => ({
      fen,
      id: person.id,
      name: person.nickname,
      group_name: groups.get(person.group_id ?? 0) ?? '未分组',
      actual_salary: yuanOf(fen),
      borrow_deduct: pay.borrow_deduct,
      work_days: pay.work_days,
      other_income: pay.other_income,
      salary_month: month,
      status: statements.get(person.id) === 'paid' ? 'paid' : 'unpaid',
      /** A statement holds all of it; until then its parts are told apart. */
      isStated: statements.has(person.id),
    }))
}

/** What the month's work costs in wages, and who gets them. */
export function salaryReport(ask: Ask) {
  const month = monthAsked(ask.query)
  const { start, end } = monthSpan(month)
  const people = wagesByPerson(ask, month)
  const total = (rows: typeof people) => sum(rows, ({ fen }) => fen)
  const { revenue } = profitOf(factoryBook(ask, start, end, ['sale', 'noted_payment']))
  const wages = wagesInSight(ask)
  const hasStatements = ownRows(ask, 'salary', { salary_month: month }).length > 0
  return {
    total_salary: yuanOf(total(people)),
    paid: yuanOf(total(people.filter(({ status }) => status === 'paid'))),
    unpaid: yuanOf(total(people.filter(({ status }) => status !== 'paid'))),
    other_income: yuanOf(sum(people, ({ other_income }) => fenOf(other_income))),
    total_revenue: yuanOf(revenue),
    salary_ratio: percentOf(total(people), revenue),
    by_group: [...groupBy(people, ({ group_name }) => group_name)]
      .map(([group_name, rows]) => ({ group_name, total_salary: yuanOf(total(rows)) }))
      .sort((one, other) => other.total_salary - one.total_salary),
    /** Who earned how much is told only to those who may know. */
    detail_list: people.filter(({ id }) => wages.has(id)).map((person) => without(person, 'fen', 'isStated')),
    needs_salary_regen: hasStatements && incomeBesidePayroll(ask, month) > 0,
  }
}
