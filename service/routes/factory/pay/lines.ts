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
  /** What an earlier month came to, after it was settled, beyond what it has paid; or what it has paid too much. */
  | 'arrears'
  | 'overpaid'
  | 'fine'
  | 'advance'

/** One thing that a month pays or takes off. Whatever is told about somebody's wages is a sum of these. */
export interface PayLine {
  kind: PayKind
  /** On which it was earned or written down. */
  day: string
  /** The first of the days that a month's salary is for. */
  from?: string
  /** Below zero for what is taken off. */
  fen: number
  /** The row that it comes from: a record, a punch, a rule. */
  source: number
  name: string
  /** Days of unpaid leave that were taken off a month's salary. */
  leave?: number
  /** What of a month's salary is for days that are still to come. */
  ahead?: number
  quantity?: number
  unit?: string
  /** By which a piece was paid, as it stands on its record. */
  price?: Pick<OutputRecord, 'unit_price' | 'weight_factor' | 'rate_unit' | 'quality'>
  group_id?: number | null
  late_minutes?: number
  early_minutes?: number
  created_at?: string
}

export interface MonthLines {
  /** On which the person punched in or reported output. */
  days: string[]
  lines: PayLine[]
  /** What is left to take off for the next month, in fen: of advances, and of what was paid too much. */
  carried: number
  overpaid: number
  /** By which the salary was worked out. */
  rules: SalaryRules
}

export const leaveDaysIn = (lines: PayLine[]) => sum(lines, ({ leave = 0 }) => leave)

/** What some lines of one name are called where people read them: 月薪（请假 1 天已扣） */
export const paidForText = (lines: PayLine[]) => lines[0]!.name + leaveText(leaveDaysIn(lines))

export const fenIn = (lines: PayLine[]) => sum(lines, ({ fen }) => fen)

/** Takes off what the pay has left to take. */
export function limitDeductions(earned: number, wanted: PayLine[]) {
  let left = earned
  return wanted.flatMap((line) => {
    const fen = Math.min(left, -line.fen)
    left -= fen
    return fen > 0 ? [{ ...line, fen: -fen }] : []
  })
}
