import { addDays, today } from './clock'
import { anyKind, type Database, type Kind, type Kinds, type Row } from './database'
import { without } from './fields'

/**
 * Whatever decides pay has a first day: what is typed today counts from today, and the days before keep what held then. Wages,
 * allowances and the rules for coming every day are written down as such terms:
 *
 *     interface Kinds { salary_rules: Dated<SalaryRules> }
 *     agree(db, 'salary_rules', { factory_id }, before, after)
 */
export type Dated<Terms> = Terms & {
  /** Empty: since ever. The next ones end them. */
  from: string
  agreed_on: string
}

type TermsKind = { [K in Kind]: Kinds[K] extends Dated<object> ? K : never }[Kind]

/** Whose terms they are: a person's, a factory's, a rule's. */
export interface TermsOwner {
  user_id?: number
  /** None: for work of one's own. */
  factory_id: number | null
  rule_id?: number
}

const inOrder = <T extends Dated<object>>(dated: T[]) =>
  [...dated].sort((one, other) => one.from.localeCompare(other.from))

/** In the order in which they hold. */
export const writtenTerms = <K extends TermsKind>(db: Database, kind: K, whose: TermsOwner) =>
  inOrder(db.find(anyKind(kind), { ...whose }) as unknown as (Row<Kinds[K]> & Dated<object>)[])

/** Writes down terms that their place won't tell any more, and answers the last ones. */
export const ensureTerms = <K extends TermsKind>(db: Database, kind: K, whose: TermsOwner, terms: object) =>
  writtenTerms(db, kind, whose).at(-1) ??
  (db.insert(anyKind(kind), { ...whose, ...terms, from: '', agreed_on: '' }) as unknown as Row<Kinds[K]> &
    Dated<object>)

const isSame = (one: object, other: object) =>
  Object.entries(one).every(([field, value]) => Reflect.get(other, field) === value)

/** Notes that other terms hold from today, or since the last ones did. A slip put right on the same day leaves no trace. */
export function changeTerms<T extends object>(
  db: Database,
  kind: TermsKind,
  whose: TermsOwner,
  { before, after, isFirst = false }: { before: T; after: T; isFirst?: boolean },
) {
  if (isSame(before, after)) return
  const day = today()
  const last = ensureTerms(db, kind, whose, before)
  const terms: object = { ...after, agreed_on: day }
  if (isFirst || last.agreed_on === day) db.change(anyKind(kind), last.id, terms)
  else db.insert(anyKind(kind), { ...whose, ...terms, from: day })
}

/** Terms by the day, as they were written down. Where none were ever changed, those of today have always held. */
export function termsByDay<T extends object>(written: Dated<T>[], ofToday: T) {
  const dated = inOrder(written)
  return (day: string): T => dated.findLast(({ from }) => from <= day) ?? ofToday
}

/** All of them, each with the day that ends it. */
export const withEndDates = <T extends Dated<object>>(written: T[]) =>
  inOrder(written).map((terms, place, all) => ({ ...terms, until: all[place + 1]?.from ?? '9999' }))

export interface Former<T> {
  /** The days on which they hold, both included. */
  from: string
  until: string
  terms: T
  now: T
}

/** What was agreed on before the present terms and still counts for days since the given one, the latest first. */
export function formerTerms<T extends Dated<object>>(
  written: T[],
  since: string,
  isAlike: (one: T, other: T) => boolean,
): Former<T>[] {
  const dated = withEndDates(written)
  const now = dated.at(-1)
  return dated
    .slice(0, -1)
    .map((terms) => ({
      from: terms.from > since ? terms.from : since,
      until: addDays(terms.until, -1),
      terms,
      now: now!,
    }))
    .filter(({ from, until, terms }) => from <= until && !isAlike(terms, now!))
    .reverse()
}

/** Has the present terms hold in place of former ones, which were a slip, from their first day or the given one on. */
export function replaceFormer(db: Database, kind: TermsKind, whose: TermsOwner, { from }: Former<object>) {
  const dated = writtenTerms(db, kind, whose)
  const slip = dated.findLast((terms) => terms.from <= from)!
  const present = without(dated.at(-1)!, 'id', 'created_at', 'updated_at')
  if (slip.from === from) db.change(anyKind(kind), slip.id, { ...present, from, agreed_on: slip.agreed_on })
  else db.insert(anyKind(kind), { ...present, from, agreed_on: today() })
}
