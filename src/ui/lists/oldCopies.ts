import {
  computed,
  getCurrentInstance,
  onActivated,
  onDeactivated,
  onScopeDispose,
  shallowReactive,
  watch,
} from 'vue'
import { followCopies, type OldCopy, mergeCopies } from '@/core/http/copies'
import { isRejection } from '@/core/http/errors'

interface Shown {
  copy?: OldCopy | undefined
  /** Why nothing could be loaded. */
  failure?: unknown
}
/** Outdated data and failures on the visible pages, by their loader. */
const shown = shallowReactive(new Map<object, Shown & { reload: () => unknown }>())

/** How outdated the data on the visible pages is; undefined if all of it is current. */
export const shownCopies = computed(() =>
  [...shown.values()].reduce<OldCopy | undefined>(
    (worst, { copy }) => (copy ? mergeCopies(worst, copy) : worst),
    undefined,
  ),
)

const shownInPlace = shallowReactive(new Map<object, unknown[]>())

/**
 * Registers failures that a component shows in place of its content, so that the frame doesn't show them too.
 */
export function useFailureShownInPlace(failures: () => unknown[]) {
  const key = {}
  watch(failures, (reported) => shownInPlace.set(key, reported), { immediate: true, flush: 'sync' })
  onScopeDispose(() => shownInPlace.delete(key))
}

/** A failure on the visible pages; undefined if any is already shown in place of a component's content. */
export const unreportedFailure = computed(() => {
  const failures = [...shown.values()].flatMap(({ failure }) => failure ?? [])
  const reported = [...shownInPlace.values()].flat()
  return failures.some((failure) => reported.includes(failure)) ? undefined : failures[0]
})

/** Reloads everything on the visible pages that is outdated or missing, and nothing else. */
export const reloadOutdated = () => Promise.all([...shown.values()].map(({ reload }) => reload()))

/**
 * Reports to the frame's status sign whether a list or page shows outdated data, or could not be loaded
 * (`failed`). `during` runs the request; call the returned `markShown` once its response is shown.
 */
export function useDataStatus(reload: () => unknown) {
  const key = {}
  let current: Shown = {}
  function show(next: Shown) {
    current = next
    if (next.copy || next.failure) shown.set(key, { ...next, reload })
    else shown.delete(key)
  }
  onScopeDispose(() => shown.delete(key), true)
  if (getCurrentInstance()) {
    onDeactivated(() => shown.delete(key))
    onActivated(() => show(current))
  }

  /** The latest request. Old copies that are reported for earlier ones are ignored. */
  let latestRequest = {}
  return {
    during<T>(send: () => T) {
      const thisRequest = (latestRequest = {})
      /** How outdated the rows are that stay when more are added. */
      let remainingCopy: OldCopy | undefined
      let newCopy: OldCopy | undefined
      let hasResponse = false
      const showCopies = () =>
        show({
          copy: newCopy && remainingCopy ? mergeCopies(remainingCopy, newCopy) : (newCopy ?? remainingCopy),
        })
      const request = followCopies((copy) => {
        newCopy = copy && mergeCopies(newCopy, copy)
        if (hasResponse && thisRequest === latestRequest) showCopies()
      }, send)
      return {
        request,
        markShown(isMore = false) {
          hasResponse = true
          if (isMore) remainingCopy = current.copy
          showCopies()
        },
      }
    },
    /** Nothing could be loaded. A refusal by the service isn't reported, because retrying won't help. */
    failed: (failure: unknown) => show(isRejection(failure) ? {} : { failure }),
    /** The loaded data is no longer shown. */
    clear: () => show({}),
    /** When the shown data was current. */
    time: () => new Date(current.copy?.at ?? Date.now()),
  }
}
