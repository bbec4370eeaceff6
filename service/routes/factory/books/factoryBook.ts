import { monthOf, monthsBetween, today } from '../../../clock'
import { between, oneOf } from '../../../conditions'
import { fenOf } from '../../../fields'
import { accountSums, moneyOf, type Movement } from '../base/money'
import { type Books, byId, ownRows, yuanOf } from '../base/shared'
import { peopleToPay } from '../pay/payLines'
import { wagesOf } from '../pay/statements'

/**
 * All money movements of a factory in a period, or only those of the given kinds of documents. Profit, cash
 * flow and debts are sums of this list, so they always agree. Reversed trades are excluded, returns count on
 * their own day, and wages count on the last day of their month, or today if that is earlier.
 */
export function factoryBook(
  books: Books,
  from: string,
  until: string,
  documents?: readonly Movement['document'][],
): Movement[] {
  const days = between(from, until)
  const active = { status: 'active' }
  const read: Record<Movement['document'], () => Movement[]> = {
    sale: () => ownRows(books, 'sale', { ...active, sale_date: days }).flatMap(moneyOf.sale),
    sale_return: () =>
      ownRows(books, 'sale_return', { ...active, return_date: days }).flatMap(moneyOf.sale_return),
    purchase: () => ownRows(books, 'purchase', { ...active, purchase_date: days }).flatMap(moneyOf.purchase),
    receipt: () => ownRows(books, 'receipt', { receipt_date: days }).flatMap(moneyOf.receipt),
    payment: () => ownRows(books, 'payment', { payment_date: days }).flatMap(moneyOf.payment),
    noted_payment: () => ownRows(books, 'noted_payment', { paid_on: days }).flatMap(moneyOf.noted_payment),
    advance: () =>
      ownRows(books, 'advance')
        .flatMap(moneyOf.advance)
        .filter(({ day }) => from <= day && day <= until),
    wages: () => wages(books, from, until),
    wages_paid: () =>
      ownRows(books, 'salary', { status: 'paid', paid_at: between(from, `${until} 99`) }).flatMap(
        moneyOf.wages_paid,
      ),
    voucher: () => expenses(books, from, until),
  }
  const requested = documents ?? (Object.keys(read) as Movement['document'][])
  return requested
    .flatMap((document) => read[document]())
    .sort((one, other) => one.day.localeCompare(other.day))
}

/**
 * Wage costs of a month by person, including advances, which pay a part early. In the current month, salaries
 * count up to today; future months are empty.
 */
export function wageCostsOf(books: Books, month: string) {
  if (month > monthOf(today())) return []
  const payOf = wagesOf(books, month)
  return peopleToPay(books, month).map((person) => {
    const pay = payOf(person)
    const ahead = fenOf(pay.salary_ahead)
    return { person, pay, ahead, fen: fenOf(pay.net_amount) + fenOf(pay.borrow_deduct) - ahead }
  })
}

/** Converts the wage costs of a month to money movements. */
export const labourMoney = (salary_month: string, labour: ReturnType<typeof wageCostsOf>) =>
  labour.flatMap(({ person, pay, ahead }) => {
    const net_amount = yuanOf(fenOf(pay.net_amount) - ahead)
    return moneyOf.wages({ ...pay, net_amount, user_id: person.id, name: person.nickname, salary_month })
  })

/** The wage movements whose date lies in this period. */
const wages = (books: Books, from: string, until: string) =>
  monthsBetween(from, until)
    .flatMap((month) => labourMoney(month, wageCostsOf(books, month)))
    .filter(({ day }) => from <= day && day <= until)

const CASH = /^10/
const EXPENSE = /^66/
const WAGES = '2211'

/**
 * Expenses that only have a voucher, such as rent. Excludes vouchers for documents and wages, which would
 * count twice. A reversed voucher is included, and balanced by its counter entry on the day of the reversal.
 */
function expenses(books: Books, from: string, until: string) {
  const accounts = byId(ownRows(books, 'ledger_account'))
  const movements: Movement[] = []
  for (const period of monthsBetween(from, until))
    for (const row of ownRows(books, 'voucher', { period, status: oneOf(['posted', 'reversed']) })) {
      const { id, business_date: day, description: title, document } = row
      const lines = row.lines.map((line) => ({ ...line, code: accounts.get(line.account_id)!.code }))
      const isExpense =
        lines.some(({ code }) => EXPENSE.test(code)) && !lines.some(({ code }) => code === WAGES)
      if (document || !isExpense || day < from || day > until) continue
      for (const { code, debit, credit } of lines) {
        const account = EXPENSE.test(code) ? 'expenses' : CASH.test(code) ? 'cash' : 'elsewhere'
        movements.push({ document: 'voucher', id, day, title, account, fen: debit - credit })
      }
    }
  return movements
}

export const PROFIT_DOCUMENTS_EXCEPT_WAGES = [
  'sale',
  'sale_return',
  'purchase',
  'noted_payment',
  'voucher',
] as const

/** The money movements that affect the profit of a period, including wages. */
export const profitBook = (books: Books, from: string, until: string) =>
  factoryBook(books, from, until, [...PROFIT_DOCUMENTS_EXCEPT_WAGES, 'wages'])

/** Profit and its parts, in fen. Money paid without a purchase counts as other costs. */
export function profitOf(movements: Movement[]) {
  const sums = accountSums(movements)
  const unbought = accountSums(movements.filter(({ document }) => document !== 'purchase')).purchases ?? 0
  const [revenue, labour] = [-(sums.revenue ?? 0), sums.labour ?? 0]
  const material = (sums.purchases ?? 0) - unbought
  const other = unbought + (sums.expenses ?? 0)
  const cost = material + labour + other
  return { revenue, material, labour, other, cost, profit: revenue - cost }
}
