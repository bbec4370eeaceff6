import type { Account } from '../../../accounts'
import { addDays, monthOf } from '../../../clock'
import type { Row } from '../../../database'
import { fenOf, text } from '../../../fields'
import type { Allowance } from '../base/config'
import { groupBy, ownRows } from '../base/shared'
import type { OutputRecord } from '../base/output'
import type { PayFacts } from './facts'
import type { PayLine } from './lines'
import { storedLinesSince } from './payMonths'

/**
 * The day on which the shift containing this moment began; undefined if the moment is outside the given
 * hours.
 */
export function shiftDay(
  { start_time: from, end_time: to }: Pick<Allowance, 'start_time' | 'end_time'>,
  moment: string,
) {
  const [day, time] = [moment.slice(0, 10), moment.slice(11, 16)]
  if (from < to) return time >= from && time <= to ? day : undefined
  if (time >= from) return day
  return time && time <= to ? addDays(day, -1) : undefined
}

/** When the work was done; empty if the report has no time. */
const workedAt = ({ work_date, work_time }: OutputRecord) =>
  work_time ? `${work_date} ${text(work_time).slice(11)}` : ''

const reportsOfShift = ({ books }: PayFacts, person: Account, rule: Allowance, shift: string) =>
  [shift, addDays(shift, 1)]
    .flatMap((work_date) => ownRows(books, 'output', { user_id: person.id, work_date }))
    .filter((record) => shiftDay(rule, workedAt(record)) === shift)

/** One line per allowance and shift, unless an earlier month has paid it. */
export function allowanceLines(
  facts: PayFacts,
  person: Account,
  month: string,
  records: Row<OutputRecord>[],
): PayLine[] {
  return facts.allowances.flatMap((rule) => {
    const shifts = groupBy(records, (record) => shiftDay(rule, workedAt(record)))
    const isPaidBefore = (shift: string) =>
      shift < `${month}-01` &&
      (storedLinesSince(facts.books, person.id, monthOf(shift))?.some(({ lines }) =>
        lines.some(({ kind, source, day }) => kind === 'allowance' && source === rule.id && day === shift),
      ) ||
        reportsOfShift(facts, person, rule, shift).some(({ salary_month }) => salary_month < month))
    return [...shifts.keys()]
      .filter((shift) => shift !== undefined)
      .filter((shift) => rule.from <= shift && shift < rule.until && !isPaidBefore(shift))
      .map((day) => ({ kind: 'allowance', day, fen: fenOf(rule.amount), source: rule.id, name: rule.name }))
  })
}

/** Whether the line paid an allowance for a shift whose reports have all been deleted since. */
export function isWithdrawn(facts: PayFacts, person: Account, { kind, source, day }: PayLine) {
  const rule =
    kind === 'allowance' &&
    facts.allowances.find(({ id, from, until }) => id === source && from <= day && day < until)
  return rule && !reportsOfShift(facts, person, rule, day).length
}
