import { lastDayOf, today } from '../../../clock'
import type { ResultSource } from '../../../../src/core/model/reports/sources'
import type { Kinds, Row, AllFields } from '../../../database'
import { fenOf, plainText, sum } from '../../../fields'
import { groupBy } from './shared'

/** Accounts between which documents move money. */
export type BookAccount =
  | 'cash'
  | 'receivable'
  | 'payable'
  | 'advances'
  | 'wages_due'
  | 'revenue'
  | 'purchases'
  | 'labour'
  | 'expenses'
  | 'elsewhere'

/** One change of an account by a document. */
export interface Movement {
  day: string
  account: BookAccount
  /**
   * Positive for a debit, negative for a credit. A sale for cash is therefore positive for `cash` and negative
   * for `revenue`. The movements of a document sum to zero.
   */
  fen: number
  document:
    | 'sale'
    | 'sale_return'
    | 'purchase'
    | 'receipt'
    | 'payment'
    | 'noted_payment'
    | 'advance'
    | 'wages'
    | 'wages_paid'
    | 'voucher'
  /** Id of the document; for wages, of the person. */
  id: number
  title: string
}

/** A document behind a figure of a report. Status and voucher number are optional. */
export type Source = AllFields<Omit<ResultSource, 'doc_no' | 'status' | 'voucher_no'>> &
  Pick<ResultSource, 'status' | 'voucher_no'> & { amount_cents: number }

/** States of an advance that has been paid out. */
export const PAID_OUT_ADVANCES = ['approved', 'deducted']

/** The two movements that transfer an amount; none for 0. */
const transferBetween = (
  document: Omit<Movement, 'account' | 'fen'>,
  from: BookAccount,
  to: BookAccount,
  fen: number,
) =>
  fen
    ? [
        { ...document, account: from, fen: -fen },
        { ...document, account: to, fen },
      ]
    : []

interface Wage {
  user_id: number
  name: string
  salary_month: string
  net_amount?: unknown
  borrow_deduct?: unknown
}

/** For each kind of document, a function that returns its money movements; none if no money moves. */
export const moneyOf = {
  sale(row: Row<Kinds['sale']>) {
    const sale = {
      document: 'sale' as const,
      id: row.id,
      day: plainText(row.sale_date),
      title: row.product_name,
    }
    return transferBetween(
      sale,
      'revenue',
      row.payment_mode === 'credit' ? 'receivable' : 'cash',
      fenOf(row.total),
    )
  },
  /** Lowers the sales of the day of the return, not of the day of the sale. */
  sale_return(row: Row<Kinds['sale_return']>) {
    const { id, return_date: day, product_name, reason } = row
    const title = product_name ?? reason
    const back = { document: 'sale_return' as const, id, day, title }
    const paid = fenOf(row.paid_back)
    return [
      ...transferBetween(back, 'cash', 'revenue', paid),
      ...transferBetween(back, 'receivable', 'revenue', fenOf(row.refund_amount) - paid),
    ]
  },
  purchase(row: Row<Kinds['purchase']>) {
    const { id, product_name: title } = row
    const purchase = { document: 'purchase' as const, id, day: plainText(row.purchase_date), title }
    return transferBetween(
      purchase,
      row.payment_mode === 'credit' ? 'payable' : 'cash',
      'purchases',
      fenOf(row.total),
    )
  },
  receipt({ id, receipt_date, party, amount }: Row<Kinds['receipt']>) {
    const receipt = { document: 'receipt' as const, id, day: plainText(receipt_date), title: party || '收款' }
    return transferBetween(receipt, 'receivable', 'cash', fenOf(amount))
  },
  payment({ id, payment_date, party, amount }: Row<Kinds['payment']>) {
    const payment = { document: 'payment' as const, id, day: plainText(payment_date), title: party || '付款' }
    return transferBetween(payment, 'cash', 'payable', fenOf(amount))
  },
  /** Debts that were entered by hand have no document, so they count when they are paid. */
  noted_payment({ id, paid_on: day, type, title, amount }: Row<Kinds['noted_payment']>) {
    const paid = { document: 'noted_payment' as const, id, day, title }
    return type === 'receivable'
      ? transferBetween(paid, 'revenue', 'cash', fenOf(amount))
      : transferBetween(paid, 'cash', 'purchases', fenOf(amount))
  },
  /** Counts from the day of approval, when the money is paid out. */
  advance({ id, status, decided_at, created_at, amount }: Row<Kinds['advance']>) {
    if (!PAID_OUT_ADVANCES.includes(status)) return []
    const day = plainText(decided_at ?? created_at).slice(0, 10)
    return transferBetween(
      { document: 'advance' as const, id, day, title: '借支' },
      'cash',
      'advances',
      fenOf(amount),
    )
  },
  /**
   * Counted on the last day of the month, or today if that is earlier. Deducted advances were paid before.
   */
  wages({ user_id: id, name, salary_month, net_amount, borrow_deduct }: Wage) {
    const day = [lastDayOf(salary_month), today()].sort()[0]!
    const wage = { document: 'wages' as const, id, day, title: `${name} ${salary_month}` }
    return [
      ...transferBetween(wage, 'wages_due', 'labour', fenOf(net_amount)),
      ...transferBetween(wage, 'advances', 'labour', fenOf(borrow_deduct)),
    ]
  },
  wages_paid({ user_id: id, name, salary_month, net_amount, paid_at }: Kinds['salary']) {
    const paid = { document: 'wages_paid' as const, id, day: plainText(paid_at).slice(0, 10) }
    return transferBetween(
      { ...paid, title: `${name} ${salary_month}` },
      'cash',
      'wages_due',
      fenOf(net_amount),
    )
  },
}

/** The sum of each account's movements, in fen; negative for credits. Accounts without any are missing. */
export function accountSums(movements: Movement[]): Partial<Record<BookAccount, number>> {
  const accounts = [...groupBy(movements, ({ account }) => account)]
  return Object.fromEntries(accounts.map(([account, rows]) => [account, sum(rows, ({ fen }) => fen)]))
}
