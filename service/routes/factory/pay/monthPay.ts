import type { OtherIncomeEntry } from '../../../../src/core/model/pay/wages'
import type { AllFields } from '../../../database'
import { sum, roundQuantity } from '../../../fields'
import { groupBy, yuanOf } from '../base/shared'
import { leaveDaysIn, type MonthLines, type PayKind, type PayLine } from './lines'

/** Income besides piecework and time wages, such as a bonus or an allowance. */
interface Extra extends AllFields<OtherIncomeEntry> {
  amount: number
  description: string
}

const ofKinds = (lines: PayLine[], ...kinds: PayKind[]) => lines.filter(({ kind }) => kinds.includes(kind))
const fenOfKinds = (lines: PayLine[], ...kinds: PayKind[]) => sum(ofKinds(lines, ...kinds), ({ fen }) => fen)

const BY_TIME: PayKind[] = ['day', 'hours', 'month']
const EXTRA_INCOME: PayKind[] = ['income', 'allowance', 'attendance', 'arrears']
/** Kinds of pay that are income. The others are deductions. */
export const EARNED: PayKind[] = ['piece', ...BY_TIME, ...EXTRA_INCOME]

/** One entry per payment; the shifts of an allowance are combined. */
function extrasOf(lines: PayLine[], month: string): Extra[] {
  const incomes = ofKinds(lines, 'income', 'arrears').map(({ kind, source, fen, name, day, created_at }) => ({
    id: kind === 'income' ? source : `${kind}-${day}`,
    amount: yuanOf(fen),
    description: name,
    created_at: created_at ?? day,
  }))
  const rules = groupBy(ofKinds(lines, 'allowance', 'attendance'), ({ kind, source }) => `${kind}-${source}`)
  const byRule = [...rules].map(([id, ofRule]) => ({
    id,
    amount: yuanOf(sum(ofRule, ({ fen }) => fen)),
    description: ofRule[0]!.name + (ofRule[0]!.kind === 'allowance' ? ` ${ofRule.length}班` : ''),
    created_at: `${month}-01 00:00:00`,
  }))
  return [...incomes, ...byRule]
}

const quantityOf = (made: PayLine[]) => roundQuantity(sum(made, ({ quantity = 0 }) => quantity))
/** Output quantities in these lines, one row for each unit. */
export const quantitiesIn = (lines: PayLine[]) =>
  [...groupBy(ofKinds(lines, 'piece'), ({ unit = '' }) => unit)].map(([unit, made]) => ({
    quantity: quantityOf(made),
    unit,
  }))

/** A month's wage figures in yuan. Some are repeated under the names that older screens read. */
export function monthFigures({ days, lines, carried, overpaid }: Omit<MonthLines, 'rules'>, month: string) {
  const fen = (...kinds: PayKind[]) => fenOfKinds(lines, ...kinds)
  const [piece, base, other] = [fen('piece'), fen(...BY_TIME), fen(...EXTRA_INCOME)]
  const [advance, fine, tooMuch] = [0 - fen('advance'), 0 - fen('fine'), 0 - fen('overpaid')]
  const total = piece + base + other
  return {
    /** Days on which the person punched in or reported output. */
    work_days: days.length,
    total_quantity: quantityOf(ofKinds(lines, 'piece')),
    quantities: quantitiesIn(lines),
    piece_amount: yuanOf(piece),
    production_amount: yuanOf(piece),
    production_salary: yuanOf(piece),
    base_amount: yuanOf(base),
    base_salary: yuanOf(base),
    /** The same by pay type, which may change within the month. */
    base_by_terms: {
      daily: yuanOf(fen('day')),
      hourly: yuanOf(fen('hours')),
      monthly: yuanOf(fen('month')),
    },
    leave_days: leaveDaysIn(lines),
    /** Part of the salary for days still to come. */
    salary_ahead: yuanOf(sum(lines, ({ ahead = 0 }) => ahead)),
    extras: extrasOf(lines, month),
    other_income: yuanOf(other),
    bonus_amount: yuanOf(other),
    bonus: yuanOf(other),
    borrow_deduct: yuanOf(advance),
    /** Rest of the advances for the next month, because deductions can't exceed the wages. */
    advance_carried: yuanOf(carried),
    attendance_fine: yuanOf(fine),
    /** Overpaid wages of earlier months: deducted now, and carried over to the next month. */
    overpaid_deduct: yuanOf(tooMuch),
    overpaid_carried: yuanOf(overpaid),
    overpaid_items: ofKinds(lines, 'overpaid').map(({ name, fen: lineFen }) => ({
      description: name,
      amount: yuanOf(0 - lineFen),
    })),
    deduct_amount: yuanOf(advance + fine + tooMuch),
    deduction_breakdown: {
      borrow: yuanOf(advance),
      attendance_fine: yuanOf(fine),
      overpaid: yuanOf(tooMuch),
    },
    fine_items: ofKinds(lines, 'fine').map(({ day, late_minutes = 0, early_minutes = 0, fen: lineFen }) => ({
      date: day,
      late_minutes,
      early_minutes,
      amount: yuanOf(0 - lineFen),
    })),
    /** Before and after deductions. */
    total_amount: yuanOf(total),
    net_amount: yuanOf(total - advance - fine - tooMuch),
  }
}
export type MonthFigures = ReturnType<typeof monthFigures>
