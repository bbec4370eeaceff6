import type { RateSnapshot, SalaryStatement, LatePay } from '../../../../src/core/model/pay/wages'
import type { Account } from '../../../accounts'
import { lastDayOf, monthOf, today } from '../../../clock'
import type { StoredForm, Row, AllFields } from '../../../database'
import { fenOf, isMonth, sum, text, without } from '../../../fields'
import { refuse } from '../../../refusal'
import { homeTeams } from '../base/teams'
import { memberTerms, tiersOn } from '../base/members'
import { type MonthFigures, monthFigures } from './monthPay'
import type { PayLine } from './lines'
import { payLines, peopleToPay, personOf } from './payLines'
import {
  isMonthClosed,
  isSettled,
  nextUnsettledMonth,
  noteLateChange,
  storedLines,
  storedLinesSince,
  payingMonth,
} from './payMonths'
import { type Books, byId, ownRows, yuanOf } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    salary: StoredForm<Omit<SalaryStatement, 'id'>, Salary>
  }
}

/** One person's wage statement of a month. Its figures are recalculated until it is settled. */
export type Salary = MonthFigures & {
  user_id: number
  name: string
  phone: string | null
  salary_month: string
  status: string
  locked: 0 | 1
  is_confirmed: 0 | 1
  approved_at?: string | null
  paid_at: string | null
  rate_snapshot: Rates
  /** The team that the wages belong to, even if the person has moved since. */
  group_id: number | null
  group_name: string | null
  salary_type: string
  factory_id?: number
  /** Set if only the total is known, not its lines. */
  only_total?: boolean
}

/** The wage tier and rate that applied to the person. */
type Rates = AllFields<RateSnapshot> & { tier_id: number | null }

/** Parses a month (YYYY-MM), or refuses the request. */
export const needMonth = (value: unknown) => (isMonth(text(value)) ? text(value) : refuse('月份不正确'))

/**
 * Returns a function that gives a person's tier and rate at the end of the month, or today if that is
 * earlier.
 */
export function rateSnapshot(books: Books, month: string) {
  const day = [today(), lastDayOf(month)].sort()[0]!
  const tierOf = tiersOn(books, day)
  const tiers = byId(ownRows(books, 'tier'))
  return (person: Account): Rates => {
    const tier = tiers.get(tierOf.get(person.id) ?? 0)
    const { salary_type, daily_salary, monthly_salary, hourly_rate } = memberTerms(books, person)(day)
    return {
      tier_id: tier?.id ?? null,
      tier_name: tier?.tier_name ?? null,
      salary_type,
      // Piece prices depend on the product.
      piece_rate: undefined,
      daily_wage: salary_type === 'daily' ? daily_salary : undefined,
      monthly_salary: salary_type === 'monthly' ? monthly_salary : undefined,
      hourly_rate: salary_type === 'hourly' ? hourly_rate : undefined,
    }
  }
}

/** A settled statement with its stored details, or with its total only if there are none. */
function settledView(books: Books, row: Row<Salary>): Row<Salary> {
  if (Array.isArray(row.extras)) return row
  const paid = storedLines(books, row.user_id, row.salary_month)
  if (paid) return { ...row, ...monthFigures(paid, row.salary_month), salary_ahead: 0 }
  const nothing = monthFigures({ days: [], lines: [], carried: 0, overpaid: 0 }, row.salary_month)
  return { ...nothing, ...row, only_total: true }
}

/**
 * Returns a function that fills in a statement's figures and rates: the stored ones if it is settled,
 * otherwise current ones.
 */
export function statementView(books: Books) {
  let linesOf: ReturnType<typeof payLines> | undefined
  const ratesOf = new Map<string, ReturnType<typeof rateSnapshot>>()
  return (row: Row<Salary>): Row<Salary> => {
    if (isSettled(row)) return settledView(books, row)
    const { user_id, salary_month: month } = row
    linesOf ??= payLines(books)
    if (!ratesOf.has(month)) ratesOf.set(month, rateSnapshot(books, month))
    const person = personOf(books, user_id)
    return {
      ...row,
      rate_snapshot: ratesOf.get(month)!(person),
      ...monthFigures(linesOf(person, month), month),
    }
  }
}

