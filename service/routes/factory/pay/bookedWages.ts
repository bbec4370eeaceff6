import type { Kinds, Row } from '../../../database'
import { bookkeeper, dayForWages, unbookDocument } from '../base/posting'
import { type Books, groupBy } from '../base/shared'
import { isSettled } from './payMonths'

/**
 * Writes the vouchers for wage statements that were settled ("wages") or paid ("wages_paid"): one per month,
 * so that the accounts don't show individual wages. A statement that is locked but not approved gets its own,
 * because it can be unlocked.
 */
export function bookWages(books: Books, kind: 'wages' | 'wages_paid', statements: Row<Kinds['salary']>[]) {
  const book = bookkeeper(books)
  const statementsByVoucher = groupBy(statements, ({ id, status, salary_month, paid_at }) =>
    kind === 'wages' ? `${salary_month} ${isSettled({ status }) || id}` : `${salary_month} ${paid_at}`,
  )
  for (const rows of statementsByVoucher.values()) book(kind, rows, rows[0]!.salary_month)
}

/** Reverses the voucher of a statement that was unlocked. */
export const unbookWages = (books: Books, { id }: Row<Kinds['salary']>) =>
  unbookDocument(books, id, ({ business_date }) => dayForWages(books, business_date))
