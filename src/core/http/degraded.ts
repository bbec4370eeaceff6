/** A list can't say beside its rows that it is old or incomplete. */
const degradedLists = new WeakSet<object>()

export const markDegraded = (list: unknown[]) => void degradedLists.add(list)

/**
 * True for a copy from this device, and for what the service built while some of its sources were missing. Good enough
 * to look at, but no reason to interrupt anybody or to take something away.
 */
export const isDegraded = (answer: unknown) =>
  Boolean((Object(answer) as { degraded?: unknown }).degraded) || degradedLists.has(Object(answer))
