/*
 * Types for reports on independent work: sums by product, month and day, and a ledger by work
 * place. The summary, trend and daily shapes hold money as Yuan while the ledger shapes hold it as
 * cents, so amounts of the two kinds must be converted before they are added or compared.
 */
import type { IndependentWorkRecord, PaymentMethod, SettledView, Yuan } from './independent'
import type { Flag } from './user'

export interface MonthlySummaryRow {
  product_id?: number
  product_name?: string
  unit?: string
  price?: Yuan
  total_quantity?: number
  total_amount?: Yuan
  total_net_weight?: number
  record_type?: string
  cnt?: number
}

export interface MonthlyTrendRow {
  month: string
  total_amount: Yuan
}

export interface DayFigures {
  submission_count: number
  total_amount: Yuan
  total_quantity: number
  gross_weight: number
  tare_weight: number
  net_weight: number
}

export interface DailyReport {
  days: Array<DayFigures & { work_date: string }>
  totals: DayFigures
}

export interface RecordsReport {
  records: IndependentWorkRecord[]
}

/** What was earned, collected and is still owed in one month, by work place. */
export interface PlaceLedger {
  groups: PlaceLedgerGroup[]
  totals: PlaceLedgerTotals
  cumulative: { unpaidCents: number; unsettledDateCount: number }
  payments: { monthAmountCents: number; count: number; list: PlaceLedgerPayment[] }
  /** Piece work and penalties, which this ledger does not count. */
  other?: { pieceCents: number; penaltyCents: number }
}

export interface PlaceLedgerTotals {
  recordCount: number
  earnedCents: number
  paidCents: number
  unpaidCents: number
  unsettledDateCount: number
  /**
   * Text, not a number, so convert it before adding: "1" + "0.5" gives "10.5".
   */
  dayCount: string
  dayRatioRecordCount: number
}

export interface PlaceLedgerGroup extends PlaceLedgerTotals {
  key: string
  name: string
  placeId?: number | null
  settledView: SettledView
  actualWorkDateCount: number
  otherPieceCents: number
  otherPenaltyCents: number
}

export interface PlaceLedgerPayment {
  id: number
  paymentDate: string
  method: PaymentMethod
  amountCents: number
  /**
   * A listed payment can be a voided one, so code that adds up the list itself has to look at this
   * flag.
   */
  voided: boolean
  allocations: Array<{ workMonth: string; workDate: string; amountCents: number }>
}

export interface PlaceLedgerRecord {
  id: number
  workDate: string
  workTime?: string | null
  workContent?: string | null
  recordType: string
  settlementMode: string
  rateCents?: number | null
  workHours?: number | null
  /**
   * Test for null before converting: Number(null) is 0, which would look like a real count of zero
   * days.
   */
  dayCount?: number | string | null
  amountCents: number
  paidCents: number
  unpaidCents: number
  paidOnWorkday?: Flag
  settledView: SettledView
  placeId?: number | null
  placeName?: string
}
