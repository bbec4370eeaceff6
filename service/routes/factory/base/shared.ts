export { groupBy } from '../../../../src/core/groupBy.ts'
import Decimal from 'decimal.js'
import type { AuditLogEntry } from '../../../../src/core/model/office/audit'
import type { Ask } from '../../../api'
import type { Fields, Filter, Kind, Kinds, PageAsked, Question, Row, Where } from '../../../database'
import { number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { pageAsked } from '../../../resource'

declare module '../../../database' {
  interface Kinds {
    audit: AuditLine
  }
}

type AuditLine = Omit<AuditLogEntry, 'id' | 'created_at'> & { user_id: number }

/** Amounts of the factory travel as yuan; they are added up in whole fen. */
export const yuanOf = (fen: number) => fen / 100

/** What so much of something comes to: exact up to the last step, which gives whole fen. */
export const timesPrice = (quantity: Decimal.Value, price: Decimal.Value, percent = 100) =>
  new Decimal(quantity).times(price).times(percent).div(100).toDecimalPlaces(2).toNumber()

export const isBoss = (ask: Ask) => ask.user.factory_role === 'boss'
export function needBoss(ask: Ask) {
  if (!ask.factoryId || !isBoss(ask)) refuse('仅老板可以进行此操作', 403)
}

const MOST = 1e8
const inBounds = (amount: number) => (amount >= MOST ? refuse('数字太大：要小于 1 亿') : amount)

/** A number above 0, or the demand as a refusal. */
export function positive(value: unknown, demand: string) {
  const amount = inBounds(number(value))
  return amount > 0 ? amount : refuse(demand)
}

/** A price, a rate or a count: a number from 0 on. An empty field is none. */
export function notNegative(value: unknown, demand = '请填写有效金额') {
  const price = value == null || value === '' ? 0 : inBounds(number(value))
  return price >= 0 ? price : refuse(demand)
}

/** A number from 0 on of what a row needn't have: nothing stays nothing. */
export const figure = (value: unknown) =>
  value === undefined ? undefined : text(value) ? notNegative(value, '请填写有效数字') : null

/** What it takes to look into a factory's books, whoever asks. */
export type Books = Pick<Ask, 'db' | 'factoryId'>

/** A row of the factory, or the refusal of one that it doesn't have. */
export const own = <K extends Kind>(ask: Books, kind: K, id: unknown, missing = '记录不存在或已删除') => {
  const row = ask.db.get(kind, Number(id))
  return row && (row as Fields).factory_id === ask.factoryId ? row : refuse(missing, 404)
}

/** The factory's rows whose fields are as asked, oldest first. */
export const ownRows = <K extends Kind, W = Where<K>>(ask: Books, kind: K, ...[where]: Question<K, W>) =>
  ask.db.find(kind, ...([{ factory_id: ask.factoryId, ...where }] as unknown as Question<K>))

/** One page of the factory's rows as the address asks for it, the newest first. */
export const ownPage = <K extends Kind, W = Where<K>>(
  ask: Ask,
  kind: K,
  where: Filter<K, W>,
  how: PageAsked<keyof Row<Kinds[K]> & string> & { usual?: number } = {},
) =>
  ask.db.page(kind, { factory_id: ask.factoryId, ...where }, { ...pageAsked(ask.query, how.usual), ...how })

export const byId = <T extends { id: number }>(rows: T[]) => new Map(rows.map((row) => [row.id, row]))
export const idsOf = (value: unknown) =>
  Array.isArray(value) ? [...new Set(value.map(Number).filter(Number.isInteger))] : []

/** Tells the boss of each change to rows of a plain kind. */
export const audited =
  (module: string) =>
  (done: string, { name }: { name: string }, ask: Ask) =>
    audit(ask, module, `${done}${name}`)

/** Tells the boss what was done, and by whom. */
export function audit(ask: Ask, module: string, action: string) {
  const { id, nickname } = ask.user
  ask.db.insert('audit', { factory_id: ask.factoryId, module, action, user_id: id, user_name: nickname })
}
