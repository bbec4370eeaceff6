/*
 * Brings debts from sales and purchases together with manually entered ones, and shows them as a
 * ledger, a summary and reminders. Both kinds are first given a common shape, with the same words
 * for their status, so that they can be filtered, sorted and added alike. `SIDE_OF` links each
 * debt direction to the trades behind it. Only manually entered debts are paid here: the payment
 * is stored as a document of its own and booked, and the debt is then worked out again.
 */
import type {
  AccountPeriodItem,
  AccountPeriodSummaryRow,
  DebtDirection,
  SettlementReminders,
} from '../../../../src/core/model/trade/accountPeriod'
import type { Api, ApiRequest } from '../../../api'
import type { AllFields } from '../../../database'
import { addDays, today } from '../../../clock'
import { since } from '../../../conditions'
import { fenOf, sum } from '../../../fields'
import { type Books, ownRow, ownRows, yuanOf } from '../base/shared'
import { bookDocument } from '../base/posting'
import { needFactoryWideRight } from '../base/managedPeople'
import { debtsOf, debtSums, requestedPaymentFen, ON_CREDIT, openDebts } from './debts'
import { notedItem, notedItems, openFen } from './notedDebts'
import { type Side, SIDES } from './sides'

const SIDE_OF: Record<DebtDirection, Side> = { receivable: 'sale', payable: 'purchase' }
/**
 * Translates the status of trade debts into the words of the ledger. A status not listed, such as
 * `overdue`, passes unchanged, and the filters below rely on that word.
 */
const STATES: Record<string, string> = { paid: 'settled', partial: 'partially_paid', unpaid: 'pending' }
/** How long settled debts stay in the list. */
const SHOWN_DAYS = 90

/**
 * Whole days from the due date to today: due on 2026-03-01 and seen on 2026-03-11 gives 10. Dates
 * without a time are parsed as UTC, so daylight saving does not shift the result.
 */
const daysLate = (due: string) => Math.round((Date.parse(today()) - Date.parse(due)) / 86_400_000)

function tradeItems(books: Books, type: DebtDirection) {
  const side = SIDE_OF[type]
  // Two queries: one for trades not yet settled, however old, and one for those settled within the
  // last `SHOWN_DAYS`. No trade can match both, so none appears twice.
  const trades = [null, since(addDays(today(), -SHOWN_DAYS))].flatMap((settled_at) =>
    ownRows(books, side, { ...ON_CREDIT, settled_at }),
  )
  return debtsOf(books, side, trades)
    .filter(({ status }) => status !== 'cancelled')
    .map(
      (debt) =>
        ({
          id: debt.id as number | string,
          origin: 'trade',
          type,
          trade_id: debt.id,
          counterparty: debt.party_name ?? '',
          description: debt.product_name,
          total_amount: debt.total_amount,
          paid_amount: debt.settled_amount,
          due_date: debt.due_date,
          status: STATES[debt.status] ?? debt.status,
          remark: '',
        }) satisfies AccountPeriodItem,
    )
}

function ledger(request: ApiRequest) {
  needFactoryWideRight(request, 'factory.reports.view')
  // Any value other than `payable`, including none, shows receivables.
  const type = request.query.type === 'payable' ? 'payable' : 'receivable'
  /** Sorts open debts first, then by due date. */
  const sortKey = ({ status, due_date }: { status: string; due_date: string }) =>
    `${Number(status === 'settled')}${due_date}`
  // The overdue filter applies only if the query says exactly `1`. Debts that are not overdue get
  // 0 days, so the number is never negative for a debt due later.
  const list = [...tradeItems(request, type), ...notedItems(request, type)]
    .filter(({ status }) => request.query.overdue !== '1' || status === 'overdue')
    .map(
      (item) =>
        ({
          ...item,
          overdue_days: item.status === 'overdue' ? daysLate(item.due_date) : 0,
        }) satisfies AccountPeriodItem,
    )
    .sort((one, other) => sortKey(one).localeCompare(sortKey(other)))
  return { list }
}

/**
 * The unpaid total of all receivables or payables and its overdue part, in fen. Includes debts without a sale
 * or purchase.
 */
export function openAmountsOf(books: Books, type: DebtDirection) {
  const noted = notedItems(books, type)
  const trades = openDebts(books, SIDE_OF[type])
  // Each amount becomes fen before it is added, which keeps the sum exact. The parameter lets the
  // same sum serve for all debts and for the late ones.
  const unpaid = (debts: typeof trades) => sum(debts, ({ unpaid_amount }) => fenOf(unpaid_amount))
  const isLate = ({ status }: { status: string }) => status === 'overdue'
  return {
    unpaid: unpaid(trades) + openFen(noted),
    overdue: unpaid(trades.filter(isLate)) + openFen(noted.filter(isLate)),
  }
}