/**
 * Returns a function that gives a person's wages of the month, from a settled statement or newly calculated.
 * With `userId`, reads only that person's data.
 */
export function wagesOf(books: Books, month: string, userId?: number) {
  const who = userId ? { user_id: userId } : {}
  const statements = new Map(
    ownRows(books, 'salary', { ...who, salary_month: month }).map((row) => [row.user_id, row]),
  )
  const linesOf = payLines(books, userId)
  return (person: Account) => {
    const statement = statements.get(person.id)
    if (statement && isSettled(statement)) return settledView(books, statement)
    return monthFigures(linesOf(person, month), month)
  }
}

/**
 * Earnings of a closed month that are paid with a later one, and that later month; undefined if there are
 * none or the month is still open.
 */
export function latePay(books: Books, person: Account, month: string): LatePay | undefined {
  if (!isMonthClosed(books, person.id, month)) return undefined
  const paying = payingMonth(books, person.id, month)
  const { lines } = payLines(books, person.id)(person, paying)
  const later = lines.filter(({ kind, day, fen }) => kind !== 'income' && fen > 0 && monthOf(day) === month)
  const amount = yuanOf(sum(later, ({ fen }) => fen))
  return amount ? { month: paying, amount } : undefined
}

/**
 * Returns a function that gives the pay lines of a month: those of the settled statement, or the current
 * ones. If only the total of a settled statement is known, it is returned as a single line.
 */
export function linesPaid(books: Books, person: Account) {
  const linesOf = payLines(books, person.id)
  return (month: string): PayLine[] => {
    const [statement] = ownRows(books, 'salary', { user_id: person.id, salary_month: month })
    if (!statement || !isSettled(statement)) return linesOf(person, month).lines
    const { lines } = storedLines(books, person.id, month) ?? {}
    const whole = { day: lastDayOf(month), fen: fenOf(statement.total_amount), name: '工资' }
    // Approved wages are owed in full, including days still to come.
    return lines?.map((line) => without(line, 'ahead')) ?? [{ ...whole, kind: 'piece', source: statement.id }]
  }
}

/** Records on the advances what these lines repay. With `isTaken` false, undoes that. */
function bookAdvances({ db }: Books, lines: PayLine[], isDeducted = true) {
  for (const { kind, source, fen } of lines) {
    const advance = kind === 'advance' && db.get('advance', source)
    if (!advance) continue
    const deducted_fen = (advance.deducted_fen ?? 0) + (isDeducted ? -fen : fen)
    const status = deducted_fen >= fenOf(advance.amount) ? 'deducted' : 'approved'
    db.change('advance', source, { deducted_fen, status })
  }
}

/** Marks approved advances as changed, so that devices reload the remaining amount. */
export function resyncAdvances({ db, factoryId }: Books, user_id: number) {
  for (const { id } of db.find('advance', { factory_id: factoryId, user_id, status: 'approved' }))
    db.change('advance', id, {})
}

/**
 * Makes the figures of a statement final, and records the advances that it repays. `changes` contains its new
 * status. If it's already settled, only `changes` are stored.
 */
export function settle(books: Books, row: Row<Salary>, changes: Partial<Salary>) {
  const { db, factoryId } = books
  if (isSettled(row)) return db.change('salary', row.id, changes)
  const { user_id, salary_month } = row
  const person = personOf(books, user_id)
  const month = payLines(books, user_id)(person, salary_month)
  const rate_snapshot = rateSnapshot(books, salary_month)(person)
  db.insert('paid_lines', { factory_id: factoryId, user_id, salary_month, ...month })
  bookAdvances(books, month.lines)
  resyncAdvances(books, user_id)
  // Approved wages are owed in full, including days still to come.
  const figures = monthFigures(month, salary_month)
  return db.change('salary', row.id, { ...figures, rate_snapshot, salary_ahead: 0, ...changes })
}

