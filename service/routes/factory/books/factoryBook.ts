import { lastDayOf, monthOf, monthsBetween, today } from '../../../clock'
import { between, oneOf } from '../../../conditions'
import type { Kinds, Row } from '../../../database'
import { fenOf, sum, text } from '../../../fields'
import { type Books, byId, groupBy, ownRows, yuanOf } from '../base/shared'
import { peopleOf } from '../pay/payLines'
import { wagesOf } from '../pay/statements'

/** Where money is or who owes it, and what it came from or went for. */
export type BookAccount =
  | 'cash'
  | 'receivable'
  | 'payable'
  | 'refunds'
  | 'advances'
  | 'wages_due'
  | 'revenue'
  | 'purchases'
  | 'labour'
  | 'expenses'
  | 'elsewhere'

export interface Movement {
  day: string
  account: BookAccount
  /** Above zero what comes to an account, below what leaves it: the movements of a document add up to nothing. */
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
  /** Of the document; of the person, for wages. */
  id: number
  title: string
}

/** States of an advance that was handed out. */
export const LENT = ['approved', 'deducted']

/** Moves an amount from one account to another. */
const moved = (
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

/** The money that each kind of document moves. */
export const moneyOf = {
  sale(row: Row<Kinds['sale']>) {
    const sale = { document: 'sale' as const, id: row.id, day: text(row.sale_date), title: row.product_name }
    const refunded = fenOf(row.refunded)
    const owing = row.payment_mode === 'credit' ? 'receivable' : 'cash'
    return [
      ...moved(sale, 'revenue', owing, fenOf(row.total) - refunded),
      // What came back since was paid for then, and is given back on its own day.
      ...moved(sale, 'refunds', owing, refunded),
    ]
  },
  sale_return(row: Row<Kinds['sale_return']>) {
    const { id, return_date: day, product_name, reason } = row
    const title = product_name ?? reason
    const back = { document: 'sale_return' as const, id, day, title }
    const paid = fenOf(row.paid_back)
    return [
      ...moved(back, 'cash', 'refunds', paid),
      ...moved(back, 'receivable', 'refunds', fenOf(row.refund_amount) - paid),
    ]
  },
  purchase(row: Row<Kinds['purchase']>) {
    const { id, product_name: title } = row
    const purchase = { document: 'purchase' as const, id, day: text(row.purchase_date), title }
    return moved(purchase, row.payment_mode === 'credit' ? 'payable' : 'cash', 'purchases', fenOf(row.total))
  },
  receipt({ id, receipt_date, party, amount }: Row<Kinds['receipt']>) {
    const receipt = { document: 'receipt' as const, id, day: text(receipt_date), title: party || '收款' }
    return moved(receipt, 'receivable', 'cash', fenOf(amount))
  },
  payment({ id, payment_date, party, amount }: Row<Kinds['payment']>) {
    const payment = { document: 'payment' as const, id, day: text(payment_date), title: party || '付款' }
    return moved(payment, 'cash', 'payable', fenOf(amount))
  },
  /** What was noted by hand has no document: it counts when the money moves. */
  noted_payment({ id, paid_on: day, type, title, amount }: Row<Kinds['noted_payment']>) {
    const paid = { document: 'noted_payment' as const, id, day, title }
    return type === 'receivable'
      ? moved(paid, 'revenue', 'cash', fenOf(amount))
      : moved(paid, 'cash', 'purchases', fenOf(amount))
  },
  /** The money changes hands once the request is approved. */
  advance({ id, status, decided_at, created_at, amount }: Row<Kinds['borrowing_request']>) {
    if (!LENT.includes(status)) return []
    const day = text(decided_at ?? created_at).slice(0, 10)
    return moved({ document: 'advance' as const, id, day, title: '借支' }, 'cash', 'advances', fenOf(amount))
  },
  /** A month's wages count on its last day, or today. An advance is a part of them that was paid before. */
  wages({ user_id: id, name, salary_month, net_amount, borrow_deduct }: Wage) {
    const day = [lastDayOf(salary_month), today()].sort()[0]!
    const wage = { document: 'wages' as const, id, day, title: `${name} ${salary_month}` }
    return [
      ...moved(wage, 'wages_due', 'labour', fenOf(net_amount)),
      ...moved(wage, 'advances', 'labour', fenOf(borrow_deduct)),
    ]
  },
  wages_paid({ user_id: id, name, salary_month, net_amount, paid_at }: Kinds['salary']) {
    const paid = { document: 'wages_paid' as const, id, day: text(paid_at).slice(0, 10) }
    return moved({ ...paid, title: `${name} ${salary_month}` }, 'cash', 'wages_due', fenOf(net_amount))
  },
}

/**
 * All money that a factory earned, spent, got and paid in some days, as one list. Profit, cash flow and what is owed are
 * sums over it, so that they agree. Sales count without what came back of them, and without reversed ones; a month's wages
 * count on its last day, or today. Whoever needs only some kinds of documents names them.
 */
export function factoryBook(
  books: Books,
  from: string,
  until: string,
  documents?: readonly Movement['document'][],
): Movement[] {
  const days = between(from, until)
  const standing = { status: 'active' }
  const read: Record<Movement['document'], () => Movement[]> = {
    sale: () => ownRows(books, 'sale', { ...standing, sale_date: days }).flatMap(moneyOf.sale),
    sale_return: () =>
      ownRows(books, 'sale_return', { ...standing, return_date: days }).flatMap(moneyOf.sale_return),
    purchase: () =>
      ownRows(books, 'purchase', { ...standing, purchase_date: days }).flatMap(moneyOf.purchase),
    receipt: () => ownRows(books, 'receipt', { receipt_date: days }).flatMap(moneyOf.receipt),
    payment: () => ownRows(books, 'payment', { payment_date: days }).flatMap(moneyOf.payment),
    noted_payment: () => ownRows(books, 'noted_payment', { paid_on: days }).flatMap(moneyOf.noted_payment),
    advance: () =>
      ownRows(books, 'borrowing_request')
        .flatMap(moneyOf.advance)
        .filter(({ day }) => from <= day && day <= until),
    wages: () => wages(books, from, until),
    wages_paid: () =>
      ownRows(books, 'salary', { status: 'paid', paid_at: between(from, `${until} 99`) }).flatMap(
        moneyOf.wages_paid,
      ),
    voucher: () => expenses(books, from, until),
  }
  const asked = documents ?? (Object.keys(read) as Movement['document'][])
  return asked.flatMap((document) => read[document]()).sort((one, other) => one.day.localeCompare(other.day))
}

/**
 * What a month costs in wages, person by person; an advance is a part that was paid before. While the month is under way, a
 * salary counts by the day.
 */
export function labourOf(books: Books, month: string) {
  if (month > monthOf(today())) return []
  const payOf = wagesOf(books, month)
  return peopleOf(books, month).map((person) => {
    const pay = payOf(person)
    const ahead = fenOf(pay.salary_ahead)
    return { person, pay, ahead, fen: fenOf(pay.net_amount) + fenOf(pay.borrow_deduct) - ahead }
  })
}

/** The money that a month's wages move. */
export const labourMoney = (salary_month: string, labour: ReturnType<typeof labourOf>) =>
  labour.flatMap(({ person, pay, ahead }) => {
    const net_amount = yuanOf(fenOf(pay.net_amount) - ahead)
    return moneyOf.wages({ ...pay, net_amount, user_id: person.id, name: person.nickname, salary_month })
  })

/** What the months that end in these days cost in wages. */
const wages = (books: Books, from: string, until: string) =>
  monthsBetween(from, until)
    .flatMap((month) => labourMoney(month, labourOf(books, month)))
    .filter(({ day }) => from <= day && day <= until)

const CASH = /^10/
const EXPENSE = /^66/
const WAGES = '2211'

/** Rent, electricity and the like, of which only a voucher tells. One about wages would count these twice. */
function expenses(books: Books, from: string, until: string) {
  const accounts = byId(ownRows(books, 'ledger_account'))
  const movements: Movement[] = []
  for (const period of monthsBetween(from, until))
    for (const row of ownRows(books, 'voucher', { period, status: oneOf(['posted', 'reversed']) })) {
      const { id, business_date: day, description: title } = row
      const lines = row.lines.map((line) => ({ ...line, code: accounts.get(line.account_id)!.code }))
      const isExpense =
        lines.some(({ code }) => EXPENSE.test(code)) && !lines.some(({ code }) => code === WAGES)
      if (!isExpense || day < from || day > until) continue
      for (const { code, debit, credit } of lines) {
        const account = EXPENSE.test(code) ? 'expenses' : CASH.test(code) ? 'cash' : 'elsewhere'
        movements.push({ document: 'voucher', id, day, title, account, fen: debit - credit })
      }
    }
  return movements
}

/** What came to each account, in fen. */
export function accountSums(movements: Movement[]): Partial<Record<BookAccount, number>> {
  const accounts = [...groupBy(movements, ({ account }) => account)]
  return Object.fromEntries(accounts.map(([account, rows]) => [account, sum(rows, ({ fen }) => fen)]))
}

/** The documents that decide about profit. */
export const PROFIT_BESIDE_WAGES = ['sale', 'purchase', 'noted_payment', 'voucher'] as const
export const profitBook = (books: Books, from: string, until: string) =>
  factoryBook(books, from, until, [...PROFIT_BESIDE_WAGES, 'wages'])

/** Profit and what it is made of, in fen. What was paid without a purchase is an expense of another kind. */
export function profitOf(movements: Movement[]) {
  const sums = accountSums(movements)
  const unbought = accountSums(movements.filter(({ document }) => document !== 'purchase')).purchases ?? 0
  const [revenue, labour] = [-(sums.revenue ?? 0), sums.labour ?? 0]
  const material = (sums.purchases ?? 0) - unbought
  const other = unbought + (sums.expenses ?? 0)
  const cost = material + labour + other
  return { revenue, material, labour, other, cost, profit: revenue - cost }
}
