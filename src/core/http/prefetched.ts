/** A request that the host page sent while the application was still loading. */
interface PrefetchedRequest {
  headers: Record<string, string>
  response: Promise<Response>
  /** Aborts the request. */
  controller: AbortController
  sentAt: number
}

/** Older responses may be outdated. */
const MAX_AGE_MS = 10_000

const prefetchedRequests = () =>
  (window as { prefetchedRequests?: Record<string, PrefetchedRequest> }).prefetchedRequests

/**
 * Returns the prefetched request with this address and headers, each only once; undefined if there is none.
 * One that is too old or has other headers is aborted.
 */
export function takePrefetched(address: string, headers: Headers): PrefetchedRequest | undefined {
  const request = prefetchedRequests()?.[address]
  if (!request) return undefined
  delete prefetchedRequests()![address]
  const isSame =
    [...headers].length === Object.keys(request.headers).length &&
    Object.entries(request.headers).every(([name, value]) => headers.get(name) === value)
  if (isSame && Date.now() - request.sentAt < MAX_AGE_MS) return request
  request.controller.abort()
  return undefined
}

/** Aborts all prefetched requests. Called before a write, because their responses would be outdated. */
export function dropPrefetched() {
  for (const { controller } of Object.values(prefetchedRequests() ?? {})) controller.abort()
  delete (window as { prefetchedRequests?: unknown }).prefetchedRequests
}
