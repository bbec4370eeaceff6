import type { Kinds, Row } from '../../../database'
import { bookkeeper, dayForWages, unbookDocument } from '../base/posting'
import { type Books, groupBy } from '../base/shared'
import { isSettled } from './payMonths'

/**
 * To be called with statements whose figures stand from now on, or that were paid. Together they are one voucher, so that
 * the accounts tell nobody's own wage; what can still be opened again has its own.
 */
export function bookWages(books: Books, kind: 'wages' | 'wages_paid', statements: Row<Kinds['salary']>[]) {
  const book = bookkeeper(books)
  const together = groupBy(statements, ({ id, status, salary_month, paid_at }) =>
    kind === 'wages' ? `${salary_month} ${isSettled({ status }) || id}` : `${salary_month} ${paid_at}`,
  )
  for (const rows of together.values()) book(kind, rows, rows[0]!.salary_month)
}

/** A statement that was opened again: its month is to cost what it comes to in the end. */
export const unbookWages = (books: Books, { id }: Row<Kinds['salary']>) =>
  unbookDocument(books, id, ({ business_date }) => dayForWages(books, business_date))
