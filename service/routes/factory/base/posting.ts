import type { VoucherDraft } from '../../../../src/core/model/books/finance'
import { fenText } from '../../../../src/core/format/money'
import type { ApiRequest } from '../../../api'
import { monthOf, today } from '../../../clock'
import type { StoredForm } from '../../../database'
import { sum } from '../../../fields'
import { refuse } from '../../../refusal'
import { accountSums, type BookAccount, type Movement, moneyOf } from './money'
import { audit, type Books, ownRows } from './shared'

export interface LedgerAccount {
  factory_id: number
  code: string
  name: string
  is_postable: boolean
}

/** An accounting month with the totals of its posted vouchers. */
interface LedgerMonth {
  factory_id: number
  period: string
  status: 'open' | 'closed'
  last_number: number
  /** Debit and credit in fen by account id. */
  sums: Record<number, [debit: number, credit: number]>
}

type SnakeCase<Name> = Name extends `${infer First}${infer Rest}`
  ? `${First extends Lowercase<First> ? First : `_${Lowercase<First>}`}${SnakeCase<Rest>}`
  : ''
type InSnakeCase<T> = { [Name in keyof T as SnakeCase<Name>]: T[Name] }

/** Debit and credit of one account, in fen. */
export type VoucherLine = StoredForm<
  InSnakeCase<Omit<VoucherDraft['lines'][number], 'debitCents' | 'creditCents'>>,
  { account_id: number; debit: number; credit: number }
>

export type Voucher = {
  factory_id: number
  period: string
  business_date: string
  voucher_no: string
  status: string
  description: string
  reason?: string
  lines: VoucherLine[]
  /** Kind and id of the document that the voucher records. The id is null if there are several documents. */
  document?: DocumentKind | null
  document_id: number | null
}

declare module '../../../database' {
  interface Kinds {
    ledger_account: LedgerAccount
    ledger_month: LedgerMonth
    voucher: StoredForm<InSnakeCase<VoucherDraft>, Voucher>
  }
}

/** Accounts with a fixed code in the chart of accounts. */
type CodedAccount = Exclude<BookAccount, 'expenses' | 'elsewhere'>
const CODES: Record<CodedAccount, string> = {
  cash: '1002',
  receivable: '1122',
  payable: '2202',
  advances: '1221',
  wages_due: '2211',
  revenue: '6001',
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
/** A kind of document that moves money. */
export type DocumentKind = keyof typeof moneyOf
export type DocumentOf<K extends DocumentKind> = Parameters<(typeof moneyOf)[K]>[0] & { id: number }

/** Returns the accounting month, creating it if it doesn't exist. */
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

/**
 * Adds a voucher to the totals of its month, from which the statements are computed. Refuses closed months.
 * The voucher's status doesn't change.
 */
export function postVoucher(books: Books, { period, lines }: Voucher) {
  const month = openMonth(books, period)
  const sums = { ...month.sums }
  for (const { account_id, debit, credit } of lines) {
    const [debits, credits] = sums[account_id] ?? [0, 0]
    sums[account_id] = [debits + debit, credits + credit]
  }
  books.db.change('ledger_month', month.id, { sums })
}

type NewVoucher = Pick<Voucher, 'business_date' | 'description' | 'lines'> & Partial<Voucher>

/**
 * Creates a voucher with the next number of its month; also posts it if its status is "posted". Refuses
 * closed months.
 */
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
  if (row.status === 'posted') postVoucher(books, row)
  return row
}

/**
 * Writes the counter entry that reverses a posted voucher, dated today by default. The caller must set the
 * voucher's status to "reversed".
 */
export const writeCounterEntry = (books: Books, { voucher_no, lines, document }: Voucher, day = today()) =>
  writeVoucher(books, {
    business_date: day,
    description: `冲正 ${voucher_no}`,
    lines: lines.map(({ account_id, debit, credit }) => ({ account_id, debit: credit, credit: debit })),
    status: 'posted',
    document: document ?? null,
  })

/** The date for a wage voucher: the given day, or today if its month is already closed. */
export const dayForWages = (books: Books, day: string) =>
  ownRows(books, 'ledger_month', { period: monthOf(day) })[0]?.status === 'closed' ? today() : day

function descriptionOf(kind: DocumentKind, [first]: Movement[], title = first!.title) {
  const noun = NOUNS[kind]
  return title && title !== noun ? `${noun} ${title}` : noun
}

/**
 * Returns a function that writes and posts one voucher for one or more documents, or none if the factory has
 * no accounts or no money moves. Refuses closed months, except for wages, which are then dated today.
 */
export function bookkeeper(books: Books) {
  const ids = new Map(ownRows(books, 'ledger_account').map(({ code, id }) => [code, id]))
  return <K extends DocumentKind>(kind: K, rows: DocumentOf<K>[], title?: string) => {
    const movements = rows.flatMap((row) => (moneyOf[kind] as (row: DocumentOf<K>) => Movement[])(row))
    if (!ids.size || !movements.length) return
    const { day } = movements[0]!
    const lines = Object.entries(accountSums(movements))
      .filter(([, fen]) => fen)
      .map(([account, fen]) => ({
        account_id: ids.get(CODES[account as CodedAccount])!,
        debit: Math.max(0, fen),
        credit: Math.max(0, -fen),
      }))
      .sort((one, other) => other.debit - one.debit)
    writeVoucher(books, {
      business_date: kind.startsWith('wages') ? dayForWages(books, day) : day,
      description: descriptionOf(kind, movements, title),
      lines,
      status: 'posted',
      document: kind,
      document_id: rows.length === 1 ? rows[0]!.id : null,
    })
  }
}

/**
 * Writes the voucher of a new document that moves money, if the factory has accounts, and an entry in the
 * audit log. Call this for each such document.
 */
export function bookDocument<K extends DocumentKind>(request: ApiRequest, kind: K, row: DocumentOf<K>) {
  bookkeeper(request)(kind, [row])
  const movements = (moneyOf[kind] as (row: DocumentOf<K>) => Movement[])(row)
  if (!movements.length) return
  const fen = sum(movements, ({ fen }) => Math.max(0, fen))
  audit(request, '财务', `${descriptionOf(kind, movements)} ${fenText(fen)}`)
}

/**
 * Reverses the vouchers of a document that was cancelled. `dayOf` returns the date of the counter entry, by
 * default today.
 */
export function unbookDocument(books: Books, document_id: number, dayOf?: (voucher: Voucher) => string) {
  for (const voucher of ownRows(books, 'voucher', { document_id, status: 'posted' })) {
    writeCounterEntry(books, voucher, dayOf?.(voucher))
    books.db.change('voucher', voucher.id, { status: 'reversed' })
  }
}
