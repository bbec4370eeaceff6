import type { Account } from '../../../accounts'
import { monthOf } from '../../../clock'
import { fenOf } from '../../../fields'
import type { Advance } from '../base/rows'
import type { PayFacts } from './facts'
import type { PayLine } from './lines'

/**
 * One line for each attendance record, with the fine for being late, leaving early or being absent, or 0.
 * Fines stay due if attendance is switched off later.
 */
export const fineLines = (facts: PayFacts, person: Account, month: string) =>
  facts
    .punchesOf(person, month)
    .map(({ id, punch_date, late_minutes, early_minutes, fine_amount }): PayLine => ({
      kind: 'fine',
      day: punch_date,
      fen: -fenOf(fine_amount),
      source: id,
      name: '考勤罚款',
      late_minutes,
      early_minutes,
    }))

/** The first month that repays the advance. Former members repay it in their last month at the latest. */
function dueFrom(facts: PayFacts, person: Account, { deduct_month }: Advance) {
  const last = facts.isMember(person) ? undefined : facts.exitsOf(person).at(-1)
  return last && monthOf(last.date) < deduct_month ? monthOf(last.date) : deduct_month
}

/**
 * Advances whose repayment starts in this month or earlier. `from` is its first month, and `fen` the amount
 * that settled months haven't deducted yet: 0 if the advance is repaid.
 */
export const advancesDue = (facts: PayFacts, person: Account, month: string) =>
  facts
    .advancesOf(person)
    .filter(({ status }) => ['approved', 'deducted'].includes(status))
    .map((advance) => ({
      id: advance.id,
      from: dueFrom(facts, person, advance),
      fen: fenOf(advance.amount) - (advance.deducted_fen ?? 0),
    }))
    .filter(({ from }) => from <= month)
