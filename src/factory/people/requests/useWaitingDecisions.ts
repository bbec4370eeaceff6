import { computed } from 'vue'
import { useWaitingWrites } from '@/ui/lists/useWaitingWrites'
import type { Decision } from '@/core/model/decision'

/**
 * Decisions that wait on this phone to be sent lie over their requests, the last one of each: whoever reads "待审批" there
 * would decide again. The service still counts these as open, so `countIn` says what is really left.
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
  /** How many requests are in that state, by what the service has counted. */
  function countIn(state: 'pending' | Decision['status'], counted?: number) {
    if (counted === undefined) return undefined
    const moved = [...decisions.value.values()].filter((status) => state === 'pending' || status === state)
    return Math.max(0, state === 'pending' ? counted - moved.length : counted + moved.length)
  }
  return { decided, countIn }
}
