/** Lists that are old or incomplete. An array has no field for this mark. */
const degradedLists = new WeakSet<object>()

/** Marks a list as old or incomplete, for `isDegraded`. */
export const markDegraded = (list: unknown[]) => void degradedLists.add(list)

/**
 * Whether data is an old copy from this device, or incomplete because some of the service's sources failed.
 * It may be shown, but must not cause a notice or remove anything.
 */
export const isDegraded = (response: unknown) =>
  Boolean((Object(response) as { degraded?: unknown }).degraded) || degradedLists.has(Object(response))
