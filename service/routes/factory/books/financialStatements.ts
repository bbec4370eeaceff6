/*
 * Derives the four monthly statements from the ledger, and compares open documents with the
 * accounts they are booked on. Amounts are in fen, and balances are positive on the debit side and
 * negative on the credit side; the statements turn the sign where a credit should appear as a
 * positive figure. A report request goes from the month to `ledgerOf` and then to the function
 * registered under its name. Only the cash flow also reads vouchers, because account totals don't
 * show which accounts moved together.
 */
import type {
  BalanceSheet,
  CashFlowStatement,
  IncomeStatement,
  ReconciliationResult,
  TrialBalance,
} from '../../../../src/core/model/books/finance'
import type { DebtDirection } from '../../../../src/core/model/trade/accountPeriod'
import type { Api, ApiRequest } from '../../../api'
import { monthOf, today } from '../../../clock'
import { not, oneOf } from '../../../conditions'
import { fenOf, requestedMonth, sum } from '../../../fields'
import type { AllFields } from '../../../database'
import { refuse } from '../../../refusal'
import { type Books, ownRows } from '../base/shared'
import { isSettled } from '../pay/payMonths'
import { openDebts } from '../trade/debts'
import { openManualFen } from '../trade/notedDebts'
import type { Side } from '../trade/sides'
import { PAID_OUT_ADVANCES } from '../base/money'
import { ledgerOf } from './ledger'

// Patterns that match the account codes of each part of the statements.
const ASSETS = /^[15]/
const LIABILITIES = /^2/
const EQUITY = /^4/
const PROFIT = /^6/
/**
 * Covers codes from 60 to 63. `incomeStatement` also uses it to decide on which side an account
 * grows.
 */
export const INCOME_ACCOUNTS = /^6[0-3]/
/** Matches the codes of accounts for the cost of goods sold, wages included. */
export const COST_OF_SALES_ACCOUNTS = /^64/
/** Matches the codes of accounts for other expenses of the period. */
export const EXPENSE_ACCOUNTS = /^66/
const CASH = /^10/
/**
 * The equity account to which the balance sheet adds the balance of the profit accounts.
 */
const RUNNING_PROFIT = '4103'
/**
 * Tried in this order, and the first match wins. `operating` matches every code and must stay
 * last: 1601 is investing, 2001 financing, and 2202 falls through to operating.
 */
const FLOWS = { investing: /^1[67]/, financing: /^(2001|2501|4)/, operating: /^/ }

type LedgerRow = ReturnType<typeof ledgerOf>[number]
const among = (rows: LedgerRow[], part: RegExp) => rows.filter(({ code }) => part.test(code))
const ending = (rows: LedgerRow[]) => sum(rows, (row) => row.ending)
/**
 * Together with `onCredit`, splits a signed balance into two columns that are never negative: −500
 * gives 0 debit and 500 credit.
 */
const onDebit = (fen: number) => Math.max(0, fen)
const onCredit = (fen: number) => Math.max(0, -fen)

function trialBalance(ledger: LedgerRow[]): AllFields<TrialBalance> {
  // Accounts without opening balance and movements are dropped; one with only an opening balance
  // stays.
  const rows = ledger
    .filter(({ opening, debit, credit }) => opening || debit || credit)
    .map((row) => ({
      accountId: row.id,
      code: row.code,
      name: row.name,
      openingDebit: onDebit(row.opening),
      openingCredit: onCredit(row.opening),
      periodDebit: row.debit,
      periodCredit: row.credit,
      endingDebit: onDebit(row.ending),
      endingCredit: onCredit(row.ending),
    }))
  const debitTotal = sum(rows, ({ periodDebit }) => periodDebit)
  const creditTotal = sum(rows, ({ periodCredit }) => periodCredit)
  // Debit and credit balances cancel each other out, so the endings of the whole ledger must add
  // up to 0.
  return { rows, debitTotal, creditTotal, balanced: debitTotal === creditTotal && ending(ledger) === 0 }
}

