import {
  computed,
  getCurrentInstance,
  onActivated,
  onDeactivated,
  onScopeDispose,
  shallowReactive,
  watch,
} from 'vue'
import { followCopies, type OldCopy, worseOf } from '@/core/http/copies'
import { isRejection } from '@/core/http/errors'

interface Shown {
  copy?: OldCopy | undefined
  /** Why there is nothing to show. */
  failure?: unknown
}
/** By what has loaded them. */
const shown = shallowReactive(new Map<object, Shown & { reload: () => unknown }>())

/** What the pages in sight show of former times; nothing while all of it is new. */
export const shownCopies = computed(() =>
  [...shown.values()].reduce<OldCopy | undefined>(
    (worst, { copy }) => (copy ? worseOf(worst, copy) : worst),
    undefined,
  ),
)

const toldInPlace = shallowReactive(new Map<object, unknown[]>())

/** For what shows failures where the content would be: the frame's sign says nothing then. */
export function useToldInPlace(failures: () => unknown[]) {
  const key = {}
  watch(failures, (told) => toldInPlace.set(key, told), { immediate: true, flush: 'sync' })
  onScopeDispose(() => toldInPlace.delete(key))
}

/** Why the pages in sight lack something, unless they say so themselves. */
export const untoldFailure = computed(() => {
  const failures = [...shown.values()].flatMap(({ failure }) => failure ?? [])
  const told = [...toldInPlace.values()].flat()
  return failures.some((failure) => told.includes(failure)) ? undefined : failures[0]
})

/** Asks anew for whatever is shown as an old copy or is missing, and for nothing else. */
export const renewCopies = () => Promise.all([...shown.values()].map(({ reload }) => reload()))

/**
 * Lets the frame's one sign know whether what a list or page has loaded is an old copy, or is missing (`failed`). `during`
 * does the asking, and what it gives back is called once the answer is shown.
 */
export function useCopySign(reload: () => unknown) {
  const key = {}
  let held: Shown = {}
  function show(found: Shown) {
    held = found
    if (found.copy || found.failure) shown.set(key, { ...found, reload })
    else shown.delete(key)
  }
  onScopeDispose(() => shown.delete(key), true)
  if (getCurrentInstance()) {
    onDeactivated(() => shown.delete(key))
    onActivated(() => show(held))
  }

  /** The last asking; what is heard of an earlier one comes too late. */
  let newest = {}
  return {
    during<T>(ask: () => T) {
      const mine = (newest = {})
      /** What stays beside the new rows. */
      let beside: OldCopy | undefined
      let found: OldCopy | undefined
      let isAnswered = false
      const showFound = () => show({ copy: found && beside ? worseOf(beside, found) : (found ?? beside) })
      const asked = followCopies((copy) => {
        found = copy && worseOf(found, copy)
        if (isAnswered && mine === newest) showFound()
      }, ask)
      return {
        asked,
        isShown(isMore = false) {
          isAnswered = true
          if (isMore) beside = held.copy
          showFound()
        },
      }
    },
    /** Nothing could be loaded. What the service refuses is not for this user, and asking again won't help. */
    failed: (failure: unknown) => show(isRejection(failure) ? {} : { failure }),
    isGone: () => show({}),
    /** Of when the figures are. */
    time: () => new Date(held.copy?.at ?? Date.now()),
  }
}
