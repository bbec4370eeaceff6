import { type Account, NEW_ACCOUNT } from '../../../accounts'
import { monthAfter, monthOf } from '../../../clock'
import type { Row } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { type Books, ownRows } from '../base/shared'
import { memberTerms } from '../base/members'
import type { OutputRecord } from '../base/output'
import { advancesDue, fineLines } from './deductions'
import { payFacts } from './facts'
import { fenIn, type MonthLines, type PayKind, type PayLine, limitDeductions } from './lines'
import { paidForTime, timeLines } from './payForTime'
import { isMonthSettled, lateChangesFor, storedLinesSince } from './payMonths'
import { remainingFor, settledLines } from './settledMonths'
import { allowanceLines } from './shiftAllowances'

const priceIn = ({ unit_price, weight_factor, rate_unit, quality }: OutputRecord) => ({
  unit_price,
  weight_factor,
  rate_unit,
  quality,
})
const pieceLine = (record: Row<OutputRecord>) => ({
  kind: 'piece' as const,
  day: record.work_date,
  fen: fenOf(record.amount),
  source: record.id,
  name: record.product_name,
  quantity: record.quantity,
  unit: record.unit,
  price: priceIn(record),
  group_id: record.group_id,
})

/**
 * Returns a function that calculates the pay lines of a person's month. For a settled month it gives only the
 * piecework: use `linesPaid` there. With `userId`, reads only that person's data. The advance with the id
 * `approvedAdvanceId` counts as approved.
 */
export function payLines(books: Books, userId?: number, approvedAdvanceId?: number) {
  const facts = payFacts(books, userId, approvedAdvanceId)

  const incomeLines = (person: Account, month: string) =>
    facts.incomesOf(person, month).map(({ id, amount, description, created_at }) => ({
      kind: 'income' as const,
      day: created_at.slice(0, 10),
      fen: fenOf(amount),
      source: id,
      name: description,
      created_at,
    }))

  /** The rest of each advance, to be deducted in the first open month that can cover it. */
  const advanceLines = (person: Account, month: string): PayLine[] =>
    advancesDue(facts, person, month).map(({ id, from, fen }) => {
      const isIt = ({ kind, source }: PayLine) => kind === 'advance' && source === id
      const left = remainingFor(facts, linesOf, { person, month, from }, -fen, isIt)
      return { kind: 'advance', day: `${month}-01`, fen: left, source: id, name: '借支扣款' }
    })

  /** Days of attendance, except those that a settled month has counted: a report may arrive late. */
  function daysThere(person: Account, month: string, records: OutputRecord[]) {
    const isCounted = (day: string) =>
      day < month && storedLinesSince(books, person.id, monthOf(day))?.some(({ days }) => days.includes(day))
    const punched = facts.punchesOf(person, month).filter(({ punch_in }) => punch_in)
    const reported = records.map(({ work_date }) => work_date).filter((day) => !isCounted(day))
    return [...new Set([...punched.map(({ punch_date }) => punch_date), ...reported])].sort()
  }

  function calculateMonth(person: Account, month: string): MonthLines {
    const records = facts.outputOf(person, month)
    const pieces = records.map(pieceLine)
    const whole = { days: daysThere(person, month, records), rules: facts.rulesOf(month) }
    // Only the piecework that was booked for a settled month stays in it. All other pay moves to the next one.
    if (isMonthSettled(books, person.id, month)) return { ...whole, lines: pieces, carried: 0, overpaid: 0 }
    const settled = settledLines(facts, linesOf, person, month)
    const earned: PayLine[] = [
      ...pieces,
      ...settled.filter(({ kind }) => kind === 'arrears'),
      ...paidForTime(facts, person, month, records),
      ...allowanceLines(facts, person, month, records),
      ...incomeLines(person, month),
    ]
    const deductions = [
      ...fineLines(facts, person, month),
      ...settled.filter(({ kind }) => kind === 'overpaid'),
      ...advanceLines(person, month),
    ]
    const deducted = limitDeductions(fenIn(earned), deductions)
    const leftOf = (kind: PayKind) => {
      const [dueFen, deductedFen] = [deductions, deducted].map((lines) =>
        fenIn(lines.filter((line) => line.kind === kind)),
      )
      return deductedFen! - dueFen!
    }
    const lines = [...earned, ...deducted]
    return { ...whole, lines, carried: leftOf('advance'), overpaid: leftOf('overpaid') }
  }

  /** Cached, because later months read the amounts carried over from earlier ones. */
  const cache = new Map<string, MonthLines>()
  function linesOf(person: Account, month: string): MonthLines {
    const key = `${person.id} ${month}`
    if (!cache.has(key)) cache.set(key, calculateMonth(person, month))
    return cache.get(key)!
  }
  return linesOf
}
/**
 * A map of people's earnings on one day in fen, by user id. Without monthly salaries, allowances and
 * deductions.
 */
export function dayWages(books: Books, day: string, userId?: number) {
  const who = userId ? { user_id: userId } : {}
  const records = ownRows(books, 'output', { ...who, work_date: day })
  const punches = ownRows(books, 'attendance', { ...who, punch_date: day })
  const people = new Set([...records, ...punches].map(({ user_id }) => user_id))
  return new Map(
    [...people].map((id) => {
      const own = <T extends { user_id: number }>(rows: T[]) => rows.filter(({ user_id }) => user_id === id)
      const isThere = own(records).length > 0 || own(punches).some(({ punch_in }) => punch_in)
      const terms = memberTerms(books, personOf(books, id))(day)
      const pieces = sum(own(records), ({ amount }) => fenOf(amount))
      return [id, pieces + sum(timeLines(terms, day, isThere, own(punches)), ({ fen }) => fen)]
    }),
  )
}

/** The account of a person with wages, or a placeholder if the account was deleted. */
export const personOf = ({ db }: Books, id: number, nickname = ''): Account =>
  db.get('account', id) ?? { ...NEW_ACCOUNT, id, nickname, created_at: '' }

/** Everyone who may have wages for the month: members, and former members with pay due. */
export function peopleToPay(books: Books, month: string): Account[] {
  const members = ownRows(books, 'account')
  const others = new Map([
    ...ownRows(books, 'other_income', { month }).map(({ user_id }) => [user_id, ''] as const),
    ...lateChangesFor(books, month).map(({ user_id }) => [user_id, ''] as const),
    ...books.db
      .valuesOf('output', { factory_id: books.factoryId, salary_month: month }, 'user_id')
      .map((user_id) => [user_id, ''] as const),
    ...ownRows(books, 'exit')
      // Work after the last month's approval is paid with the next one, whichever last day was entered.
      .filter(({ created_at }) => monthAfter(monthOf(created_at)) >= month)
      .map(({ user_id, worker_name }) => [user_id, worker_name] as const),
  ])
  for (const { id } of members) others.delete(id)
  const reportedName = (user_id: number) =>
    ownRows(books, 'output', { user_id, salary_month: month }).at(-1)?.user_name
  return [...members, ...[...others].map(([id, name]) => personOf(books, id, name || reportedName(id)))]
}
