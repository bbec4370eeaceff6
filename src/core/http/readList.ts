/** One page of a list, and how many rows there are on all pages. */
export interface ListReply<T> {
  list: T[]
  total: number
  /** "local" when the rows come from this device. */
  source?: string
}

/** What stands in the rows of an answer. */
export type RowOf<Answer> = Answer extends readonly (infer Row)[]
  ? Row
  : {
      [Field in keyof Answer]-?: NonNullable<Answer[Field]> extends readonly (infer Row)[] ? Row : never
    }[keyof Answer]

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

/** The rows of an answer, whichever way its endpoint wraps them; no rows when there is no list in it. */
export function readList<T>(answer: unknown): T[] {
  if (Array.isArray(answer)) return answer as T[]
  if (answer === null || typeof answer !== 'object') return []
  const fields = answer as Record<string, unknown>
  const found = LIST_FIELDS.map((name) => fields[name]).find(Array.isArray)
  return (found as T[] | undefined) ?? readList<T>(fields.data)
}

/**
 * Fills fields that some services send under another name: in the rows of an answer, or in a single record. The first name
 * with a value counts.
 *
 *     withNames(answer, { status: ['status', 'employment_status'] })
 */
export function withNames<Answer>(answer: Answer, names: Record<string, string[]>): Answer {
  const rows = readList<Record<string, unknown>>(answer)
  for (const record of rows.length ? rows : [Object(answer) as Record<string, unknown>])
    for (const [name, sent] of Object.entries(names)) {
      const used = sent.find((each) => record[each] != null)
      if (used && used !== name) record[name] = record[used]
    }
  return answer
}

/** How many rows there are on all pages; undefined where the service doesn't count them. */
export function readTotal(answer: unknown): number | undefined {
  const { total, pagination } = Object(answer) as { total?: unknown; pagination?: { total?: unknown } | null }
  const counted = total ?? pagination?.total
  return counted == null || Number.isNaN(Number(counted)) ? undefined : Number(counted)
}

/** The rows of an answer with the number of rows on all pages. */
export function readPage<T>(answer: unknown): ListReply<T> {
  const list = readList<T>(answer)
  const total = readTotal(answer) ?? list.length
  return {
    ...(answer !== null && typeof answer === 'object' && !Array.isArray(answer) ? answer : {}),
    list,
    total,
  }
}

const ALL_PAGE_SIZE = 100

/** Every row of a paged list, each once, also when rows move between pages while they are read. */
export async function readAllPages<T extends { id: number }>(
  read: (page: { page: number; pageSize: number }) => Promise<unknown>,
  pageSize = ALL_PAGE_SIZE,
): Promise<T[]> {
  const rows = new Map<number, T>()
  for (let page = 1; ; page++) {
    const answer = await read({ page, pageSize })
    const list = readList<T>(answer)
    const total = readTotal(answer)
    const before = rows.size
    for (const row of list) rows.set(row.id, row)
    // Where nobody counts the rows, more may follow a full page.
    const isLast = total === undefined ? list.length < pageSize : rows.size >= total
    // A service that counts more rows than it gives would be asked for ever.
    if (isLast || rows.size === before) return [...rows.values()]
  }
}

/** How many rows a paged list has; where the service doesn't count them, all pages are read. */
export async function countRows(read: (page: { page: number; pageSize: number }) => Promise<unknown>) {
  return readTotal(await read({ page: 1, pageSize: 1 })) ?? (await readAllPages(read)).length
}
