import type { Account } from '../../../accounts'
import { lastDayOf } from '../../../clock'
import { within } from '../../../conditions'
import { text } from '../../../fields'
import { termsByDay } from '../../../datedTerms'
import { NO_PAY_AGREED, type PayTerms } from '../../../payTerms'
import { allowanceTerms, salaryRulesBy } from '../base/config'
import { type Books, groupBy, ownRows } from '../base/shared'

/** Up to this many people are queried one by one; for more, the whole month is read. */
const MAX_SINGLE_QUERIES = 12

/**
 * Returns functions that read the data on which pay depends, each list once. With `userId`, they read only
 * that person's data. The advance with the id `approvedAdvanceId` counts as approved.
 */
export function payFacts(books: Books, userId?: number, approvedAdvanceId?: number) {
  const ofUser = userId ? { user_id: userId } : {}
  const byPerson = <T extends { user_id: number }>(rows: T[]) => groupBy(rows, ({ user_id }) => user_id)
  /** Rows by person, read on first use: settled months don't need them. */
  function ofPerson<T extends { user_id: number }>(rowsOf: () => T[]) {
    let people: Map<number, T[]> | undefined
    return ({ id }: Account) => (people ??= byPerson(rowsOf())).get(id) ?? []
  }
  /** Rows by person and month: reads single people first, and the whole month if many are needed. */
  function ofMonth<T extends { user_id: number }>(rowsOf: (month: string, who: { user_id?: number }) => T[]) {
    const months = new Map<string, { people: Map<number, T[]>; isWhole?: boolean }>()
    return ({ id }: Account, month: string) => {
      const known = months.get(month) ?? { people: new Map<number, T[]>() }
      months.set(month, known)
      if (!known.isWhole && !known.people.has(id)) {
        if (known.people.size === MAX_SINGLE_QUERIES)
          months.set(month, { people: byPerson(rowsOf(month, {})), isWhole: true })
        else known.people.set(id, rowsOf(month, { user_id: id }))
      }
      return months.get(month)!.people.get(id) ?? []
    }
  }
  const terms = ofPerson(() => ownRows(books, 'pay_terms', ofUser))
  const exitsOf = ofPerson(() => ownRows(books, 'exit', ofUser))
  const rulesOn = salaryRulesBy(books)
  const isMember = ({ factory_id }: Account) => factory_id === books.factoryId

  return {
    books,
    /** The salary rules that apply to a month. */
    rulesOf: (month: string) => rulesOn(lastDayOf(month)),
    allowances: allowanceTerms(books),
    leavesOf: ofPerson(() => ownRows(books, 'leave_request', ofUser)),
    incomesOf: ofMonth((month, who) => ownRows(books, 'other_income', { ...who, month })),
    advancesOf: ofPerson(() =>
      ownRows(books, 'advance', ofUser).map((row) =>
        row.id === approvedAdvanceId ? { ...row, status: 'approved' as const } : row,
      ),
    ),
    lateChangesOf: ofPerson(() => ownRows(books, 'late_change', ofUser)),
    exitsOf,
    outputOf: ofMonth((salary_month, who) => ownRows(books, 'output', { ...who, salary_month })),
    punchesOf: ofMonth((month, who) => ownRows(books, 'attendance', { ...who, punch_date: within(month) })),
    isMember,
    /** Returns a function that gives the person's pay terms on a day. */
    termsOf: (person: Account) =>
      termsByDay<PayTerms>(terms(person), isMember(person) ? person : NO_PAY_AGREED),
    /** Returns a function that tells whether the person was employed here on a day. */
    isEmployed(person: Account) {
      const periods = exitsOf(person).map(({ joined_at: from, date: until }) => ({ from, until }))
      if (isMember(person)) periods.push({ from: person.joined_at, until: '9999' })
      return (day: string) =>
        periods.some(({ from, until }) => text(from).slice(0, 10) <= day && day <= until)
    },
  }
}
export type PayFacts = ReturnType<typeof payFacts>
