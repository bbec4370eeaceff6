/** One page of a list, with the number of rows on all pages. */
export interface ListReply<T> {
  list: T[]
  total: number
  /** "local" when the rows come from this device. */
  source?: string
}

/** The type of the rows in a response. */
export type RowOf<Reply> = Reply extends readonly (infer Row)[]
  ? Row
  : {
      [Field in keyof Reply]-?: NonNullable<Reply[Field]> extends readonly (infer Row)[] ? Row : never
    }[keyof Reply]

const LIST_FIELDS = [
  'list',
  'rows',
  'items',
  'records',
  'products',
  'materials',
  'warehouses',
  'inventory',
  'suppliers',
  'employees',
  'logs',
  'data',
]

/** The rows of a response, whichever field holds them; empty if there is no list. */
export function readList<T>(response: unknown): T[] {
  if (Array.isArray(response)) return response as T[]
  if (response === null || typeof response !== 'object') return []
  const fields = response as Record<string, unknown>
  const found = LIST_FIELDS.map((name) => fields[name]).find(Array.isArray)
  return (found as T[] | undefined) ?? readList<T>(fields.data)
}

/**
 * Fills fields that some services send under another name, in the rows of a response or in a single record.
 * The first name with a value is used. Changes the response itself.
 *
 *     withNames(response, { status: ['status', 'employment_status'] })
 */
export function withNames<Reply>(response: Reply, names: Record<string, string[]>): Reply {
  const rows = readList<Record<string, unknown>>(response)
  for (const record of rows.length ? rows : [Object(response) as Record<string, unknown>])
    for (const [name, sent] of Object.entries(names)) {
      const used = sent.find((each) => record[each] != null)
      if (used && used !== name) record[name] = record[used]
    }
  return response
}

/** The number of rows on all pages; undefined if the service doesn't return it. */
export function readTotal(response: unknown): number | undefined {
  const { total, pagination } = Object(response) as {
    total?: unknown
    pagination?: { total?: unknown } | null
  }
  const counted = total ?? pagination?.total
  return counted == null || Number.isNaN(Number(counted)) ? undefined : Number(counted)
}

/**
 * The rows of a response, with the number of rows on all pages, or in this response if the service doesn't
 * return it.
 */
export function readPage<T>(response: unknown): ListReply<T> {
  const list = readList<T>(response)
  const total = readTotal(response) ?? list.length
  return {
    ...(response !== null && typeof response === 'object' && !Array.isArray(response) ? response : {}),
    list,
    total,
  }
}

const ALL_PAGE_SIZE = 100

/** Loads all pages of a list. Returns each row once, even if rows move between pages meanwhile. */
export async function readAllPages<T extends { id: number }>(
  read: (page: { page: number; pageSize: number }) => Promise<unknown>,
  pageSize = ALL_PAGE_SIZE,
): Promise<T[]> {
  const rows = new Map<number, T>()
  for (let page = 1; ; page++) {
    const response = await read({ page, pageSize })
    const list = readList<T>(response)
    const total = readTotal(response)
    const before = rows.size
    for (const row of list) rows.set(row.id, row)
    // Without a total, a full page may be followed by another.
    const isLast = total === undefined ? list.length < pageSize : rows.size >= total
    // Also stops at a page without new rows, because the total may be too high.
    if (isLast || rows.size === before) return [...rows.values()]
  }
}

/** The number of rows in a paged list. If the service returns no total, all pages are loaded. */
export async function countRows(read: (page: { page: number; pageSize: number }) => Promise<unknown>) {
  return readTotal(await read({ page: 1, pageSize: 1 })) ?? (await readAllPages(read)).length
}
