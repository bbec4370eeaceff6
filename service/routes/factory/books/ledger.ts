import { monthsOfYear } from '../../../clock'
import { plainText, sum } from '../../../fields'
import {
  bookkeeper,
  type DocumentKind,
  type DocumentOf,
  ledgerMonth,
  type VoucherLine,
} from '../base/posting'
import { type Books, byId, ownRows } from '../base/shared'
import { bookWages } from '../pay/bookedWages'
import { isSettled } from '../pay/payMonths'

const CHART =
  `1001 库存现金,1002 银行存款,1012 其他货币资金,1122 应收账款,1123 预付账款,1221 其他应收款,1403 原材料,
  1405 库存商品,1601 固定资产,1602 累计折旧,2001 短期借款,2202 应付账款,2203 预收账款,2211 应付职工薪酬,2221 应交税费,
  222101 应交增值税,222102 应交企业所得税,2241 其他应付款,2501 长期借款,4001 实收资本,4101 盈余公积,4103 本年利润,
  4104 利润分配,5001 生产成本,6001 主营业务收入,6301 营业外收入,6401 主营业务成本,6601 销售费用,6602 管理费用,6603 财务费用`
    .split(',')
    .map((account) => account.trim().split(' ') as [code: string, name: string])
/** Accounts that only group those whose codes begin with theirs. */
const HEADINGS = ['2221']

/** Returns the chart of accounts. If there is none yet, creates it and books all earlier documents. */
export function openAccounts(books: Books) {
  const { db, factoryId } = books
  const existing = ownRows(books, 'ledger_account')
  if (existing.length) return existing
  for (const [code, name] of CHART)
    db.insert('ledger_account', { factory_id: factoryId!, code, name, is_postable: !HEADINGS.includes(code) })
  const book = bookkeeper(books)
  const every = { factory_id: factoryId }
  const active = { ...every, status: 'active' }
  const entry = <K extends DocumentKind>(kind: K, row: DocumentOf<K>, day: unknown) => ({
    day: plainText(day),
    write: () => book(kind, [row]),
  })
  const wages = [...db.each('salary', every)].filter(isSettled)
  const documents = [
    ...[...db.each('sale', active)].map((row) => entry('sale', row, row.sale_date)),
    ...[...db.each('purchase', active)].map((row) => entry('purchase', row, row.purchase_date)),
    ...[...db.each('sale_return', active)].map((row) => entry('sale_return', row, row.return_date)),
    ...[...db.each('receipt', every)].map((row) => entry('receipt', row, row.receipt_date)),
    ...[...db.each('payment', every)].map((row) => entry('payment', row, row.payment_date)),
    ...ownRows(books, 'noted_payment').map((row) => entry('noted_payment', row, row.paid_on)),
    ...ownRows(books, 'advance').map((row) => entry('advance', row, row.decided_at ?? row.created_at)),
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

/** Returns the twelve accounting months of a year, creating those that are missing. */
export const openYear = (books: Books, year: number) =>
  monthsOfYear(year).map((month) => ledgerMonth(books, month))

const PROFIT = /^6/
const RETAINED = '4104'

/**
 * Opening balance, changes and closing balance of each account in a month, in fen; credit balances are
 * negative. Profits of former years count as retained.
 */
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

/** The total of a voucher in fen, which is equal for debit and credit. */
export const totalOf = (lines: VoucherLine[]) => sum(lines, ({ debit }) => debit)
