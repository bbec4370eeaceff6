import { monthText } from '../../../../src/core/format/dates'
import type { Account } from '../../../accounts'
import { lastDayOf, monthAfter, monthOf } from '../../../clock'
import { within } from '../../../conditions'
import { ownRows } from '../base/shared'
import { fineLines } from './deductions'
import type { PayFacts } from './facts'
import { fenIn, type MonthLines, type PayKind, type PayLine, limitDeductions } from './lines'
import { isByPiece, paidForTime } from './payForTime'
import { isMonthSettled, nextUnsettledMonth, storedLinesSince } from './payMonths'
import { isWithdrawn } from './shiftAllowances'

/** Kinds of pay that are corrected when changes become known after a month was settled. */
const CORRECTED_KINDS: PayKind[] = ['day', 'hours', 'month', 'attendance', 'fine', 'arrears', 'overpaid']

export type LinesOf = (person: Account, month: string) => MonthLines

/**
 * The part of an amount that is left for `month`, after subtracting what the open months before it, from
 * `from` on, already pay or deduct for it. `isIt` selects their lines.
 */
export function remainingFor(
  { books }: PayFacts,
  linesOf: LinesOf,
  { person, month, from }: { person: Account; month: string; from: string },
  fen: number,
  isIt: (line: PayLine) => boolean,
) {
  let left = fen
  let openMonth = nextUnsettledMonth(books, person.id, from)
  while (left && openMonth < month) {
    left -= fenIn(linesOf(person, openMonth).lines.filter(isIt))
    openMonth = nextUnsettledMonth(books, person.id, monthAfter(openMonth))
  }
  return left
}

/**
 * What a settled month should have paid, by current knowledge and the rules of that time, minus what was paid
 * for it. Excludes piecework and allowances, since late reports are paid with the next month. Only an
 * allowance whose reports were all deleted is taken back.
 */
function differenceOf(facts: PayFacts, person: Account, month: string) {
  const { books } = facts
  const statements = storedLinesSince(books, person.id, month)
  if (!statements) return 0
  const isOfMonth = ({ kind, day }: PayLine) => CORRECTED_KINDS.includes(kind) && monthOf(day) === month
  const own = statements.find(({ salary_month }) => salary_month === month)
  const otherPay = own?.lines.filter((line) => line.fen > 0 && !isOfMonth(line)) ?? []
  const reports = ownRows(books, 'output', { user_id: person.id, work_date: within(month) })
  const timed = paidForTime(facts, person, month, reports, (own ?? statements[0])?.rules)
  const due = [...timed, ...limitDeductions(fenIn([...otherPay, ...timed]), fineLines(facts, person, month))]
  const paid = statements.flatMap(({ lines }) => lines)
  const withdrawn = paid.filter((line) => monthOf(line.day) === month && isWithdrawn(facts, person, line))
  return fenIn(due) - fenIn(paid.filter(isOfMonth)) - fenIn(withdrawn)
}

/** One line for each settled month that was paid too little or too much. */
export function settledLines(facts: PayFacts, linesOf: LinesOf, person: Account, month: string): PayLine[] {
  const last = monthAfter(month, -1)
  const noted = facts.lateChangesOf(person).map(({ salary_month }) => salary_month)
  // Time wages continue if a month was settled before its end.
  const months = new Set([...noted, ...(isByPiece(facts, person, last) ? [] : [last])])
  return [...months]
    .filter((before) => before < month && isMonthSettled(facts.books, person.id, before))
    .sort()
    .flatMap((before) => {
      const day = lastDayOf(before)
      const isIt = (line: PayLine) => ['arrears', 'overpaid'].includes(line.kind) && line.day === day
      const difference = differenceOf(facts, person, before)
      const fen = remainingFor(facts, linesOf, { person, month, from: before }, difference, isIt)
      const line = { day, fen, source: person.id }
      if (fen > 0) return { ...line, kind: 'arrears', name: `补发${monthText(before)}工资` }
      return fen ? { ...line, kind: 'overpaid', name: `扣回${monthText(before)}多发工资` } : []
    })
}
