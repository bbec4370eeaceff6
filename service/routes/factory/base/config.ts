import type { Allowance as AllowanceTold } from '../../../../src/core/model/office/factory'
import type { Ask } from '../../../api'
import type { Holding } from '../../../database'
import { type Books, groupBy, ownRows } from './shared'

declare module '../../../database' {
  interface Kinds {
    config: Config
    allowance: Holding<Omit<AllowanceTold, 'id'>, Allowance>
    former_allowance: FormerAllowance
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
}

/** Paid once a person and shift for work reported within these hours; they may run past midnight. */
export type Allowance = {
  name: string
  start_time: string
  end_time: string
  amount: number
  enabled: number
}
/** What an allowance was until it was changed or taken away on that day. */
interface FormerAllowance extends Allowance {
  rule_id: number
  until: string
}

/** Each allowance as it was and is, with the days of the shifts that it pays; the first terms hold since ever. */
export function allowanceTerms(books: Books) {
  const former = ownRows(books, 'former_allowance').map((rule) => ({ ...rule, id: rule.rule_id }))
  const present = ownRows(books, 'allowance').map((rule) => ({ ...rule, until: '9999' }))
  return [...groupBy([...former, ...present], ({ id }) => id).values()].flatMap((terms) =>
    terms.map((rule, place) => ({ ...rule, from: terms[place - 1]?.until ?? '' })),
  )
}
