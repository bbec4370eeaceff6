export { groupBy } from '../../../../src/core/groupBy.ts'
import Decimal from 'decimal.js'
import type { AuditLogEntry } from '../../../../src/core/model/office/audit'
import type { ApiRequest } from '../../../api'
import type { Fields, Filter, Kind, Kinds, PageQuery, QueryArguments, Row, Where } from '../../../database'
import { number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { requestedPage } from '../../../resource'

declare module '../../../database' {
  interface Kinds {
    audit: AuditLine
  }
}

type AuditLine = Omit<AuditLogEntry, 'id' | 'created_at'> & { user_id: number }

/** Converts fen to yuan, the unit of the factory API. Sums are computed in fen. */
export const yuanOf = (fen: number) => fen / 100

/** Price of a quantity in yuan, or `percent` of it, rounded to whole fen only at the end. */
export const timesPrice = (quantity: Decimal.Value, price: Decimal.Value, percent = 100) =>
  new Decimal(quantity).times(price).times(percent).div(100).toDecimalPlaces(2).toNumber()

export const isBoss = (request: ApiRequest) => request.user.factory_role === 'boss'
export function needBoss(request: ApiRequest) {
  if (!request.factoryId || !isBoss(request)) refuse('仅老板可以进行此操作', 403)
}

const MAX_NUMBER = 1e8
const inBounds = (amount: number) => (amount >= MAX_NUMBER ? refuse('数字太大：要小于 1 亿') : amount)

/**
 * Parses a number above 0, or refuses the request with the given message. Refuses 100 million or more too.
 */
export function positive(value: unknown, demand: string) {
  const amount = inBounds(number(value))
  return amount > 0 ? amount : refuse(demand)
}

/** Parses a price, rate or count from 0 to below 100 million, or refuses it. Empty values become 0. */
export function notNegative(value: unknown, demand = '请填写有效金额') {
  const price = value == null || value === '' ? 0 : inBounds(number(value))
  return price >= 0 ? price : refuse(demand)
}

/** Parses an optional number of at least 0. Undefined stays undefined, and an empty value becomes null. */
export const optionalNumber = (value: unknown) =>
  value === undefined ? undefined : text(value) ? notNegative(value, '请填写有效数字') : null

/** The database and the factory's id: enough to read a factory's data without a request. */
export type Books = Pick<ApiRequest, 'db' | 'factoryId'>

/** Returns a row of the factory, or refuses with 404. */
export const ownRow = <K extends Kind>(
  request: Books,
  kind: K,
  id: unknown,
  missing = '记录不存在或已删除',
) => {
  const row = request.db.get(kind, Number(id))
  return row && (row as Fields).factory_id === request.factoryId ? row : refuse(missing, 404)
}

/** The factory's rows that match the condition, oldest first. */
export const ownRows = <K extends Kind, W = Where<K>>(
  request: Books,
  kind: K,
  ...[where]: QueryArguments<K, W>
) => request.db.find(kind, ...([{ factory_id: request.factoryId, ...where }] as unknown as QueryArguments<K>))

/**
 * One page of the factory's rows, newest first, and the total number, by the paging parameters of the
 * request.
 */
export const ownPage = <K extends Kind, W = Where<K>>(
  request: ApiRequest,
  kind: K,
  where: Filter<K, W>,
  options: PageQuery<keyof Row<Kinds[K]> & string> & { defaultSize?: number } = {},
) =>
  request.db.page(
    kind,
    { factory_id: request.factoryId, ...where },
    { ...requestedPage(request.query, options.defaultSize), ...options },
  )

export const byId = <T extends { id: number }>(rows: T[]) => new Map(rows.map((row) => [row.id, row]))
/** Parses a list of ids, without duplicates and invalid values; empty if the value isn't a list. */
export const idsOf = (value: unknown) =>
  Array.isArray(value) ? [...new Set(value.map(Number).filter(Number.isInteger))] : []

/** Returns a callback for the `after` option of `resource`, which logs each change in the audit log. */
export const auditChanges =
  (module: string) =>
  (done: string, { name }: { name: string }, request: ApiRequest) =>
    audit(request, module, `${done}${name}`)

/** Adds an entry to the audit log, which the boss reads. */
export function audit(request: ApiRequest, module: string, action: string) {
  const { id, nickname } = request.user
  request.db.insert('audit', {
    factory_id: request.factoryId,
    module,
    action,
    user_id: id,
    user_name: nickname,
  })
}
