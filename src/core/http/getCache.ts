import { isDegraded } from './degraded'

const DEFAULT_LIFE_MS = 60_000
const LIFE_MS: Record<string, number> = { staff: 300_000 }

const entries = new Map<string, { value: unknown; expiry: number }>()

/**
 * Number of times that entries were dropped. A response that was requested before a drop may be outdated, so
 * it isn't cached.
 */
let drops = 0

const keyOf = (kind: string, args: unknown[]) => [kind, ...args].map((part) => String(part ?? '')).join(':')

/**
 * The cached response to a read; undefined if there is none or it has expired. `args` are compared as text,
 * so objects must be passed as JSON.
 */
export function getCachedAnswer<T>(kind: string, args: unknown[]): T | undefined {
  const key = keyOf(kind, args)
  const entry = entries.get(key)
  if (entry && entry.expiry <= Date.now()) {
    entries.delete(key)
    return undefined
  }
  return entry?.value as T | undefined
}

/** Caches the response to a read for one minute, or for five minutes if its kind is "staff". */
export function putCachedAnswer(kind: string, args: unknown[], value: unknown) {
  entries.set(keyOf(kind, args), { value, expiry: Date.now() + (LIFE_MS[kind] ?? DEFAULT_LIFE_MS) })
}

/** Removes all cached responses of one kind, such as "staff". */
export function dropCachedKind(kind: string) {
  drops++
  for (const key of entries.keys()) if (key === kind || key.startsWith(`${kind}:`)) entries.delete(key)
}

export function clearGetCache() {
  drops++
  entries.clear()
}

/**
 * Returns the cached response if there is one, otherwise requests it with `load` and caches it. An incomplete
 * response, or one that has become outdated meanwhile, is returned but not cached.
 */
export async function cachedRead<T>(kind: string, arg: unknown, load: () => Promise<T>): Promise<T> {
  const cached = getCachedAnswer<T>(kind, [arg])
  if (cached != null) return cached
  const dropsBefore = drops
  const response = await load()
  if (drops === dropsBefore && !isDegraded(response)) putCachedAnswer(kind, [arg], response)
  return response
}
