import type { Allowance as AllowanceTold } from '../../../../src/core/model/office/factory'
import type { Ask } from '../../../api'
import type { StoredForm } from '../../../database'
import { changeTerms, type Dated, withEndDates, termsByDay } from '../../../datedTerms'
import { fenOf } from '../../../fields'
import { type Books, groupBy, ownRows } from './shared'

declare module '../../../database' {
  interface Kinds {
    config: Config
    salary_rules: Dated<SalaryRules>
    allowance: StoredForm<Omit<AllowanceTold, 'id'>, Allowance>
    allowance_terms: Dated<Allowance> & { rule_id: number }
  }
}

type Config = {
  values: Record<string, string>
  revision: number
}
export const configOf = (ask: Books) =>
  ownRows(ask, 'config')[0] ?? { id: 0, values: {} as Record<string, string>, revision: 1 }

export function changeConfig(ask: Ask, updates: Record<string, string>) {
  const { id, values, revision } = configOf(ask)
  const next = { values: { ...values, ...updates }, revision: revision + 1 }
  if (id) ask.db.change('config', id, next)
  else ask.db.insert('config', { factory_id: ask.factoryId, ...next })
  const [before, after] = [values, next.values].map(salaryRulesIn)
  changeTerms(ask.db, 'salary_rules', { factory_id: ask.factoryId }, { before: before!, after: after! })
}

/** By which a monthly salary is worked out, and what coming every day pays. */
export interface SalaryRules {
  /** For how many days the salary stands, where that isn't the whole month. */
  fullDays: number
  /** In fen. */
  bonus: number
}

/** As the settings show it, as long as nobody has typed another. */
const USUAL_FULL_DAYS = 26

function salaryRulesIn(config: Record<string, string>): SalaryRules {
  if (config.full_attendance_enabled !== '1') return { fullDays: 0, bonus: 0 }
  const fullDays = Number(config.full_attendance_days) || USUAL_FULL_DAYS
  return { fullDays, bonus: fenOf(config.full_attendance_bonus) }
}

/** The rules of a day; how many days make a month, and its bonus, are known at its end. */
export const salaryRulesBy = (books: Books) =>
  termsByDay<SalaryRules>(ownRows(books, 'salary_rules'), salaryRulesIn(configOf(books).values))

/** Paid once a person and shift for work reported within these hours; they may run past midnight. */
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

/** To be called with each change of an allowance: without one before, or after, there was none, or is none any more. */
export function agreeOnAllowance(
  ask: Ask,
  rule_id: number,
  { before, after }: { before?: Allowance; after?: Allowance },
) {
  const none = { ...allowanceIn((before ?? after)!), enabled: 0 }
  const terms = { before: before ? allowanceIn(before) : none, after: after ? allowanceIn(after) : none }
  changeTerms(ask.db, 'allowance_terms', { factory_id: ask.factoryId, rule_id }, terms)
}

/** Each allowance as it was and is, with the days of the shifts that it pays; the first terms hold since ever. */
export function allowanceTerms(books: Books) {
  const changed = groupBy(ownRows(books, 'allowance_terms'), ({ rule_id }) => rule_id)
  const others = ownRows(books, 'allowance').filter(({ id }) => !changed.has(id))
  const terms = [
    ...[...changed.values()].flatMap(withEndDates),
    ...others.map((rule) => ({ ...rule, rule_id: rule.id, from: '', until: '9999' })),
  ]
  return terms.filter(({ enabled }) => enabled).map((rule) => ({ ...rule, id: rule.rule_id }))
}
