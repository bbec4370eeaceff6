/** Amounts of the formal accounts are whole fen. */
export type AmountCents = number

export interface FinanceAccount {
  id: number
  code: string
  name: string
  /** False for headings, which vouchers can't use. If missing, the account can be used. */
  isPostable?: boolean | 0 | 1
}

export interface FinancePeriod {
  /** "YYYY-MM" */
  period: string
  status?: string
}

export interface Voucher {
  id: number
  voucherNo?: string
  businessDate: string
  status: string
  description?: string
  debitTotalCents?: AmountCents
}

/** A new voucher. Each line is a debit or a credit of one account. */
export interface VoucherDraft {
  period: string
  businessDate: string
  description?: string
  lines: { accountId: number; debitCents: AmountCents; creditCents: AmountCents }[]
}

/** The reason for a step such as rejecting or reversing a voucher. */
export interface VoucherReason {
  reason?: string
}

export interface TrialBalanceRow {
  accountId: number
  code: string
  name: string
  openingDebit: AmountCents
  openingCredit: AmountCents
  periodDebit: AmountCents
  periodCredit: AmountCents
  endingDebit: AmountCents
  endingCredit: AmountCents
}

export interface TrialBalance {
  rows?: TrialBalanceRow[]
  debitTotal?: AmountCents
  creditTotal?: AmountCents
  balanced?: boolean
}

export interface IncomeStatement {
  rows?: { code: string; label?: string; amountCents: AmountCents }[]
  revenueCents?: AmountCents
  cogsCents?: AmountCents
  periodExpenseCents?: AmountCents
  preTaxProfitCents?: AmountCents
}

interface BalanceSheetRow {
  code: string
  endingCents: AmountCents
}

export interface BalanceSheet {
  assetRows?: BalanceSheetRow[]
  liabilityRows?: BalanceSheetRow[]
  equityRows?: BalanceSheetRow[]
  assetsCents?: AmountCents
  liabilitiesCents?: AmountCents
  equityCents?: AmountCents
  balanced?: boolean
}

export interface CashFlowStatement {
  operatingInCents?: AmountCents
  operatingOutCents?: AmountCents
  investingInCents?: AmountCents
  investingOutCents?: AmountCents
  financingInCents?: AmountCents
  financingOutCents?: AmountCents
  netChangeCents?: AmountCents
  endingCashCents?: AmountCents
}

/** Compares the unpaid receivables or payables with the balance of their account. */
export interface ReconciliationResult {
  detailCents?: AmountCents
  /**
   * Unpaid amounts that were entered by hand, not included in `detailCents`. The accounts include them only
   * once they are paid.
   */
  notedCents?: AmountCents
  status?: 'balanced' | 'difference' | 'unavailable'
}
