/** An answer of former times, which the page cache gave because no new one came. */
export interface OldCopy {
  /** When the service was asked for it. */
  at: number
  /** Something was booked since, which it lacks. */
  isOvertaken: boolean
}

/** Hears of a copy, also after it was shown, and with nothing that it is none after all. */
export type TellCopy = (copy: OldCopy | undefined) => void
let currentListener: TellCopy = () => undefined

/** Tells of every old copy among what the given work asks for at once. */
export function followCopies<T>(tell: TellCopy, work: () => T): T {
  const before = currentListener
  currentListener = tell
  try {
    return work()
  } finally {
    currentListener = before
  }
}

/** Who hears of copies now; also for what is asked a little later on their behalf. */
export const copyFollower = () => currentListener

/** What a page's answer says of itself: the page cache writes it there. */
export function copyOf(headers?: Headers): OldCopy | undefined {
  const at = headers?.get('X-Kept-Copy')
  return at ? { at: Number(at), isOvertaken: headers!.has('X-Kept-Overtaken') } : undefined
}

/** What is told of several: the oldest, and whether any of them lacks something. */
export const worseOf = (one: OldCopy | undefined, other: OldCopy): OldCopy =>
  one ? { at: Math.min(one.at, other.at), isOvertaken: one.isOvertaken || other.isOvertaken } : other
