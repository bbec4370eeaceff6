import type { Account } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import { daysOfMonth, today } from '../../../clock'
import { fenOf, requestedMonth, sum, wholeFen, without } from '../../../fields'
import { type Books, ownRows, yuanOf } from '../base/shared'
import { wageCostsOf, factoryBook, profitOf } from '../books/factoryBook'
import { EARNED } from '../pay/monthPay'
import { personOf } from '../pay/payLines'
import { linesPaid, teamOfWage } from '../pay/statements'
import { otherCostBearer } from '../people/secondments'
import { READS_WAGES } from '../../../permissions'
import { teamsWithin, peopleWithVisibleWages } from '../base/managedPeople'
import { monthSpan, percentOf } from './reporting'

/** The part of a month's wage costs that is extra income of people without a statement yet, in fen. */
export function extraIncomeWithoutStatement(books: Books, month: string) {
  const paid = new Set(ownRows(books, 'salary', { salary_month: month }).map(({ user_id }) => user_id))
  const waiting = ownRows(books, 'other_income', { month }).filter(({ user_id }) => !paid.has(user_id))
  return sum(waiting, ({ amount }) => fenOf(amount))
}

const NO_TEAM = '未分组'

/** The part of a person's monthly wages that other teams bear because of secondments, by team. */
function borneByOthers(books: Books, month: string, person: Account) {
  const lent = ownRows(books, 'secondment', { user_id: person.id })
  const teams = new Map<number, number>()
  if (!lent.length) return teams
  const calendar = daysOfMonth(month)
  for (const { kind, day: earned, from = '', fen, ahead = 0 } of linesPaid(books, person)(month)) {
    if (!EARNED.includes(kind)) continue
    // A salary is earned evenly over its days.
    const days =
      kind === 'month' ? calendar.filter((day) => from <= day && day <= earned && day <= today()) : [earned]
    for (const day of days) {
      const borne = otherCostBearer(lent, day)
      if (borne)
        teams.set(borne.team, (teams.get(borne.team) ?? 0) + ((fen - ahead) / days.length) * borne.part)
    }
  }
  return teams
}

/**
 * Wage costs and net pay by person, highest net pay first. Costs include advances, which have already been
 * paid out.
 */
export function wagesByPerson(books: Books, month: string, labour = wageCostsOf(books, month)) {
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
      /** The part of `netFen` for days still to come. `fen` doesn't contain it. */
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
      /** Whether the person has a statement, which covers all parts of his pay. */
      hasStatement: statements.has(person.id),
    }))
}

/** Wage costs by team. Teams that bear the wages of seconded people are charged for them. */
function costByTeam(
  books: Books,
  month: string,
  people: ReturnType<typeof wagesByPerson>,
  shown?: Set<number>,
) {
  const names = new Map(ownRows(books, 'group').map(({ id, name }) => [id, name]))
  const shownNames = shown && new Set([...shown].map((id) => names.get(id)))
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
    .filter(({ group_name, total_salary }) => total_salary && (!shownNames || shownNames.has(group_name)))
    .sort((one, other) => other.total_salary - one.total_salary)
}

/** Wage costs of a month, by team and by person. */
export function salaryReport(request: ApiRequest) {
  const month = requestedMonth(request.query)
  const { start, end } = monthSpan(month)
  const wages = peopleWithVisibleWages(request)
  // People who may see the wages of some teams get the costs of those teams, but not the factory's revenue.
  const teams = request.may('reports-center.view') ? undefined : teamsWithin(request, READS_WAGES)
  const everybody = wagesByPerson(request, month)
  const people = everybody.filter(({ id }) => !teams || wages.has(id))
  const cost = sum(people, ({ fen }) => fen)
  const due = (rows: typeof people) => yuanOf(sum(rows, ({ netFen }) => netFen))
  const { revenue } = profitOf(factoryBook(request, start, end, ['sale', 'sale_return', 'noted_payment']))
  const hasStatements = ownRows(request, 'salary', { salary_month: month }).length > 0
  return {
    total_salary: yuanOf(cost),
    paid: due(people.filter(({ status }) => status === 'paid')),
    unpaid: due(people.filter(({ status }) => status !== 'paid')),
    advances: yuanOf(sum(people, ({ borrow_deduct }) => fenOf(borrow_deduct))),
    salary_ahead: yuanOf(sum(people, ({ ahead }) => ahead)),
    other_income: yuanOf(sum(people, ({ other_income }) => fenOf(other_income))),
    total_revenue: teams ? undefined : yuanOf(revenue),
    salary_ratio: teams ? undefined : percentOf(cost, revenue),
    by_group: costByTeam(request, month, everybody, teams),
    /** Only people whose wages the user may see. */
    detail_list: people
      .filter(({ id }) => wages.has(id))
      .map((person) => without(person, 'fen', 'netFen', 'ahead', 'hasStatement')),
    needs_salary_regen: hasStatements && extraIncomeWithoutStatement(request, month) > 0,
  }
}
