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

  return {
    during<T>(ask: () => T) {
      let found: OldCopy | undefined
      const asked = followCopies((copy) => (found = worseOf(found, copy)), ask)
      return {
        asked,
        isShown: () => show(found),
        /** Beside what was there before. */
        isAdded: () => show(held && found ? worseOf(held, found) : (found ?? held)),
      }
    },
    isGone: () => show(),
    /** Of when the figures are. */
    time: () => new Date(held?.at ?? Date.now()),
  }
}
