import type { IncomeSourceLine } from '../../../../src/core/model/reports/sources'
import type { Api, ApiRequest } from '../../../api'
import { oneOf } from '../../../conditions'
import { requestedMonth, sum } from '../../../fields'
import { byId, ownRows } from '../base/shared'
import { INCOME_ACCOUNTS, COST_OF_SALES_ACCOUNTS, EXPENSE_ACCOUNTS } from './financialStatements'
import type { Movement, Source } from '../base/money'
import type { Voucher } from '../base/posting'

/**
 * The lines of the income statement. Wages and purchases are separate lines, although they share an account.
 */
const LINES = { revenue: '收入', cost: '成本', labor: '人工', expense: '期间费用' }
function lineOf(code: string, document: Voucher['document']) {
  if (INCOME_ACCOUNTS.test(code)) return 'revenue'
  if (COST_OF_SALES_ACCOUNTS.test(code)) return document === 'wages' ? 'labor' : 'cost'
  return EXPENSE_ACCOUNTS.test(code) ? 'expense' : undefined
}

/** The page that shows the document of a voucher, with the document selected if the page supports it. */
const DOCUMENT_PAGES: Partial<Record<Movement['document'], (id: number, month: string) => string>> = {
  sale: (id) => `/factory/sales?id=${id}`,
  sale_return: () => '/factory/sales',
  purchase: (id) => `/factory/purchases?id=${id}`,
  noted_payment: () => '/factory/account-period',
  wages: (_, month) => `/factory/salary-center?tab=report&month=${month}`,
}

/** The address of the page that shows a document, or else the month's vouchers. */
export const pageOf = (document: Movement['document'] | null | undefined, id: number, month: string) =>
  (document && DOCUMENT_PAGES[document]?.(id, month)) ?? `/factory/finance/vouchers?period=${month}`

/** The vouchers behind each line of a month's income statement. They add up to its amounts. */
function incomeSources(request: ApiRequest) {
  const period = requestedMonth({ month: request.query.period ?? '' })
  const accounts = byId(ownRows(request, 'ledger_account'))
  const vouchers = ownRows(request, 'voucher', { period, status: oneOf(['posted', 'reversed']) })

  const sourcesOf = (key: string) =>
    vouchers.flatMap((voucher): Source[] => {
      const { id, document, document_id, description, business_date, voucher_no } = voucher
      const own = voucher.lines.filter(
        ({ account_id }) => lineOf(accounts.get(account_id)!.code, document) === key,
      )
      const earned = sum(own, ({ debit, credit }) => credit - debit)
      if (!earned) return []
      return [
        {
          source_type: document ?? 'voucher',
          source_id: document_id ?? id,
          label: description,
          date: business_date,
          amount_cents: key === 'revenue' ? earned : -earned,
          voucher_no,
          route: pageOf(document, document_id ?? 0, period),
        },
      ]
    })
  const lines = Object.entries(LINES).map(([key, label]) => {
    const sources = sourcesOf(key)
    return {
      key,
      label,
      source_basis: sources.length ? 'voucher' : 'none',
      sources,
    } satisfies IncomeSourceLine
  })
  return { period, lines }
}

/** Endpoint for the vouchers behind the income statement. */
export const addIncomeSourceRoutes = (api: Api) =>
  api.get('/finance/reports/income-statement/sources', incomeSources)
