import type { SalarySettings } from '../src/core/model/independent'
import { monthOf, today } from './clock'
import { since } from './conditions'
import type { Database, StoredForm } from './database'
import {
  changeTerms,
  type Dated,
  formerTerms,
  ensureTerms,
  replaceFormer,
  termsByDay,
  storedTerms,
} from './datedTerms'
import { text, typedFen } from './fields'
import { refuse } from './refusal'
import { earnedFen, recordsOf } from './workBook'

declare module './database' {
  interface Kinds {
    pay_terms: Dated<StoredForm<SalarySettings, PayTerms>> & Parties
  }
}

export type SalaryType = 'piece' | 'daily' | 'monthly' | 'hourly'
const SALARY_TYPES: SalaryType[] = ['piece', 'daily', 'monthly', 'hourly']
/** The requested type of pay, or `otherwise` if the value is empty. Unknown types are refused. */
export const salaryType = (requested: unknown, otherwise: SalaryType) =>
  text(requested) ? (SALARY_TYPES.find((type) => type === requested) ?? refuse('薪资方式不正确')) : otherwise

/** Reads a typed wage per day, month or hour, in yuan. Refuses missing values and those not above 0. */
export const wageRate = (value: unknown) => typedFen(value, '请输入有效的工资标准') / 100

/** How a person is paid: by the piece, day, month or hour, and the bonus for full attendance; in yuan. */
export interface PayTerms {
  salary_type: SalaryType
  daily_salary: number | null
  monthly_salary: number | null
  hourly_rate: number | null
  full_attendance_enabled: boolean
  full_attendance_days: number
  full_attendance_bonus: number
}

/** The default pay terms: piecework, without any agreed wage. */
export const NO_PAY_AGREED: PayTerms = {
  salary_type: 'piece',
  daily_salary: null,
  monthly_salary: null,
  hourly_rate: null,
  full_attendance_enabled: false,
  full_attendance_days: 26,
  full_attendance_bonus: 0,
}

/** Only the pay terms of an object such as an account. */
export const payTermsIn = (source: PayTerms): PayTerms => ({
  salary_type: source.salary_type,
  daily_salary: source.daily_salary,
  monthly_salary: source.monthly_salary,
  hourly_rate: source.hourly_rate,
  full_attendance_enabled: source.full_attendance_enabled,
  full_attendance_days: source.full_attendance_days,
  full_attendance_bonus: source.full_attendance_bonus,
})

/** The person and the factory that pays; null for the person's own work. */
interface Parties {
  user_id: number
  factory_id: number | null
}

/** Whether no wage per day, month or hour is agreed. */
export const isNothingAgreed = ({ daily_salary, monthly_salary, hourly_rate }: PayTerms) =>
  !daily_salary && !monthly_salary && !hourly_rate

/** Whether the person has earned anything since the given day. */
function hasEarned(db: Database, { user_id, factory_id }: Parties, from: string) {
  if (!factory_id)
    return recordsOf(db, user_id).some((record) => record.work_date >= from && earnedFen(record) > 0)
  return db.sum('output', { user_id, factory_id, work_date: since(from) }, 'amount') > 0
}

/** Whether no wage was agreed and nothing was earned since the person joined. */
function isNew(db: Database, parties: Parties, joined: string) {
  const written = storedTerms(db, 'pay_terms', parties)
  const first = Math.max(
    0,
    written.findLastIndex(({ from }) => from <= joined),
  )
  return written.slice(first).every(isNothingAgreed) && !hasEarned(db, parties, joined)
}

/**
 * Stores changed pay terms, which apply from today on. Earlier days keep the former ones. The first terms of
 * a person who has earned nothing yet also apply to earlier days: in the personal ledger to all of them, in a
 * factory only if the person joined it this month, since earlier months may be approved already.
 */
export function changePayTerms(
  db: Database,
  parties: Parties,
  before: PayTerms,
  after: PayTerms,
  joined = '',
) {
  const reachesBack = !parties.factory_id || monthOf(joined) === monthOf(today())
  const isFirst = reachesBack && isNothingAgreed(before) && isNew(db, parties, joined)
  changeTerms(db, 'pay_terms', parties, { before: payTermsIn(before), after: payTermsIn(after), isFirst })
}

/** Stores the pay terms if none are stored yet for this person and factory. */
export const ensurePayTerms = (db: Database, parties: Parties, terms: PayTerms) =>
  ensureTerms(db, 'pay_terms', parties, payTermsIn(terms))

/** Returns a function that gives the pay terms for a day, or `ofToday` if none are stored for it. */
export const payTermsOf = (db: Database, parties: Parties, ofToday: PayTerms) =>
  termsByDay<PayTerms>(db.find('pay_terms', { ...parties }), ofToday)

const WAGE_FIELDS = ['salary_type', 'daily_salary', 'monthly_salary', 'hourly_rate'] as const

/**
 * Former pay terms for days since the given one, the latest first, if their wage differs from the current
 * one. Different terms for full attendance don't count.
 */
export const formerWages = (db: Database, parties: Parties, since: string) =>
  formerTerms(storedTerms(db, 'pay_terms', parties), since, (one, other) =>
    WAGE_FIELDS.every((field) => one[field] === other[field]),
  )
export type FormerWage = ReturnType<typeof formerWages>[number]

/** Applies the current wage to the days of a former one that was a mistake. */
export const replaceFormerWage = (db: Database, parties: Parties, former: FormerWage) =>
  replaceFormer(db, 'pay_terms', parties, former)
