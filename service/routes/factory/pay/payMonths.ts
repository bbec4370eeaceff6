import { lastMonths, monthAfter, monthOf, today } from '../../../clock'
import { oneOf, since } from '../../../conditions'
import { type Books, ownRows } from '../base/shared'
import type { MonthLines } from './lines'

declare module '../../../database' {
  interface Kinds {
    paid_lines: PaidLines
    person_seal: Seal
    late_change: LateChange
  }
}

/** Closes a month for one person, whether or not it is closed for the others. */
type Seal = {
  user_id: number
  user_name: string
  month: string
  reason: string
}

/** A settled month with a later change. The difference in pay is calculated from then on. */
type LateChange = {
  user_id: number
  salary_month: string
  noted_on: string
}

/** States in which the figures of a statement are final. */
const SETTLED = ['approved', 'partially_paid', 'paid']
/** States in which a statement awaits approval. */
export const UNSETTLED = ['calculated', 'reviewed', 'pending']
/** Whether a statement's figures are final: it is approved, paid or locked. */
export const isSettled = ({ status, locked }: { status: string; locked?: number }) =>
  Boolean(locked) || SETTLED.includes(status)

/** The record that closes this person's month, if there is one. */
export const sealOf = (request: Books, userId: number, month: string) =>
  ownRows(request, 'person_seal', { user_id: userId, month })[0]

/**
 * Whether the person's wages of the month are final: his statement is settled, or he has none and all others
 * are settled.
 */
export function isMonthSettled(books: Books, userId: number, month: string) {
  const [own] = ownRows(books, 'salary', { user_id: userId, salary_month: month })
  if (own) return isSettled(own)
  const ofMonth = { factory_id: books.factoryId, salary_month: month }
  return (
    books.db.count('salary', ofMonth) > 0 &&
    books.db.find('salary', { ...ofMonth, status: oneOf(UNSETTLED) }).every(isSettled)
  )
}

/** How many months back corrections are possible. */
export const MONTHS_BACK = 12

/** The month after the last settled one, or the earliest that can still be corrected. */
export function firstOpenMonth(books: Books) {
  const months = lastMonths(MONTHS_BACK)
  const last = months.findLast((month) => isMonthSettled(books, 0, month))
  return last ? monthAfter(last) : months[0]!
}

/** Whether the month accepts no more pay for this person, because it is settled or sealed for him. */
export const isMonthClosed = (books: Books, userId: number, month: string) =>
  Boolean(sealOf(books, userId, month)) || isMonthSettled(books, userId, month)

/** The given month, or if it is settled for the person, the next one that isn't. Ignores seals. */
export const nextUnsettledMonth = (books: Books, userId: number, month: string): string =>
  isMonthSettled(books, userId, month) ? nextUnsettledMonth(books, userId, monthAfter(month)) : month

/** The month with whose wages work of the given month is paid: the next open one if that one is closed. */
export const payingMonth = (books: Books, userId: number, month: string): string =>
  isMonthClosed(books, userId, month) ? payingMonth(books, userId, monthAfter(month)) : month

/**
 * Marks a settled month as changed, for example by leave that was entered late. Does nothing for other
 * months.
 */
export function noteLateChange(books: Books, user_id: number, salary_month: string) {
  if (!isMonthSettled(books, user_id, salary_month)) return
  const { db, factoryId: factory_id } = books
  const [known] = ownRows(books, 'late_change', { user_id, salary_month })
  if (known) db.change('late_change', known.id, { noted_on: today() })
  else db.insert('late_change', { factory_id, user_id, salary_month, noted_on: today() })
}

/**
 * Late changes whose differences the given month may pay: those noted in the month before it, or later.
 */
export const lateChangesFor = (books: Books, month: string) =>
  ownRows(books, 'late_change').filter(({ noted_on }) => monthAfter(monthOf(noted_on)) >= month)

/** The lines of a settled statement. They are stored because rules and terms may change later. */
type PaidLines = MonthLines & {
  user_id: number
  salary_month: string
}

/** The stored lines of a settled month, if there are any. */
export const storedLines = (books: Books, user_id: number, salary_month: string) =>
  ownRows(books, 'paid_lines', { user_id, salary_month })[0]

/**
 * The stored lines of this month and later ones, one row for each settled month; undefined if this month has
 * a statement without stored lines.
 */
export function storedLinesSince(books: Books, user_id: number, month: string) {
  const hasStatement = ownRows(books, 'salary', { user_id, salary_month: month }).length > 0
  if (hasStatement && !storedLines(books, user_id, month)) return undefined
  return ownRows(books, 'paid_lines', { user_id, salary_month: since(month) })
}
