import type { Api, ApiRequest } from './api'
import { equalsParameter } from './conditions'
import { anyKind, type Fields, type Kind, type Kinds, type QueryArguments, type Row } from './database'
import { number } from './fields'
import { refuse } from './refusal'

/** The fields of a row without its owner, which `resource` adds. */
export type StoredFields<T> = Omit<T, 'user_id' | 'factory_id'>

interface ResourceOptions<T> {
  /** The owner of the rows: the user's factory (the default) or the user. */
  of?: 'factory' | 'user'
  /** Default values of a new row. */
  defaults?: Partial<T>
  /** Query parameters that filter by equality. `search` (or `keyword`) looks for a text in `searched`. */
  filters?: (keyof T & string)[]
  searched?: (keyof T & string)[]
  /**
   * Returns the row to store from the fields that were sent, or refuses them. `before` is the current row,
   * undefined for a new one.
   */
  check: (fields: Fields, request: ApiRequest, before?: Row<T>) => StoredFields<T>
  /** Returns a function that turns a row into its response. Called once for a whole list. */
  view?: (request: ApiRequest) => (row: Row<T>) => object
  beforeDelete?: (row: Row<T>, request: ApiRequest) => void
  /** Called after each write. */
  after?: (done: '新增' | '修改' | '删除', row: Row<T>, request: ApiRequest) => void
}

/** Fields that clients can't set. */
const PROTECTED_FIELDS = [
  'id',
  'user_id',
  'factory_id',
  'created_at',
  'updated_at',
  'expected_snapshot',
  'idempotency_key',
]
/** The body without the fields that clients can't set. */
export const withoutProtectedFields = (body: Fields) =>
  Object.fromEntries(Object.entries(body).filter(([field]) => !PROTECTED_FIELDS.includes(field)))

type Query = Record<string, string | undefined>
const ALL = 1e9
function wholeNumber(value?: string) {
  const requested = Math.max(0, Math.trunc(number(value)) || 0)
  return requested > ALL ? refuse('页码不正确') : requested
}

/**
 * The start and size of the requested page, from a page number or an offset, and the text to search for
 * (`word`). The default size is `defaultSize`, or all rows.
 */
export function requestedPage({ page, pageSize, limit, offset, search, keyword }: Query, defaultSize = ALL) {
  const size = wholeNumber(pageSize) || wholeNumber(limit) || defaultSize
  const start = offset ? wholeNumber(offset) : ((wholeNumber(page) || 1) - 1) * size
  return { start, size, word: search ?? keyword }
}

/**
 * One page of a list that was calculated as a whole, and the total number of rows. For rows in the database,
 * use `ownPage`.
 */
export function paged<T>(rows: T[], query: Query, defaultSize?: number) {
  const { start, size } = requestedPage(query, defaultSize)
  return { list: rows.slice(start, start + size), total: rows.length }
}

/**
 * Declares the endpoints of a simple kind: list (GET), one row (GET /:id), create (POST), change (PUT /:id)
 * and delete (DELETE /:id):
 *
 *     resource(api, '/factory/tool-machines', 'tool_machine', {
 *       check: ({ name, code }) => ({ name: text(name) || refuse('请输入机器名称'), code: text(code) }),
 *     })
 *
 * To handle one of the five differently, declare it on `api` before this: the first declaration counts.
 */
export function resource<K extends Kind>(
  api: Api,
  path: string,
  kind: K,
  options: ResourceOptions<Kinds[K]>,
) {
  const {
    of = 'factory',
    defaults = {},
    filters = [],
    searched = ['name' as keyof Kinds[K] & string],
  } = options
  const { check, view = () => (row) => row, beforeDelete, after } = options
  const ownerOf = (request: ApiRequest): Fields =>
    of === 'user' ? { user_id: request.user.id } : { factory_id: request.factoryId }

  const own = (request: ApiRequest) =>
    request.db.first(kind, ...([{ ...ownerOf(request), id: request.id }] as unknown as QueryArguments<K>)) ??
    refuse('记录不存在或已删除', 404)

  api.get(path, (request) => {
    const wanted = filters.flatMap((field) =>
      request.query[field] ? [[field, equalsParameter(request.query[field])]] : [],
    )
    const where = { ...ownerOf(request), ...Object.fromEntries(wanted) }
    const { list, total } = request.db.page<'any'>(anyKind(kind), where, {
      ...requestedPage(request.query),
      searched,
    })
    return { list: (list as Row<Kinds[K]>[]).map(view(request)), total }
  })
  api.get(`${path}/:id`, (request) => {
    return view(request)(own(request))
  })
  api.post(path, (request) => {
    const fields: object = check({ ...defaults, ...withoutProtectedFields(request.body) }, request)
    const row = request.db.insert(anyKind(kind), { ...fields, ...ownerOf(request) }) as Row<Kinds[K]>
    after?.('新增', row, request)
    return view(request)(row)
  })
  api.put(`${path}/:id`, (request) => {
    const before = own(request)
    request.needUnchanged(view(request)(before))
    const fields = check({ ...before, ...withoutProtectedFields(request.body) }, request, before)
    const row = request.db.change(anyKind(kind), before.id, withoutProtectedFields(fields)) as Row<Kinds[K]>
    after?.('修改', row, request)
    return view(request)(row)
  })
  api.delete(`${path}/:id`, (request) => {
    const row = own(request)
    request.needUnchangedForDeletion(row, view(request)(row))
    beforeDelete?.(row, request)
    request.db.remove(kind, row.id)
    after?.('删除', row, request)
    return { id: row.id }
  })
}
