import type { Ask } from '../../api'
import { addDays, daysOfMonth } from '../../clock'
import type { Fields } from '../../database'
import { ownRows } from './shared'

/** From then on a statement's figures stand, and nothing that it pays may change. */
const SETTLED = ['approved', 'partially_paid', 'paid']
export const isSettled = ({ status, locked }: Fields) => Boolean(locked) || SETTLED.includes(String(status))

export const sealOf = (ask: Ask, userId: number, month: string) =>
  ownRows(ask, 'person_seal', { user_id: userId, month })[0]

export const isClosed = (ask: Ask, userId: number, month: string) =>
  Boolean(sealOf(ask, userId, month)) ||
  ownRows(ask, 'salary', { user_id: userId, salary_month: month }).some(isSettled)

const monthAfter = (month: string) => addDays(daysOfMonth(month).at(-1)!, 1).slice(0, 7)

/** The month whose wages pay for work of the given one: work told after its month was settled is paid with the next. */
export function payingMonth(ask: Ask, userId: number, month: string): string {
  return isClosed(ask, userId, month) ? payingMonth(ask, userId, monthAfter(month)) : month
}
