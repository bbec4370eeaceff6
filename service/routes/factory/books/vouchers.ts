/*
 * Serves the chart of accounts, the accounting months and the vouchers. A voucher entered by hand
 * is checked line by line, stored, and then moves from draft through submitted and reviewed to
 * posted, unless it is rejected. Posting and reversing leave the booking itself to base/posting.
 * If a document lies behind a posted voucher, reversing either undoes that document first or is
 * refused, so that documents and ledger keep agreeing.
 */
import type {
  FinanceAccount,
  FinancePeriod,
  Voucher as VoucherResponse,
  VoucherReason,
} from '../../../../src/core/model/books/finance'
import type { Api, ApiRequest } from '../../../api'
import { monthOf, today } from '../../../clock'
import { definedOnly } from '../../../conditions'
import type { Fields, StoredForm, Row, AllFields } from '../../../database'
import { isDay, listOf, number, sum, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { audit, ownRow, ownRows } from '../base/shared'
import { steps } from '../base/steps'
import { deletePayment } from '../trade/debts'
import {
  postVoucher,
  type LedgerAccount,
  type Voucher,
  type VoucherLine,
  writeCounterEntry,
  writeVoucher,
} from '../base/posting'
import { openAccounts, openYear, totalOf } from './ledger'

/**
 * Exclusive limit for one side of a line: 1e12 fen are 10 billion yuan. Even 9,000 such lines add
 * up to 9e15, which a number still holds exactly.
 */
const MAX_FEN = 1e12

/**
 * One total is enough, because debit and credit are equal in every voucher that draftVoucher lets
 * through.
 */
const showVoucher = (row: Row<Voucher>): AllFields<VoucherResponse> => ({
  id: row.id,
  voucherNo: row.voucher_no,
  businessDate: row.business_date,
  status: row.status,
  description: row.description,
  debitTotalCents: totalOf(row.lines),
})
const showAccount = ({ id, code, name, is_postable }: Row<LedgerAccount>): AllFields<FinanceAccount> => ({
  id,
  code,
  name,
  isPostable: is_postable,
})
/**
 * Picks the two fields, so the sums stored with a ledger month stay out of the response.
 */
const showMonth = ({ period, status }: AllFields<FinancePeriod>): AllFields<FinancePeriod> => ({
  period,
  status,
})

function requestedLine(request: ApiRequest, line: Fields): VoucherLine {
  const account = ownRow(request, 'ledger_account', line.accountId, '科目不存在')
  // Headings such as 2221 only group other accounts.
  if (!account.is_postable) refuse(`${account.code} ${account.name} 不能直接记账`)
  const [debit, credit] = [line.debitCents, line.creditCents].map((cents) => number(cents ?? 0)) as [
    number,
    number,
  ]
  const isWhole = [debit, credit].every((fen) => Number.isInteger(fen) && fen >= 0 && fen < MAX_FEN)
  // Refuses a line with both sides zero or both positive: 100 and 0 compare true with false and
  // pass, 0 and 0 compare false with false and don't.
  if (!isWhole || debit > 0 === credit > 0) refuse('每条分录必须且只能填写借方或贷方')
  return { account_id: account.id, debit, credit }
}

function draftVoucher(request: ApiRequest) {
  const business_date = text(request.body.businessDate)
  if (!isDay(business_date)) refuse('请选择有效的业务日期')
  const period = monthOf(business_date)
  // The month follows from the date. A period in the request is optional and only has to agree.
  if (text(request.body.period) && request.body.period !== period) refuse('业务日期不在所选会计期间')
  // Asks only whether the month exists, not whether it is open, so a date in a closed month gets
  // past this line.
  if (!ownRows(request, 'ledger_month', { period }).length) refuse(`${period} 的会计期间尚未建立，请先初始化`)
  const lines = listOf(request.body.lines).map((line) => requestedLine(request, line))
  if (lines.length < 2) refuse('至少需要两条分录')
  // Each line has exactly one positive side, so equal totals can't be zero here.
  if (totalOf(lines) !== sum(lines, ({ credit }) => credit)) refuse('借贷合计必须相等且大于零')
  return showVoucher(
    writeVoucher(request, { business_date, description: text(request.body.description, 'address'), lines }),
  )
}

/** The page on which a document is deleted, which also reverses its voucher. */
const PAGES_FOR_DELETION: Partial<Record<string, string>> = {
  sale: '「销售管理」',
  sale_return: '「销售管理」',
  purchase: '「采购管理」',
}
/** Documents that can only be deleted by reversing their voucher. */
const DELETED_WITH_VOUCHER: Partial<Record<string, (request: ApiRequest, id: number) => unknown>> = {
  receipt: (request, id) => deletePayment(request, 'sale', id),
  payment: (request, id) => deletePayment(request, 'purchase', id),
  // Earlier versions created vouchers for repairs.
  maintenance: (request, id) => request.db.change('maintenance', id, { cost: 0 }),
}

/**
 * Refuses to reverse only the voucher of a document, because the document would still count, for example as a
 * debt.
 */
function needOwnVoucher({ document, document_id, description }: Row<Voucher>) {
  // A voucher entered by hand has no document that could go on counting.
  if (!document) return
  const place = document_id && PAGES_FOR_DELETION[document]
  refuse(
    place
      ? `这张凭证记的是「${description}」，请到${place}删除这笔单据，凭证会随它冲正`
      : `这张凭证随「${description}」自动入账，不能单独冲正`,
  )
}

const requestedReason = (request: ApiRequest): StoredForm<VoucherReason> => ({
  reason: text(request.body.reason) || refuse('请填写原因'),
})

/** Endpoints for the chart of accounts, for creating accounting months, and for vouchers. */
export function addVoucherRoutes(api: Api) {
  api.get('/factory/finance/accounts', (request) => {
    return ownRows(request, 'ledger_account').map(showAccount)
  })
  api.post('/factory/finance/accounts/init', (request) => {
    audit(request, '财务', '初始化会计科目')
    // If accounts exist, openAccounts returns them and books nothing, so the call can be repeated.
    return openAccounts(request).map(showAccount)
  })
  api.get('/factory/finance/periods', (request) => {
    const months = ownRows(request, 'ledger_month').map(showMonth)
    return months.sort((one, other) => other.period.localeCompare(one.period))
  })
  api.post('/factory/finance/periods/init', (request) => {
    const year = number(request.body.year ?? today().slice(0, 4))
    if (!Number.isInteger(year) || year < 2000 || year > 2100) refuse('年份不正确')
    // Creates only the missing months; existing ones keep their status.
    return openYear(request, year).map(showMonth)
  })

  const path = '/factory/finance/vouchers'
  api.get(path, (request) => {
    const period = text(request.query.period) || monthOf(today())
    const rows = ownRows(request, 'voucher', {
      period,
      ...definedOnly({ status: request.query.status || undefined }),
    })
    // Vouchers of the same day are ordered by id, so the one written last comes first.
    const newestFirst = (one: Row<Voucher>, other: Row<Voucher>) =>
      other.business_date.localeCompare(one.business_date) || other.id - one.id
    return rows.sort(newestFirst).map(showVoucher)
  })
  api.post(path, draftVoucher)
  const common = { view: () => showVoucher }
  steps(api, path, 'voucher', {
    submit: { ...common, from: ['draft'], to: 'submitted' },
    approve: { ...common, from: ['submitted'], to: 'reviewed' },
    reject: {
      ...common,
      from: ['submitted'],
      to: 'rejected',
      // No step here starts from rejected, so the voucher ends there.
      take: (_, request) => requestedReason(request),
    },
    post: {
      ...common,
      from: ['reviewed'],
      to: 'posted',
      take(voucher, request) {
        postVoucher(request, voucher)
        audit(request, '财务', `过账凭证 ${voucher.voucher_no}`)
        return {}
      },
    },
    reverse: {
      ...common,
      from: ['posted'],
      to: 'reversed',
      take(voucher, request) {
        // Read before anything is changed, so a missing reason refuses the request while the
        // document is still untouched.
        const reason = requestedReason(request)
        const undo = DELETED_WITH_VOUCHER[voucher.document ?? '']
        // A receipt or payment is deleted together with its voucher. Other documents are refused,
        // and a voucher entered by hand goes straight on to the counter entry.
        if (undo && voucher.document_id) undo(request, voucher.document_id)
        else needOwnVoucher(voucher)
        writeCounterEntry(request, voucher)
        audit(request, '财务', `冲正凭证 ${voucher.voucher_no}`)
        return reason
      },
    },
  })
}
