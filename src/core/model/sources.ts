import type { AmountCents } from './finance'

/** One document behind a figure. */
export interface ResultSource {
  source_type?: string
  source_id?: number
  label?: string
  doc_no?: string
  date?: string
  status?: string
  amount_cents?: AmountCents | null
  voucher_no?: string
  /** The page that shows it, with its query. */
  route?: string
}