/**
 * Stores the given changes. If the statement isn't settled any more, its figures are calculated again; the
 * changes are refused if a later month has already corrected its pay.
 */
export function reopen(books: Books, row: Row<Salary>, changes: Partial<Salary>) {
  const next = books.db.change('salary', row.id, changes)
  const paid = !isSettled(next) && storedLines(books, row.user_id, row.salary_month)
  if (!paid) return next
  const isCorrection = ({ kind, day }: PayLine) =>
    ['arrears', 'overpaid'].includes(kind) && monthOf(day) === row.salary_month
  if (storedLinesSince(books, row.user_id, row.salary_month)?.some(({ lines }) => lines.some(isCorrection)))
    refuse('后面的工资单已补发或扣回过这个月的差额，不能再解锁')
  bookAdvances(books, paid.lines, false)
  resyncAdvances(books, row.user_id)
  books.db.remove('paid_lines', paid.id)
  return next
}

const statementsOf = (books: Books, month: string) => ownRows(books, 'salary', { salary_month: month })

/**
 * Returns a function that gives the team (id and name) of a person's wages: the one on the statement, or else
 * his regular team.
 */
export function teamOfWage(books: Books, month: string) {
  const statements = new Map(statementsOf(books, month).map((row) => [row.user_id, row]))
  const groups = byId(ownRows(books, 'group'))
  const homeOf = homeTeams(books)
  return (person: Account) => {
    const { group_id = homeOf(person), group_name = null } = statements.get(person.id) ?? {}
    return { id: group_id, name: groups.get(group_id ?? 0)?.name ?? group_name }
  }
}

/**
 * Creates the missing statements of a month, for everyone with wages or for one person, and returns the new
 * ones. Creates none if the month already has statements and all of them are settled.
 */
export function makeStatements(
  books: Books,
  month: string,
  userId?: number,
  more: Partial<Salary> & { created_at?: string } = {},
) {
  const { db, factoryId } = books
  const known = statementsOf(books, month)
  // Wages after the last approval are paid with the next month.
  if (known.length && known.every(isSettled)) return []
  const linesOf = payLines(books, userId)
  const snapshotOf = rateSnapshot(books, month)
  const groups = byId(ownRows(books, 'group'))
  const homeOf = homeTeams(books)
  const made = (userId ? [personOf(books, userId)] : peopleToPay(books, month))
    .filter(({ id }) => !known.some(({ user_id }) => user_id === id))
    .map((person) => ({ person, paid: linesOf(person, month) }))
    .filter(({ paid }) => paid.lines.length && monthFigures(paid, month).total_amount)
  return made.map(({ person, paid }) =>
    db.insert('salary', {
      factory_id: factoryId,
      user_id: person.id,
      name: person.nickname,
      phone: person.phone,
      salary_month: month,
      group_id: homeOf(person),
      group_name: groups.get(homeOf(person) ?? 0)?.name ?? null,
      salary_type: person.salary_type,
      rate_snapshot: snapshotOf(person),
      is_confirmed: 0,
      locked: 0,
      paid_at: null,
      status: 'calculated',
      ...monthFigures(paid, month),
      ...more,
    }),
  )
}

/**
 * Call this after each change that affects a person's wages. Marks his open statement as changed, so that
 * devices reload it. If he has none, but other people do, creates it. Changes to a settled month are paid with
 * the next open one. `changed` is the month (YYYY-MM) that the change belongs to.
 */
export function updateWages(books: Books, userId: number, changed: string) {
  noteLateChange(books, userId, changed)
  resyncAdvances(books, userId)
  const month = nextUnsettledMonth(books, userId, changed)
  const [own] = ownRows(books, 'salary', { user_id: userId, salary_month: month })
  if (!own && statementsOf(books, month).length) makeStatements(books, month, userId)
  if (own) books.db.change('salary', own.id, {})
}
