import type { AmountCents } from '../books/finance'

/** A document on which a figure is based. */
export interface ResultSource {
  source_type?: string
  source_id?: number
  label?: string
  doc_no?: string
  date?: string
  status?: string
  amount_cents?: AmountCents | null
  voucher_no?: string
  /** The page that shows the document, with its query. */
  route?: string
}

/** The type of documents on which a line of a statement is based. */
export type SourceBasis = 'voucher' | 'business' | 'none' | 'mixed'

export interface IncomeSourceLine {
  key: string
  label?: string
  source_basis?: SourceBasis
  sources?: ResultSource[] | null
}

/** The sale or purchase behind a receivable or payable. */
export interface TradeDocumentSummary {
  id: number
  trade_no?: string
  party_name?: string | null
  total_amount_cents?: AmountCents
  received_amount_cents?: AmountCents
  paid_amount_cents?: AmountCents
  unpaid_amount_cents?: AmountCents
  status?: string
}

/** A receivable or a payable, with the documents on which it is based. */
export interface TradeSources {
  receivable?: TradeDocumentSummary
  payable?: TradeDocumentSummary
  sources?: ResultSource[]
}
