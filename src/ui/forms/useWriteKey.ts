import { uniqueKey } from '@/platform/device/keys'

interface Attempt {
  key: string
  at: Date
}

/** Entries without a response, by form and content, in case the user enters them again. */
const unclear = new Map<string, Attempt>()

/**
 * Manages the idempotency key of a form; `keyOf` returns it. Repeated submits of the same content use the
 * same key, so that the service saves the entry only once; changed content gets a new key. With a form name,
 * it also recognises an entry whose response was lost before the form was closed.
 */
export function useWriteKey(makeKey: () => string = uniqueKey, form?: string) {
  let key = ''
  let keyedContent = ''
  const named = (entry: unknown) => `${form} ${JSON.stringify(entry)}`
  return {
    keyOf(entry: unknown): string {
      const now = JSON.stringify(entry)
      if (!key || keyedContent !== now) key = makeKey()
      keyedContent = now
      return key
    },
    /**
     * Gives the next entry a new key even if its content is the same. Does nothing if `of` is the key of an
     * earlier entry, whose response came late.
     */
    renew(of = key) {
      if (of === key) key = ''
      for (const [entry, attempt] of unclear) if (attempt.key === of) unclear.delete(entry)
    },
    /** Remembers an entry that got no response. */
    noteUnclear(entry: unknown, of: string) {
      if (form !== undefined) unclear.set(named(entry), { key: of, at: new Date() })
    },
    /**
     * The earlier attempt if the same content was sent without a response, by a form that was closed or
     * changed since.
     */
    sentBefore(entry: unknown): Attempt | undefined {
      const attempt = unclear.get(named(entry))
      return attempt?.key === key ? undefined : attempt
    },
    /** Applies the user's answer: the same entry gets its earlier key again, a new one doesn't. */
    settle(entry: unknown, { key: before }: Attempt, isSame: boolean) {
      if (isSame) [key, keyedContent] = [before, JSON.stringify(entry)]
      else unclear.delete(named(entry))
    },
  }
}
export type WriteKey = ReturnType<typeof useWriteKey>