function incomeStatement(ledger: LedgerRow[]): AllFields<IncomeStatement> {
  // Income grows on the credit side and costs on the debit side, so both normally come out
  // positive. Income of 1000 with 200 debited for returns gives 800.
  const amountOf = ({ code, debit, credit }: LedgerRow) =>
    INCOME_ACCOUNTS.test(code) ? credit - debit : debit - credit
  const rows = among(ledger, PROFIT).filter(({ debit, credit }) => debit || credit)
  const total = (part: RegExp) => sum(among(rows, part), amountOf)
  const [revenueCents, cogsCents, periodExpenseCents] = [
    total(INCOME_ACCOUNTS),
    total(COST_OF_SALES_ACCOUNTS),
    total(EXPENSE_ACCOUNTS),
  ]
  return {
    rows: rows.map((row) => ({ code: row.code, label: row.name, amountCents: amountOf(row) })),
    revenueCents,
    cogsCents,
    periodExpenseCents,
    preTaxProfitCents: revenueCents - cogsCents - periodExpenseCents,
  }
}

function balanceSheet(ledger: LedgerRow[]): AllFields<BalanceSheet> {
  // This year's profit is already part of the equity.
  const profit = ending(among(ledger, PROFIT))
  // A gain is negative here, like equity, so adding it raises the equity: −1000 on the account and
  // −300 of profit make −1300, shown as 1300. The row is copied, which leaves the caller's ledger
  // unchanged.
  const whole = ledger.map((row) =>
    row.code === RUNNING_PROFIT ? { ...row, ending: row.ending + profit } : row,
  )
  // `sign` makes credit balances positive for liabilities and equity. Accounts with a zero balance
  // are left out.
  const part = (codes: RegExp, sign: 1 | -1) =>
    among(whole, codes)
      .filter((row) => row.ending)
      .map(({ code, ending }) => ({ code, endingCents: sign * ending }))
  const [assetRows, liabilityRows, equityRows] = [part(ASSETS, 1), part(LIABILITIES, -1), part(EQUITY, -1)]
  const [assetsCents, liabilitiesCents, equityCents] = [assetRows, liabilityRows, equityRows].map((rows) =>
    sum(rows, ({ endingCents }) => endingCents),
  ) as [number, number, number]
  return {
    assetRows,
    liabilityRows,
    equityRows,
    assetsCents,
    liabilitiesCents,
    equityCents,
    balanced: assetsCents === liabilitiesCents + equityCents,
  }
}

/** Changes to the cash accounts, classified by the other accounts of each voucher. */
function cashFlow(request: ApiRequest, ledger: LedgerRow[], period: string): AllFields<CashFlowStatement> {
  // Voucher lines name their account only by id, while the patterns need its code.
  const codes = new Map(ledger.map(({ id, code }) => [id, code]))
  // Each pair holds the money in and the money out.
  const flows = { operating: [0, 0], investing: [0, 0], financing: [0, 0] }
  for (const { lines } of ownRows(request, 'voucher', { period, status: oneOf(['posted', 'reversed']) })) {
    const others = lines.filter(({ account_id }) => !CASH.test(codes.get(account_id)!))
    // Debit and credit of a voucher are equal, so the net credit of its other lines is the change
    // in cash. It is zero if no cash moved, or if it only moved between cash accounts, which
    // leaves no other lines at all.
    if (!sum(others, ({ debit, credit }) => credit - debit)) continue
    const changeByActivity = { operating: 0, investing: 0, financing: 0 }
    for (const { account_id, debit, credit } of others) {
      const kind = (Object.keys(FLOWS) as (keyof typeof FLOWS)[]).find((each) =>
        FLOWS[each].test(codes.get(account_id)!),
      )!
      // A credit on the other account means that cash came in: a loan with 1000 on the debit of
      // cash and on the credit of 2001 adds 1000 to financing.
      changeByActivity[kind] += credit - debit
    }
    // Lines of the same activity are netted within a voucher before they count as in or out.
    // Operating lines of +1130 and −130 thus give 1000 in, not 1130 in and 130 out.
    for (const [kind, fen] of Object.entries(changeByActivity)) {
      const flow = flows[kind as keyof typeof flows]
      flow[0]! += onDebit(fen)
      flow[1]! += onCredit(fen)
    }
  }
  // The net change and the final balance come from the cash accounts themselves, not from the
  // classified flows.
  const cash = among(ledger, CASH)
  return {
    operatingInCents: flows.operating[0],
    operatingOutCents: flows.operating[1],
    investingInCents: flows.investing[0],
    investingOutCents: flows.investing[1],
    financingInCents: flows.financing[0],
    financingOutCents: flows.financing[1],
    netChangeCents: sum(cash, ({ debit, credit }) => debit - credit),
    endingCashCents: ending(cash),
  }
}

