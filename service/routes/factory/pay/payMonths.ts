import { monthAfter } from '../../../clock'
import type { Fields } from '../../../database'
import { type Books, ownRows } from '../base/shared'

/** From then on a statement's figures stand, and nothing that it pays may change. */
const SETTLED = ['approved', 'partially_paid', 'paid']
export const isSettled = ({ status, locked }: Fields) => Boolean(locked) || SETTLED.includes(String(status))

export const sealOf = (ask: Books, userId: number, month: string) =>
  ownRows(ask, 'person_seal', { user_id: userId, month })[0]

export const isClosed = (ask: Books, userId: number, month: string) =>
  Boolean(sealOf(ask, userId, month)) ||
  ownRows(ask, 'salary', { user_id: userId, salary_month: month }).some(isSettled)

/** The month whose wages pay for work of the given one: work told after its month was settled is paid with the next. */
export function payingMonth(ask: Books, userId: number, month: string): string {
  return isClosed(ask, userId, month) ? payingMonth(ask, userId, monthAfter(month)) : month
}

/** Devices keep statements; one that is still open has changed with what it pays. */
export function noteWages({ db, factoryId }: Books, userId: number, month: string) {
  for (const statement of db.find('salary', { factory_id: factoryId, user_id: userId, salary_month: month }))
    if (!isSettled(statement)) db.change('salary', statement.id, {})
}
