import type { Account } from '../../../accounts'
import type { Ask } from '../../../api'
import { daysOfMonth, today } from '../../../clock'
import { fenOf, monthAsked, sum, wholeFen, without } from '../../../fields'
import { type Books, ownRows, yuanOf } from '../base/shared'
import { labourOf, factoryBook, profitOf } from '../books/factoryBook'
import { EARNED } from '../pay/monthPay'
import { personOf } from '../pay/payLines'
import { linesPaid, teamOfWage } from '../pay/statements'
import { borneElsewhere } from '../people/secondments'
import { READS_WAGES } from '../../../permissions'
import { teamsWithin, peopleWithVisibleWages } from '../base/managedPeople'
import { monthSpan, percentOf } from './reporting'

/** Other income of people whom no statement of the month pays yet. */
export function incomeBesidePayroll(books: Books, month: string) {
  const paid = new Set(ownRows(books, 'salary', { salary_month: month }).map(({ user_id }) => user_id))
  const waiting = ownRows(books, 'other_income', { month }).filter(({ user_id }) => !paid.has(user_id))
  return sum(waiting, ({ amount }) => fenOf(amount))
}

const NO_TEAM = '未分组'

/** What other teams bear of a month's wage, because somebody was lent to them at their cost. */
function borneByOthers(books: Books, month: string, person: Account) {
  const lent = ownRows(books, 'secondment', { user_id: person.id })
  const teams = new Map<number, number>()
  if (!lent.length) return teams
  const calendar = daysOfMonth(month)
  for (const { kind, day: earned, from = '', fen, ahead = 0 } of linesPaid(books, person)(month)) {
    if (!EARNED.includes(kind)) continue
    // A salary is earned by the day, whichever line of the month it stands in.
    const days =
      kind === 'month' ? calendar.filter((day) => from <= day && day <= earned && day <= today()) : [earned]
    for (const day of days) {
      const borne = borneElsewhere(lent, day)
      if (borne)
        teams.set(borne.team, (teams.get(borne.team) ?? 0) + ((fen - ahead) / days.length) * borne.part)
    }
  }
  return teams
}

/**
 * Who cost how much in wages, and what each of them gets, the most first. An advance is a part of the cost that was paid
 * before, so nobody gets it again.
 */
export function wagesByPerson(books: Books, month: string, labour = labourOf(books, month)) {
  const statements = new Map(
    ownRows(books, 'salary', { salary_month: month }).map((row) => [row.user_id, row]),
  )
  const teamOf = teamOfWage(books, month)
  return labour
    .filter(({ fen }) => fen)
    .sort((one, other) => fenOf(other.pay.net_amount) - fenOf(one.pay.net_amount) || other.fen - one.fen)
    .map(({ person, pay, ahead, fen }) => ({
      fen,
      netFen: fenOf(pay.net_amount),
      /** What of it is for days that are still to come, and cost nothing so far. */
      ahead,
      id: person.id,
      name: person.nickname,
      group_name: teamOf(person).name ?? NO_TEAM,
      total_salary: yuanOf(fen),
      actual_salary: pay.net_amount,
      borrow_deduct: pay.borrow_deduct,
      work_days: pay.work_days,
      other_income: pay.other_income,
      salary_month: month,
      status: statements.get(person.id)?.status === 'paid' ? 'paid' : 'unpaid',
      /** A statement holds all of it; until then its parts are told apart. */
      isStated: statements.has(person.id),
    }))
}

/** What each team costs: those who belong to it, and what it bears of others who were lent to it. */
function costByTeam(
  books: Books,
  month: string,
  people: ReturnType<typeof wagesByPerson>,
  shown?: Set<number>,
) {
  const names = new Map(ownRows(books, 'group').map(({ id, name }) => [id, name]))
  const told = shown && new Set([...shown].map((id) => names.get(id)))
  const costs = new Map<string, number>()
  const add = (team: string, fen: number) => costs.set(team, (costs.get(team) ?? 0) + fen)
  for (const { id, group_name, fen } of people) {
    add(group_name, fen)
    for (const [team, borne] of borneByOthers(books, month, personOf(books, id))) {
      add(group_name, -wholeFen(borne))
      add(names.get(team) ?? NO_TEAM, wholeFen(borne))
    }
  }
  return [...costs]
    .map(([group_name, fen]) => ({ group_name, total_salary: yuanOf(fen) }))
    .filter(({ group_name, total_salary }) => total_salary && (!told || told.has(group_name)))
    .sort((one, other) => other.total_salary - one.total_salary)
}

/** What the month's work costs in wages, and who gets them. */
export function salaryReport(ask: Ask) {
  const month = monthAsked(ask.query)
  const { start, end } = monthSpan(month)
  const wages = peopleWithVisibleWages(ask)
  // Whoever may look into the wages of some teams learns what these cost, and not what the factory takes in.
  const teams = ask.may('reports-center.view') ? undefined : teamsWithin(ask, READS_WAGES)
  const everybody = wagesByPerson(ask, month)
  const people = everybody.filter(({ id }) => !teams || wages.has(id))
  const cost = sum(people, ({ fen }) => fen)
  const due = (rows: typeof people) => yuanOf(sum(rows, ({ netFen }) => netFen))
  const { revenue } = profitOf(factoryBook(ask, start, end, ['sale', 'sale_return', 'noted_payment']))
  const hasStatements = ownRows(ask, 'salary', { salary_month: month }).length > 0
  return {
    total_salary: yuanOf(cost),
    paid: due(people.filter(({ status }) => status === 'paid')),
    unpaid: due(people.filter(({ status }) => status !== 'paid')),
    advances: yuanOf(sum(people, ({ borrow_deduct }) => fenOf(borrow_deduct))),
    salary_ahead: yuanOf(sum(people, ({ ahead }) => ahead)),
    other_income: yuanOf(sum(people, ({ other_income }) => fenOf(other_income))),
    total_revenue: teams ? undefined : yuanOf(revenue),
    salary_ratio: teams ? undefined : percentOf(cost, revenue),
    by_group: costByTeam(ask, month, everybody, teams),
    /** Who earned how much is told only to those who may know. */
    detail_list: people
      .filter(({ id }) => wages.has(id))
      .map((person) => without(person, 'fen', 'netFen', 'ahead', 'isStated')),
    needs_salary_regen: hasStatements && incomeBesidePayroll(ask, month) > 0,
  }
}
