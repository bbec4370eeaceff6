import {
  computed,
  getCurrentInstance,
  onActivated,
  onDeactivated,
  onScopeDispose,
  shallowReactive,
} from 'vue'
import { followCopies, type OldCopy, worseOf } from '@/core/http/copies'

interface Shown {
  copy: OldCopy
  reload: () => unknown
}
/** By what has loaded them. */
const shown = shallowReactive(new Map<object, Shown>())

/** What the pages in sight show of former times; nothing while all of it is new. */
export const shownCopies = computed(() =>
  [...shown.values()].reduce<OldCopy | undefined>((worst, { copy }) => worseOf(worst, copy), undefined),
)

/** Asks anew for whatever is shown as an old copy, and for nothing else. */
export const renewCopies = () => Promise.all([...shown.values()].map(({ reload }) => reload()))

/**
 * Lets the frame's one sign know whether what a list or page has loaded is an old copy. `during` does the asking, and what
 * it gives back is called once the answer is shown.
 */
export function useCopySign(reload: () => unknown) {
  const key = {}
  let held: OldCopy | undefined
  function show(copy?: OldCopy) {
    held = copy
    if (copy) shown.set(key, { copy, reload })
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
      const showFound = () => show(found && beside ? worseOf(beside, found) : (found ?? beside))
      const asked = followCopies((copy) => {
        found = copy && worseOf(found, copy)
        if (isAnswered && mine === newest) showFound()
      }, ask)
      return {
        asked,
        isShown(isMore = false) {
          isAnswered = true
          if (isMore) beside = held
          showFound()
        },
      }
    },
    isGone: () => show(),
    /** Of when the figures are. */
    time: () => new Date(held?.at ?? Date.now()),
  }
}
