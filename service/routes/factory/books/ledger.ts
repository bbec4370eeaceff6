import { monthOf, monthsOfYear, today } from '../../../clock'
import type { Row } from '../../../database'
import { sum, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { type Books, byId, groupBy, ownRows } from '../base/shared'
import { isSettled } from '../pay/payMonths'
import type { Salary } from '../pay/statements'
import { accountSums, type BookAccount, type Movement, moneyOf } from './factoryBook'

export interface LedgerAccount {
  factory_id: number
  code: string
  name: string
  is_postable: boolean
}

/** A month of the accounts, with what its posted vouchers came to. */
interface LedgerMonth {
  factory_id: number
  period: string
  status: 'open' | 'closed'
  last_number: number
  /** Debit and credit in fen, by the account's id. */
  sums: Record<number, [debit: number, credit: number]>
}

export interface VoucherLine {
  account_id: number
  debit: number
  credit: number
}

export interface Voucher {
  factory_id: number
  period: string
  business_date: string
  voucher_no: string
  status: string
  description: string
  reason?: string
  lines: VoucherLine[]
  /** What it was written for, and which one, unless it was several. */
  document?: Document | null
  document_id: number | null
}

declare module '../../../database' {
  interface Kinds {
    ledger_account: LedgerAccount
    ledger_month: LedgerMonth
    voucher: Voucher
  }
}

const CHART =
  `1001 库存现金,1002 银行存款,1012 其他货币资金,1122 应收账款,1123 预付账款,1221 其他应收款,1403 原材料,
  1405 库存商品,1601 固定资产,1602 累计折旧,2001 短期借款,2202 应付账款,2203 预收账款,2211 应付职工薪酬,2221 应交税费,
  222101 应交增值税,222102 应交企业所得税,2241 其他应付款,2501 长期借款,4001 实收资本,4101 盈余公积,4103 本年利润,
  4104 利润分配,5001 生产成本,6001 主营业务收入,6301 营业外收入,6401 主营业务成本,6601 销售费用,6602 管理费用,6603 财务费用`
    .split(',')
    .map((account) => account.trim().split(' ') as [code: string, name: string])
/** It only heads the accounts whose codes begin with its own. */
const HEADINGS = ['2221']

/** Where the money that documents move stands in the accounts. */
type Booked = Exclude<BookAccount, 'expenses' | 'elsewhere'>
const CODES: Record<Booked, string> = {
  cash: '1002',
  receivable: '1122',
  payable: '2202',
  advances: '1221',
  wages_due: '2211',
  revenue: '6001',
  refunds: '6001',
  purchases: '6401',
  labour: '6401',
}
const NOUNS = {
  sale: '销售',
  sale_return: '销售退货',
  purchase: '采购',
  receipt: '收款',
  payment: '付款',
  noted_payment: '账款',
  advance: '借支',
  wages: '工资',
  wages_paid: '发放工资',
}
type Document = keyof typeof moneyOf
type RowOf<K extends Document> = Parameters<(typeof moneyOf)[K]>[0] & { id: number }

export const ledgerMonth = (books: Books, period: string) =>
  ownRows(books, 'ledger_month', { period })[0] ??
  books.db.insert('ledger_month', {
    factory_id: books.factoryId!,
    period,
    status: 'open',
    last_number: 0,
    sums: {},
  })

function openMonth(books: Books, period: string) {
  const month = ledgerMonth(books, period)
  return month.status === 'closed' ? refuse(`${period} 已结账，不能再记账`) : month
}

/** Adds a voucher to the accounts: from here on the statements count it. */
export function enterVoucher(books: Books, { period, lines }: Voucher) {
  const month = openMonth(books, period)
  const sums = { ...month.sums }
  for (const { account_id, debit, credit } of lines) {
    const [debits, credits] = sums[account_id] ?? [0, 0]
    sums[account_id] = [debits + debit, credits + credit]
  }
  books.db.change('ledger_month', month.id, { sums })
}

type NewVoucher = Pick<Voucher, 'business_date' | 'description' | 'lines'> & Partial<Voucher>

export function writeVoucher(books: Books, voucher: NewVoucher) {
  const period = monthOf(voucher.business_date)
  const month = openMonth(books, period)
  const last_number = month.last_number + 1
  books.db.change('ledger_month', month.id, { last_number })
  const row = books.db.insert('voucher', {
    factory_id: books.factoryId!,
    period,
    voucher_no: `记-${period.replace('-', '')}-${String(last_number).padStart(4, '0')}`,
    status: 'draft',
    document_id: null,
    ...voucher,
  })
  if (row.status === 'posted') enterVoucher(books, row)
  return row
}

/** What was posted stays; an entry of today takes it back. */
export const writeCounterEntry = (books: Books, { voucher_no, lines, document }: Voucher, day = today()) =>
  writeVoucher(books, {
    business_date: day,
    description: `冲正 ${voucher_no}`,
    lines: lines.map(({ account_id, debit, credit }) => ({ account_id, debit: credit, credit: debit })),
    status: 'posted',
    document: document ?? null,
  })

/** A month that is closed takes no more wages, but they are owed nevertheless: today's month takes them. */
const dayForWages = (books: Books, day: string) =>
  ownRows(books, 'ledger_month', { period: monthOf(day) })[0]?.status === 'closed' ? today() : day

/** Writes the voucher of a document, or of several that are one to the accounts; for a factory that keeps any. */
function bookkeeper(books: Books) {
  const ids = new Map(ownRows(books, 'ledger_account').map(({ code, id }) => [code, id]))
  return <K extends Document>(kind: K, rows: RowOf<K>[], description?: string) => {
    const movements = rows.flatMap((row) => (moneyOf[kind] as (row: RowOf<K>) => Movement[])(row))
    if (!ids.size || !movements.length) return
    const { day, title } = movements[0]!
    const lines = Object.entries(accountSums(movements))
      .filter(([, fen]) => fen)
      .map(([account, fen]) => ({
        account_id: ids.get(CODES[account as Booked])!,
        debit: Math.max(0, fen),
        credit: Math.max(0, -fen),
      }))
      .sort((one, other) => other.debit - one.debit)
    const noun = NOUNS[kind]
    writeVoucher(books, {
      business_date: kind.startsWith('wages') ? dayForWages(books, day) : day,
      description: description ?? (title && title !== noun ? `${noun} ${title}` : noun),
      lines,
      status: 'posted',
      document: kind,
      document_id: rows.length === 1 ? rows[0]!.id : null,
    })
  }
}

/** To be called with each new document that moves money. */
export const bookDocument = <K extends Document>(books: Books, kind: K, row: RowOf<K>) =>
  bookkeeper(books)(kind, [row])

/**
 * To be called with statements whose figures stand from now on, or that were paid. Together they are one voucher, so that
 * the accounts tell nobody's own wage; what can still be opened again has its own.
 */
export function bookWages(books: Books, kind: 'wages' | 'wages_paid', statements: Row<Salary>[]) {
  const book = bookkeeper(books)
  const together = groupBy(statements, ({ id, status, salary_month, paid_at }) =>
    kind === 'wages' ? `${salary_month} ${isSettled({ status }) || id}` : `${salary_month} ${paid_at}`,
  )
  for (const rows of together.values()) {
    book(kind, rows, `${NOUNS[kind]} ${rows[0]!.salary_month}`)
  }
}

/** Takes back what a document, reversed now, has brought into the accounts. */
export function unbookDocument(books: Books, document_id: number, dayOf?: (voucher: Voucher) => string) {
  for (const voucher of ownRows(books, 'voucher', { document_id, status: 'posted' })) {
    writeCounterEntry(books, voucher, dayOf?.(voucher))
    books.db.change('voucher', voucher.id, { status: 'reversed' })
  }
}

/** A statement that was opened again: its month is to cost what it comes to in the end. */
export const unbookWages = (books: Books, { id }: Row<Salary>) =>
  unbookDocument(books, id, ({ business_date }) => dayForWages(books, business_date))

/** The chart of accounts; when it is new, everything that the factory has traded and paid so far is booked. */
export function openAccounts(books: Books) {
  const { db, factoryId } = books
  const known = ownRows(books, 'ledger_account')
  if (known.length) return known
  for (const [code, name] of CHART)
    db.insert('ledger_account', { factory_id: factoryId!, code, name, is_postable: !HEADINGS.includes(code) })
  const book = bookkeeper(books)
  const every = { factory_id: factoryId }
  const standing = { ...every, status: 'active' }
  const entry = <K extends Document>(kind: K, row: RowOf<K>, day: unknown) => ({
    day: text(day),
    write: () => book(kind, [row]),
  })
  const wages = [...db.each('salary', every)].filter(isSettled)
  const documents = [
    // Its returns are booked by themselves.
    ...[...db.each('sale', standing)].map((row) => entry('sale', { ...row, refunded: 0 }, row.sale_date)),
    ...[...db.each('purchase', standing)].map((row) => entry('purchase', row, row.purchase_date)),
    ...[...db.each('sale_return', standing)].map((row) => entry('sale_return', row, row.return_date)),
    ...[...db.each('receipt', every)].map((row) => entry('receipt', row, row.receipt_date)),
    ...[...db.each('payment', every)].map((row) => entry('payment', row, row.payment_date)),
    ...ownRows(books, 'noted_payment').map((row) => entry('noted_payment', row, row.paid_on)),
    ...ownRows(books, 'borrowing_request').map((row) =>
      entry('advance', row, row.decided_at ?? row.created_at),
    ),
  ]
  documents.sort((one, other) => one.day.localeCompare(other.day))
  for (const { write } of documents) write()
  bookWages(books, 'wages', wages)
  bookWages(
    books,
    'wages_paid',
    wages.filter(({ status }) => status === 'paid'),
  )
  return ownRows(books, 'ledger_account')
}

/** The twelve months of a year; those that are there stay as they are. */
export const openYear = (books: Books, year: number) =>
  monthsOfYear(year).map((month) => ledgerMonth(books, month))

const PROFIT = /^6/
const RETAINED = '4104'

/** What stood in each account before a month, and what the month brought. The profit of former years is retained. */
export function ledgerOf(books: Books, period: string) {
  const accounts = ownRows(books, 'ledger_account').sort((one, other) => one.code.localeCompare(other.code))
  const byAccount = byId(accounts)
  const retained = accounts.find(({ code }) => code === RETAINED)?.id
  const rows = new Map(
    accounts.map(({ id, code, name }) => [id, { id, code, name, opening: 0, debit: 0, credit: 0 }]),
  )
  for (const month of ownRows(books, 'ledger_month')) {
    if (month.period > period) continue
    const isFormerYear = month.period.slice(0, 4) < period.slice(0, 4)
    for (const [key, [debit, credit]] of Object.entries(month.sums)) {
      const id = Number(key)
      const isRetained = isFormerYear && PROFIT.test(byAccount.get(id)!.code)
      const row = rows.get(isRetained ? retained! : id)!
      if (month.period < period) row.opening += debit - credit
      else Object.assign(row, { debit, credit })
    }
  }
  return [...rows.values()].map((row) => ({ ...row, ending: row.opening + row.debit - row.credit }))
}

export const totalOf = (lines: VoucherLine[]) => sum(lines, ({ debit }) => debit)
