import { addDays, today } from './clock'
import { anyKind, type Database, type Kind, type Kinds, type Row } from './database'
import { without } from './fields'

/**
 * Terms that decide pay, such as wages and allowances, with the first day on which they apply. Each change is
 * stored as a new row that applies from today on, so that earlier days keep their terms:
 *
 *     interface Kinds { salary_rules: Dated<SalaryRules> }
 *     changeTerms(db, 'salary_rules', { factory_id }, { before, after })
 */
export type Dated<Terms> = Terms & {
  /** The first day; empty if the terms have always applied. They apply until the next ones begin. */
  from: string
  agreed_on: string
}

type TermsKind = { [K in Kind]: Kinds[K] extends Dated<object> ? K : never }[Kind]

/** To whom or what the terms belong: a person, a factory or an allowance. */
export interface TermsOwner {
  user_id?: number
  /** Null for a person's own work, outside factories. */
  factory_id: number | null
  rule_id?: number
}

const inOrder = <T extends Dated<object>>(dated: T[]) =>
  [...dated].sort((one, other) => one.from.localeCompare(other.from))

/** The stored terms, earliest first. */
export const storedTerms = <K extends TermsKind>(db: Database, kind: K, owner: TermsOwner) =>
  inOrder(db.find(anyKind(kind), { ...owner }) as unknown as (Row<Kinds[K]> & Dated<object>)[])

/**
 * Returns the latest stored terms. If there are none, it first stores the given ones, as if they had always
 * applied.
 */
export const ensureTerms = <K extends TermsKind>(db: Database, kind: K, owner: TermsOwner, terms: object) =>
  storedTerms(db, kind, owner).at(-1) ??
  (db.insert(anyKind(kind), { ...owner, ...terms, from: '', agreed_on: '' }) as unknown as Row<Kinds[K]> &
    Dated<object>)

const isSame = (one: object, other: object) =>
  Object.entries(one).every(([field, value]) => Reflect.get(other, field) === value)

/**
 * Stores changed terms, which apply from today on; earlier days keep `before`. With `isFirst`, or if the
 * latest terms were also stored today, it replaces those instead, so that a correction on the same day leaves
 * no trace.
 */
export function changeTerms<T extends object>(
  db: Database,
  kind: TermsKind,
  owner: TermsOwner,
  { before, after, isFirst = false }: { before: T; after: T; isFirst?: boolean },
) {
  if (isSame(before, after)) return
  const day = today()
  const last = ensureTerms(db, kind, owner, before)
  const terms: object = { ...after, agreed_on: day }
  if (isFirst || last.agreed_on === day) db.change(anyKind(kind), last.id, terms)
  else db.insert(anyKind(kind), { ...owner, ...terms, from: day })
}

/** Returns a function that gives the terms for a day; `ofToday` if no stored terms apply to it. */
export function termsByDay<T extends object>(stored: Dated<T>[], ofToday: T) {
  const dated = inOrder(stored)
  return (day: string): T => dated.findLast(({ from }) => from <= day) ?? ofToday
}

/**
 * The terms, earliest first, with their end: `until` is the first day of the next ones, or '9999' for the
 * latest.
 */
export const withEndDates = <T extends Dated<object>>(stored: T[]) =>
  inOrder(stored).map((terms, place, all) => ({ ...terms, until: all[place + 1]?.from ?? '9999' }))

/** Former terms, with the current ones in `now`. */
export interface Former<T> {
  /** The first and the last day on which the former terms apply. */
  from: string
  until: string
  terms: T
  now: T
}

/**
 * Former terms that apply to days since the given one and differ from the current ones, latest first. `isAlike`
 * tells whether two terms pay the same; consecutive ones that do count as one.
 */
export function formerTerms<T extends Dated<object>>(
  stored: T[],
  since: string,
  isAlike: (one: T, other: T) => boolean,
): Former<T>[] {
  const dated = inOrder(stored)
  const now = dated.at(-1)!
  const changes = dated.filter((terms, place) => !place || !isAlike(terms, dated[place - 1]!))
  return withEndDates(changes)
    .slice(0, -1)
    .map((terms) => ({
      from: terms.from > since ? terms.from : since,
      until: addDays(terms.until, -1),
      terms,
      now,
    }))
    .filter(({ from, until, terms }) => from <= until && !isAlike(terms, now))
    .reverse()
}

/**
 * Corrects former terms that were a mistake: the current ones apply instead, from the day `from` to the day
 * `until`. Earlier days keep the former ones.
 */
export function replaceFormer(
  db: Database,
  kind: TermsKind,
  owner: TermsOwner,
  { from, until }: Former<object>,
) {
  const dated = storedTerms(db, kind, owner)
  const current = without(dated.at(-1)!, 'id', 'created_at', 'updated_at')
  for (const terms of dated) if (terms.from >= from && terms.from <= until) db.remove(anyKind(kind), terms.id)
  db.insert(anyKind(kind), { ...current, from, agreed_on: today() })
}
