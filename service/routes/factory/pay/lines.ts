import { leaveText } from '../../../../src/core/model/pay/agreedWage'
import { sum } from '../../../fields'
import type { SalaryRules } from '../base/config'
import type { OutputRecord } from '../base/output'

export type PayKind =
  | 'piece'
  | 'day'
  | 'hours'
  | 'month'
  | 'allowance'
  | 'attendance'
  | 'income'
  /** Corrections of settled months that were paid too little or too much. */
  | 'arrears'
  | 'overpaid'
  | 'fine'
  | 'advance'

/** One amount that a month pays or deducts. All wage figures are sums of such lines. */
export interface PayLine {
  kind: PayKind
  /** The day on which it was earned or recorded. */
  day: string
  /** First day of the period that a monthly salary covers. */
  from?: string
  /** Negative for deductions. */
  fen: number
  /** Id of the record, punch or rule behind the line; for salaries and corrections, of the person. */
  source: number
  name: string
  /** Days of unpaid leave deducted from a monthly salary. */
  leave?: number
  /** Part of a monthly salary for days still to come, in fen. */
  ahead?: number
  quantity?: number
  unit?: string
  /** The price stored on the output record. */
  price?: Pick<OutputRecord, 'unit_price' | 'weight_factor' | 'rate_unit' | 'quality'>
  group_id?: number | null
  late_minutes?: number
  early_minutes?: number
  created_at?: string
}

export interface MonthLines {
  /** Days on which the person punched in or reported output. */
  days: string[]
  lines: PayLine[]
  /**
   * Deductions carried over to the next month, in fen: `carried` for advances, `overpaid` for overpaid wages.
   */
  carried: number
  overpaid: number
  /** The rules by which the salary was calculated. */
  rules: SalaryRules
}

/** Days of unpaid leave deducted in these lines. */
export const leaveDaysIn = (lines: PayLine[]) => sum(lines, ({ leave = 0 }) => leave)

/** Display name of lines with the same name, including deducted leave: 月薪（请假 1 天已扣） */
export const paidForText = (lines: PayLine[]) => lines[0]!.name + leaveText(leaveDaysIn(lines))

export const fenIn = (lines: PayLine[]) => sum(lines, ({ fen }) => fen)

/**
 * Limits deductions, in the given order, to the amount earned. Those for which nothing is left are omitted.
 */
export function limitDeductions(earned: number, wanted: PayLine[]) {
  let left = earned
  return wanted.flatMap((line) => {
    const fen = Math.min(left, -line.fen)
    left -= fen
    return fen > 0 ? [{ ...line, fen: -fen }] : []
  })
}
