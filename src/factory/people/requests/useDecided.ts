import { useWaiting } from '@/ui/lists/useWaiting'
import type { Decision } from './decision'

/**
 * Decisions that wait on this phone to be sent lie over their requests, the last one of each: whoever reads "待审批" there
 * would decide again.
 */
export function useDecided(domain: string | RegExp) {
  const waiting = useWaiting<Decision>(domain)
  return <Request extends { id: number; status: string }>(request: Request) => {
    const last = waiting.value.find(({ url }) => url.includes(`/${request.id}/`))
    return last ? { ...request, status: last.status, isKept: true } : { ...request, isKept: false }
  }
}
