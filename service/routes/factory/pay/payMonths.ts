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

/** A month that pays this person nothing more, whatever everybody else's does. */
type Seal = {
  user_id: number
  user_name: string
  month: string
  reason: string
}

/** A settled month about which something has changed since: what it comes to is worked out anew from then on. */
type LateChange = {
  user_id: number
  salary_month: string
  noted_on: string
}

/** From then on a statement's figures stand, and nothing that it pays may change. */
const SETTLED = ['approved', 'partially_paid', 'paid']
/** States in which a statement still waits for somebody's yes. */
export const UNSETTLED = ['calculated', 'reviewed', 'pending']
export const isSettled = ({ status, locked }: { status: string; locked?: number }) =>
  Boolean(locked) || SETTLED.includes(status)

export const sealOf = (ask: Books, userId: number, month: string) =>
  ownRows(ask, 'person_seal', { user_id: userId, month })[0]

/** Whether the month pays this person nothing more: his statement is settled, or everybody else's, and he has none. */
export function isMonthSettled(books: Books, userId: number, month: string) {
  const [own] = ownRows(books, 'salary', { user_id: userId, salary_month: month })
  if (own) return isSettled(own)
  const ofMonth = { factory_id: books.factoryId, salary_month: month }
  return (
    books.db.count('salary', ofMonth) > 0 &&
    books.db.find('salary', { ...ofMonth, status: oneOf(UNSETTLED) }).every(isSettled)
  )
}

/** Nobody looks further back for a slip. */
export const MONTHS_BACK = 12

/** The first month that still pays somebody. */
export function firstOpenMonth(books: Books) {
  const months = lastMonths(MONTHS_BACK)
  const last = months.findLast((month) => isMonthSettled(books, 0, month))
  return last ? monthAfter(last) : months[0]!
}

export const isClosed = (books: Books, userId: number, month: string) =>
  Boolean(sealOf(books, userId, month)) || isMonthSettled(books, userId, month)

/** The first month, from the given one on, that still pays this person. */
export const nextPaying = (books: Books, userId: number, month: string): string =>
  isMonthSettled(books, userId, month) ? nextPaying(books, userId, monthAfter(month)) : month

/** The month whose wages pay for work of the given one: work told after its month was settled is paid with the next. */
export const payingMonth = (books: Books, userId: number, month: string): string =>
  isClosed(books, userId, month) ? payingMonth(books, userId, monthAfter(month)) : month

/** Leave, a punch or a last day that was told too late for somebody's month, if it was settled already. */
export function noteLateChange(books: Books, user_id: number, salary_month: string) {
  if (!isMonthSettled(books, user_id, salary_month)) return
  const { db, factoryId: factory_id } = books
  const [known] = ownRows(books, 'late_change', { user_id, salary_month })
  if (known) db.change('late_change', known.id, { noted_on: today() })
  else db.insert('late_change', { factory_id, user_id, salary_month, noted_on: today() })
}

/** Whoever has left may still have a difference to get: it stands in the month after it was found, at the latest. */
export const lateChangesFor = (books: Books, month: string) =>
  ownRows(books, 'late_change').filter(({ noted_on }) => monthAfter(monthOf(noted_on)) >= month)

/** What a settled statement pays, line by line: rules and terms may be others by now. */
type PaidLines = MonthLines & {
  user_id: number
  salary_month: string
}

export const paidLines = (books: Books, user_id: number, salary_month: string) =>
  ownRows(books, 'paid_lines', { user_id, salary_month })[0]

/** What this person has been paid by the statements of that month and later ones, as far as that is known. */
export function paidSince(books: Books, user_id: number, month: string) {
  const isPaid = ownRows(books, 'salary', { user_id, salary_month: month }).length > 0
  if (isPaid && !paidLines(books, user_id, month)) return undefined
  return ownRows(books, 'paid_lines', { user_id, salary_month: since(month) })
}
