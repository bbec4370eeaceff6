import type { Account } from '../../../accounts'
import { monthOf } from '../../../clock'
import { fenOf } from '../../../fields'
import type { Advance } from '../base/rows'
import type { PayFacts } from './facts'
import type { PayLine } from './lines'

/** What it costs to be late, early or absent. Punching may be switched off by now: a fine that was due stays due. */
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

/** Whoever has left has no later month to pay back in: his last wages take off all that he owes. */
function dueFrom(facts: PayFacts, person: Account, { deduct_month }: Advance) {
  const last = facts.isHere(person) ? undefined : facts.exitsOf(person).at(-1)
  return last && monthOf(last.date) < deduct_month ? monthOf(last.date) : deduct_month
}

/** Money that was lent and is to be taken off by this month, with what is left of it after the settled ones. */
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
