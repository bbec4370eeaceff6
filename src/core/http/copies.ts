/** A stored response that is shown because no new one arrived. */
export interface OldCopy {
  /** When the response was requested, in ms. */
  at: number
  /** The user has written something since, which the copy lacks. */
  isOutdated: boolean
}

/** Called for each old copy that is shown, and with undefined if a later check finds the data current. */
export type CopyListener = (copy: OldCopy | undefined) => void
let currentListener: CopyListener = () => undefined

/** Calls `onCopy` for each old copy among the responses to requests that `work` starts synchronously. */
export function followCopies<T>(onCopy: CopyListener, work: () => T): T {
  const before = currentListener
  currentListener = onCopy
  try {
    return work()
  } finally {
    currentListener = before
  }
}

/**
 * The current listener for old copies. Get it before an `await`, and pass it to `followCopies` for requests
 * that start later.
 */
export const currentCopyListener = () => currentListener

/** The old copy that a response holds, as its headers say; undefined for a current response. */
export function copyOf(headers?: Headers): OldCopy | undefined {
  const at = headers?.get('X-Kept-Copy')
  return at ? { at: Number(at), isOutdated: headers!.has('X-Kept-Overtaken') } : undefined
}

/** Combines two copies for one notice: the older time, and whether either of them lacks a write. */
export const mergeCopies = (one: OldCopy | undefined, other: OldCopy): OldCopy =>
  one ? { at: Math.min(one.at, other.at), isOutdated: one.isOutdated || other.isOutdated } : other