/**
 * Returns a function, so the debts are read only when a comparison asks for them. Each amount is
 * converted to fen before adding, which keeps the sum exact.
 */
const owed = (side: Side) => (books: Books) =>
  sum(openDebts(books, side), ({ unpaid_amount }) => fenOf(unpaid_amount))

/** The open amount of each kind of document in fen, and the account whose balance must be equal. */
const RECONCILED = {
  receivable: { account: '1122', sign: 1, openFen: owed('sale') },
  payable: { account: '2202', sign: -1, openFen: owed('purchase') },
  wages: {
    account: '2211',
    sign: -1,
    openFen: (books: Books) =>
      sum(ownRows(books, 'salary', { status: not('paid') }).filter(isSettled), ({ net_amount }) =>
        fenOf(net_amount),
      ),
  },
  advances: {
    account: '1221',
    sign: 1,
    // Counts what is still to be deducted: an advance of 500 yuan with 20000 fen deducted leaves
    // 30000 fen. No deduction yet counts as 0.
    openFen: (books: Books) =>
      sum(
        ownRows(books, 'advance', { status: oneOf(PAID_OUT_ADVANCES) }),
        ({ amount, deducted_fen = 0 }) => fenOf(amount) - deducted_fen,
      ),
  },
}

/**
 * Compares the open receivable, payable, wages or advances (`kind`) with the balance of their account. The
 * status is "unavailable" without that account, and for past months, whose open amounts aren't known.
 */
export function openAgainstAccount(books: Books, kind: string, period: string) {
  // `kind` can come straight from the URL. `Object.hasOwn` also refuses names that every object
  // inherits, such as "constructor", which a plain lookup would find.
  const { account, sign, openFen } = Object.hasOwn(RECONCILED, kind)
    ? RECONCILED[kind as keyof typeof RECONCILED]
    : refuse('对账类型不正确', 404)
  // Months are compared as text, which works because the year comes first. This result has no
  // `detailCents`, and the reconciliation endpoint relies on that.
  if (period < monthOf(today())) return { status: 'unavailable' as const }
  const detailCents = openFen(books)
  const row = ledgerOf(books, period).find(({ code }) => code === account)
  if (!row) return { detailCents, status: 'unavailable' as const }
  // Turns a credit balance positive, so that it can be compared with the open amount: −5000 on
  // 2202 becomes 5000.
  const ledgerCents = sign * row.ending
  return {
    detailCents,
    ledgerCents,
    status: detailCents === ledgerCents ? ('balanced' as const) : ('difference' as const),
  }
}

/** Endpoints for the financial statements, and for comparing accounts with open documents. */
export function addFinancialStatementRoutes(api: Api) {
  // Registers one report. `of` gets the ledger first, so functions that need nothing else can be
  // passed as they are.
  const statement = (
    name: string,
    of: (ledger: LedgerRow[], request: ApiRequest, period: string) => object,
  ) =>
    api.get(`/factory/finance/reports/${name}`, (request) => {
      const period = requestedMonth({ month: request.query.period ?? '' })
      const ledger = ledgerOf(request, period)
      // Zeros would look as if nothing had been sold.
      if (!ledger.length) refuse('财务数据暂不可用，请先初始化科目与期间')
      return { period, ...of(ledger, request, period) }
    })
  statement('trial-balance', trialBalance)
  statement('income-statement', incomeStatement)
  statement('balance-sheet', balanceSheet)
  statement('cash-flow', (ledger, request, period) => cashFlow(request, ledger, period))
  api.get('/factory/finance/reconciliation/:kind', (request) => {
    const { kind = '' } = request.params
    const compared = openAgainstAccount(request, kind, requestedMonth({ month: request.query.period ?? '' }))
    const { detailCents } = compared
    // Compares with undefined because an open amount of 0 is a valid result and must still get its
    // `notedCents`.
    if (detailCents === undefined) return compared
    const notedCents = openManualFen(request, kind as DebtDirection)
    // The noted debts are reported beside the comparison and change neither `detailCents` nor the
    // status.
    return { ...compared, detailCents, notedCents } satisfies ReconciliationResult
  })
}
