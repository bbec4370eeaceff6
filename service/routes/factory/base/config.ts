import type { Allowance as AllowanceResponse } from '../../../../src/core/model/office/factory'
import type { ApiRequest } from '../../../api'
import type { StoredForm } from '../../../database'
import { changeTerms, type Dated, withEndDates, termsByDay } from '../../../datedTerms'
import { fenOf } from '../../../fields'
import { type Books, groupBy, ownRows } from './shared'

declare module '../../../database' {
  interface Kinds {
    config: Config
    salary_rules: Dated<SalaryRules>
    allowance: StoredForm<Omit<AllowanceResponse, 'id'>, Allowance>
    allowance_terms: Dated<Allowance> & { rule_id: number }
  }
}

type Config = {
  values: Record<string, string>
  revision: number
}
/** The factory's stored settings with their revision; without values and with the id 0 if there are none. */
export const configOf = (request: Books) =>
  ownRows(request, 'config')[0] ?? { id: 0, values: {} as Record<string, string>, revision: 1 }

/** Adds changed settings to the stored ones, and stores the new terms if they affect salaries. */
export function changeConfig(request: ApiRequest, updates: Record<string, string>) {
  const { id, values, revision } = configOf(request)
  const next = { values: { ...values, ...updates }, revision: revision + 1 }
  if (id) request.db.change('config', id, next)
  else request.db.insert('config', { factory_id: request.factoryId, ...next })
  const [before, after] = [values, next.values].map(salaryRulesIn)
  changeTerms(
    request.db,
    'salary_rules',
    { factory_id: request.factoryId },
    { before: before!, after: after! },
  )
}

/** Rules for monthly salaries and for the full-attendance bonus. */
export interface SalaryRules {
  /** Number of working days that a full monthly salary covers; 0 for the whole month. */
  fullDays: number
  /** In fen. */
  bonus: number
}

/** Default of the settings page. */
const USUAL_FULL_DAYS = 26

function salaryRulesIn(config: Record<string, string>): SalaryRules {
  if (config.full_attendance_enabled !== '1') return { fullDays: 0, bonus: 0 }
  const fullDays = Number(config.full_attendance_days) || USUAL_FULL_DAYS
  return { fullDays, bonus: fenOf(config.full_attendance_bonus) }
}

/** Returns a function that gives the salary rules of a day. For a month, use its last day. */
export const salaryRulesBy = (books: Books) =>
  termsByDay<SalaryRules>(ownRows(books, 'salary_rules'), salaryRulesIn(configOf(books).values))

/**
 * An amount in yuan, paid once per person and shift for work reported within these hours. They may run past
 * midnight.
 */
export type Allowance = {
  name: string
  start_time: string
  end_time: string
  amount: number
  enabled: number
}
const allowanceIn = ({ name, start_time, end_time, amount, enabled }: Allowance): Allowance => ({
  name,
  start_time,
  end_time,
  amount,
  enabled,
})

/**
 * Stores the new terms of an allowance, from which pay is calculated. Omit `before` for a new allowance,
 * `after` for a deleted one.
 */
export function changeAllowanceTerms(
  request: ApiRequest,
  rule_id: number,
  { before, after }: { before?: Allowance; after?: Allowance },
) {
  const none = { ...allowanceIn((before ?? after)!), enabled: 0 }
  const terms = { before: before ? allowanceIn(before) : none, after: after ? allowanceIn(after) : none }
  changeTerms(request.db, 'allowance_terms', { factory_id: request.factoryId, rule_id }, terms)
}

/**
 * All terms by which allowances are or were paid, also those of allowances deleted since. Each applies from
 * the day `from` until the day before `until`.
 */
export function allowanceTerms(books: Books) {
  const changed = groupBy(ownRows(books, 'allowance_terms'), ({ rule_id }) => rule_id)
  const others = ownRows(books, 'allowance').filter(({ id }) => !changed.has(id))
  const terms = [
    ...[...changed.values()].flatMap(withEndDates),
    ...others.map((rule) => ({ ...rule, rule_id: rule.id, from: '', until: '9999' })),
  ]
  return terms.filter(({ enabled }) => enabled).map((rule) => ({ ...rule, id: rule.rule_id }))
}
