import type { SalarySettings } from '../src/core/model/independent'
import { addDays, today } from './clock'
import type { Database, Holding } from './database'
import { text, typedFen } from './fields'
import { refuse } from './refusal'
import { earnedFen, recordsOf } from './workBook'

declare module './database' {
  interface Kinds {
    pay_terms: Holding<SalarySettings, DatedTerms>
  }
}

export type SalaryType = 'piece' | 'daily' | 'monthly' | 'hourly'
const SALARY_TYPES: SalaryType[] = ['piece', 'daily', 'monthly', 'hourly']
export const salaryType = (asked: unknown, otherwise: SalaryType) =>
  text(asked) ? (SALARY_TYPES.find((type) => type === asked) ?? refuse('薪资方式不正确')) : otherwise

/** What a day, a month or an hour pays, in yuan. */
export const wageRate = (value: unknown) => typedFen(value, '请输入有效的工资标准') / 100

/** What a person is paid by the piece, day, month or hour, and for coming every day. */
export interface PayTerms {
  salary_type: SalaryType
  daily_salary: number | null
  monthly_salary: number | null
  hourly_rate: number | null
  full_attendance_enabled: boolean
  full_attendance_days: number
  full_attendance_bonus: number
}

export const NO_PAY_AGREED: PayTerms = {
  salary_type: 'piece',
  daily_salary: null,
  monthly_salary: null,
  hourly_rate: null,
  full_attendance_enabled: false,
  full_attendance_days: 26,
  full_attendance_bonus: 0,
}

/** The terms alone, of whatever holds them. */
export const payTermsIn = (held: PayTerms): PayTerms => ({
  salary_type: held.salary_type,
  daily_salary: held.daily_salary,
  monthly_salary: held.monthly_salary,
  hourly_rate: held.hourly_rate,
  full_attendance_enabled: held.full_attendance_enabled,
  full_attendance_days: held.full_attendance_days,
  full_attendance_bonus: held.full_attendance_bonus,
})

/** Without a factory, terms are for work of one's own. */
interface Parties {
  user_id: number
  factory_id: number | null
}

/** Terms with their first day (empty: since ever); the next ones end them. */
interface DatedTerms extends PayTerms, Parties {
  from: string
  agreed_on: string
}

/** In the order in which they hold. */
const inOrder = <T extends DatedTerms>(dated: T[]) =>
  [...dated].sort((one, other) => one.from.localeCompare(other.from))
const writtenTerms = (db: Database, parties: Parties) => inOrder(db.find('pay_terms', { ...parties }))

const isNothingAgreed = ({ daily_salary, monthly_salary, hourly_rate }: PayTerms) =>
  !daily_salary && !monthly_salary && !hourly_rate

/** Whether work was booked at the terms that have held since then. */
function hasEarned(db: Database, { user_id, factory_id }: Parties, since: string) {
  if (!factory_id)
    return recordsOf(db, user_id).some((record) => record.work_date >= since && earnedFen(record) > 0)
  return db
    .find('output', { user_id, factory_id })
    .some(({ work_date, amount }) => work_date >= since && amount > 0)
}

/**
 * Notes that other terms hold from today. What was earned before stays as it was agreed, so the former ones are kept
 * with their days. A slip put right on the same day leaves no trace, and the first terms of somebody who has earned
 * nothing yet hold from his first day.
 */
export function agreeOnPay(db: Database, parties: Parties, before: PayTerms, after: PayTerms) {
  const terms = payTermsIn(after)
  if (JSON.stringify(payTermsIn(before)) === JSON.stringify(terms)) return
  const day = today()
  const last = keepPayTerms(db, parties, before)
  const isReplaced = last.agreed_on === day || (isNothingAgreed(last) && !hasEarned(db, parties, last.from))
  if (isReplaced) db.change('pay_terms', last.id, { ...terms, agreed_on: day })
  else db.insert('pay_terms', { ...parties, ...terms, from: day, agreed_on: day })
}

/** Writes down terms that the account won't tell any more, and answers the last ones. */
export const keepPayTerms = (db: Database, parties: Parties, terms: PayTerms) =>
  writtenTerms(db, parties).at(-1) ??
  db.insert('pay_terms', { ...parties, ...payTermsIn(terms), from: '', agreed_on: '' })

/** Terms by the day, as they were written down. Where none were ever changed, those of today have always held. */
export function payTermsBy(written: DatedTerms[], ofToday: PayTerms) {
  const dated = inOrder(written)
  return (day: string): PayTerms => dated.findLast(({ from }) => from <= day) ?? ofToday
}

export const payTermsOf = (db: Database, parties: Parties, ofToday: PayTerms) =>
  payTermsBy(db.find('pay_terms', { ...parties }), ofToday)

export interface FormerTerms {
  /** The days on which they hold, both included. */
  from: string
  until: string
  terms: PayTerms
}

const isSamePay = (one: PayTerms, other: PayTerms) =>
  (['salary_type', 'daily_salary', 'monthly_salary', 'hourly_rate'] as const).every(
    (field) => one[field] === other[field],
  )

/** What was agreed on before the present terms and still pays days since the given one, the latest first. */
export function formerTerms(db: Database, parties: Parties, since: string): FormerTerms[] {
  const dated = writtenTerms(db, parties)
  const present = dated.at(-1)
  return dated
    .slice(0, -1)
    .map((terms, place) => ({
      from: terms.from > since ? terms.from : since,
      until: addDays(dated[place + 1]!.from, -1),
      terms: payTermsIn(terms),
    }))
    .filter(({ from, until, terms }) => from <= until && !isSamePay(terms, present!))
    .reverse()
}

/** Has the present terms hold in place of former ones, which were a slip, from their first day or the given one on. */
export function replaceFormerTerms(db: Database, parties: Parties, { from }: FormerTerms) {
  const dated = writtenTerms(db, parties)
  const [slip, present] = [dated.findLast((terms) => terms.from <= from)!, dated.at(-1)!]
  if (slip.from === from) return db.change('pay_terms', slip.id, payTermsIn(present))
  return db.insert('pay_terms', { ...parties, ...payTermsIn(present), from, agreed_on: today() })
}
