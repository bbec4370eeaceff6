/** One page of a list, and how many rows there are on all pages. */
export interface ListReply<T> {
  list: T[]
  total: number
  /** "local" when the rows come from this device. */
  source?: string
}

const LIST_FIELDS = ['list', 'rows', 'items', 'records', 'products', 'data'] as const

/** The rows of an answer, whichever way its endpoint wraps them; no rows when there is no list in it. */
export function readList<T>(answer: unknown): T[] {
  if (Array.isArray(answer)) return answer as T[]
  if (answer === null || typeof answer !== 'object') return []
  const fields = answer as Record<string, unknown>
  const found = LIST_FIELDS.map((name) => fields[name]).find(Array.isArray)
  return (found as T[] | undefined) ?? readList<T>(fields.data)
}

/** The rows of an answer with the number of rows on all pages. */
export function readPage<T>(answer: unknown): ListReply<T> {
  const list = readList<T>(answer)
  const total = Number((answer as { total?: unknown } | null)?.total ?? list.length)
  return {
    ...(answer !== null && typeof answer === 'object' && !Array.isArray(answer) ? answer : {}),
    list,
    total,
  }
}
