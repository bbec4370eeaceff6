import type {
  AccountPeriodItem,
  DebtDirection,
  NewNotedPayment,
} from '../../../../src/core/model/trade/accountPeriod'
import { today } from '../../../clock'
import type { StoredForm, Row } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { type Books, ownRows, yuanOf } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    noted_debt: NotedDebt
    noted_payment: StoredForm<NewNotedPayment, NotedPayment>
  }
}
/** A debt that was entered by hand, without a sale or purchase. */
interface NotedDebt {
  factory_id: number
  type: DebtDirection
  counterparty: string
  description: string
  total: number
  due_date: string
  remark: string
  /** Key of the latest payment. */
  idempotency_key?: string
}
type NotedPayment = {
  factory_id: number
  debt_id: number
  type: DebtDirection
  title: string
  amount: number
  paid_on: string
}

/** Formats a debt that was entered by hand, with the sum of its payments and its status. */
export function notedItem(books: Books, debt: Row<NotedDebt>) {
  const { id, type, counterparty, description, total, due_date, remark, idempotency_key } = debt
  const paid = sum(ownRows(books, 'noted_payment', { debt_id: id }), ({ amount }) => fenOf(amount))
  const isSettled = paid >= fenOf(total)
  const open = due_date < today() ? 'overdue' : paid ? 'partially_paid' : 'pending'
  return {
    id: `manual:${id}`,
    origin: 'manual',
    type,
    counterparty,
    description,
    total_amount: total,
    paid_amount: yuanOf(paid),
    due_date,
    status: isSettled ? 'settled' : open,
    remark,
    idempotency_key,
  } satisfies AccountPeriodItem
}
/** All receivables or payables entered by hand, including settled ones. */
export const notedItems = (books: Books, type: DebtDirection) =>
  ownRows(books, 'noted_debt', { type }).map((debt) => notedItem(books, debt))

/** The unpaid total in fen. */
export const openFen = (items: { total_amount: number; paid_amount: number }[]) =>
  sum(items, ({ total_amount, paid_amount }) => fenOf(total_amount) - fenOf(paid_amount))

/** The unpaid total of debts entered by hand, in fen. The accounts contain them only once they are paid. */
export const openManualFen = (books: Books, type: DebtDirection) => openFen(notedItems(books, type))