/**
 * Gives one row for receivables and one for payables, each covering trades and manually entered
 * debts.
 */
function summary(request: ApiRequest) {
  needFactoryWideRight(request, 'factory.reports.view')
  const rows = (['receivable', 'payable'] as const).map((type) => {
    const noted = sum(notedItems(request, type), ({ total_amount }) => fenOf(total_amount))
    // The paid amount is derived as total less unpaid, so the three figures of a row agree: a
    // total of 1000 with 300 unpaid shows 700 paid. For this, both parts must include the manually
    // entered debts.
    const total = debtSums(request, SIDE_OF[type]).total + noted
    const { unpaid, overdue } = openAmountsOf(request, type)
    return {
      type,
      total_amount: yuanOf(total),
      total_paid: yuanOf(total - unpaid),
      unpaid_amount: yuanOf(unpaid),
      overdue_amount: yuanOf(overdue),
    } satisfies AccountPeriodSummaryRow
  })
  return { summary: rows }
}

/** Overdue debts and those due soon, earliest first. */
function reminders(request: ApiRequest): AllFields<SettlementReminders> {
  needFactoryWideRight(request, 'factory.reports.view')
  // The last day that counts as soon. A missing value, 0 or text that is not a number gives 7
  // days, and 200 is cut to 90.
  const until = addDays(today(), Math.min(90, Number(request.query.days) || 7))
  // There is no lower limit on the due date, so old overdue debts stay in the list. Dates are
  // compared as text, which works because year, month and day stand in that order. A debt due
  // today is still upcoming; it becomes overdue tomorrow.
  const due = (['receivable', 'payable'] as const)
    .flatMap((direction) => {
      const side = SIDE_OF[direction]
      const trades = openDebts(request, side).map((debt) => ({
        id: debt.id as number | string,
        direction,
        counterparty_name: debt.party_name || '未记名',
        settlement_label: debt.settlement_label,
        due_date: debt.due_date,
        remaining_amount: debt.unpaid_amount,
      }))
      // `notedItems` also returns settled debts, so they are removed here. The open amount is
      // worked out in fen and shown in yuan, like that of the trades.
      const noted = notedItems(request, direction)
        .filter(({ status }) => status !== 'settled')
        .map(({ id, counterparty, description, due_date, total_amount, paid_amount }) => ({
          id,
          direction,
          counterparty_name: counterparty,
          settlement_label: description,
          due_date,
          remaining_amount: yuanOf(openFen([{ total_amount, paid_amount }])),
        }))
      return [...trades, ...noted]
    })
    .filter(({ due_date }) => due_date <= until)
    .map((item) => ({
      ...item,
      category: item.due_date < today() ? ('overdue' as const) : ('upcoming' as const),
    }))
    .sort((one, other) => one.due_date.localeCompare(other.due_date))
  // Filtering keeps the order, so both lists remain sorted by due date.
  return {
    overdue: due.filter(({ category }) => category === 'overdue'),
    upcoming: due.filter(({ category }) => category === 'upcoming'),
  }
}

/**
 * Records a full or partial payment of a manually entered debt and returns its new state.
 */
function markPaid(request: ApiRequest) {
  const debt = ownRow(request, 'noted_debt', request.id)
  // The right depends on the direction: a receivable needs the one for sales, a payable the one
  // for purchases. The debt must therefore be read first.
  request.demand(`${SIDES[SIDE_OF[debt.type]].right}.create`)
  // The open amount is worked out from the current state and passed on as the limit for the
  // requested payment.
  const fen = requestedPaymentFen(request, openFen([notedItem(request, debt)]))
  // The payment copies the direction and a title from the debt, so it can be read on its own. Its
  // day is the date part of the time at which the request was entered.
  const payment = request.db.insert('noted_payment', {
    factory_id: debt.factory_id,
    debt_id: debt.id,
    type: debt.type,
    title: `${debt.counterparty} ${debt.description}`,
    amount: yuanOf(fen),
    paid_on: request.enteredAt.slice(0, 10),
  })
  // Booking needs the stored payment, so it follows the insert.
  bookDocument(request, 'noted_payment', payment)
  // Only the key is written to the debt. The amount paid is not stored here, as it is held by the
  // payment.
  request.db.change('noted_debt', debt.id, { idempotency_key: request.writeKey })
  // Worked out again after the insert, so the answer takes the new payment into account.
  return notedItem(request, debt)
}

/**
 * Endpoints that list debts with their due dates, and record payments for those without a sale or purchase.
 * No endpoint creates such debts.
 */
export function addAccountPeriodRoutes(api: Api) {
  api.get('/account-periods/ledger', ledger)
  api.get('/account-periods/summary', summary)
  // Expects the bare id of the debt, without the prefix that the ledger shows.
  api.post('/account-periods/:id/mark-paid', markPaid)
  api.get('/factory/settlement-reminders', reminders)
}
