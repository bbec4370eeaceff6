import { computed } from 'vue'
import { useWaitingWrites } from '@/ui/lists/useWaitingWrites'
import type { Decision } from '@/core/model/decision'

/**
 * `decided` returns a request as decided while the decision waits in the outbox, so that nobody decides
 * twice. The service still counts such requests as pending: `countIn` corrects that.
 */
export function useWaitingDecisions(domain: string | RegExp) {
  const waiting = useWaitingWrites<Decision>(domain)
  const decisions = computed(
    () =>
      new Map(
        waiting.value
          .map(({ url, status }) => [Number(/\/(\d+)\//.exec(url)?.[1]), status] as const)
          .reverse(),
      ),
  )
  function decided<Request extends { id: number; status: string }>(request: Request) {
    const status = decisions.value.get(request.id)
    return { ...request, status: status ?? request.status, isKept: Boolean(status) }
  }
  /** Number of requests in a state: the service's count, corrected by the waiting decisions. */
  function countIn(state: 'pending' | Decision['status'], counted?: number) {
    if (counted === undefined) return undefined
    const moved = [...decisions.value.values()].filter((status) => state === 'pending' || status === state)
    return Math.max(0, state === 'pending' ? counted - moved.length : counted + moved.length)
  }
  return { decided, countIn }
}
