/** A request that the host page sent while the application was still loading. */
interface PrefetchedRequest {
  headers: Record<string, string>
  response: Promise<Response>
  /** Aborts the request. */
  patience: AbortController
  askedAt: number
}

/** Older responses may be outdated. */
const MAX_AGE_MS = 10_000

const prefetchedRequests = () => (window as { askedAhead?: Record<string, PrefetchedRequest> }).askedAhead

/**
 * Returns the prefetched request with this address and headers, each only once; undefined if there is none.
 * An older one, or one with other headers, is aborted.
 */
export function takePrefetched(address: string, headers: Headers): PrefetchedRequest | undefined {
  const question = prefetchedRequests()?.[address]
  if (!question) return undefined
  delete prefetchedRequests()![address]
  const isSame =
    [...headers].length === Object.keys(question.headers).length &&
    Object.entries(question.headers).every(([name, value]) => headers.get(name) === value)
  if (isSame && Date.now() - question.askedAt < MAX_AGE_MS) return question
  question.patience.abort()
  return undefined
}

/** Aborts all prefetched requests. Called before a write, because their responses would be outdated. */
export function dropPrefetched() {
  for (const { patience } of Object.values(prefetchedRequests() ?? {})) patience.abort()
  delete (window as { askedAhead?: unknown }).askedAhead
}
