import { uniqueKey } from '@/platform/device/keys'

interface Attempt {
  key: string
  at: Date
}

/** Entries without an answer, by their form and what they said: whoever left the form may enter them again. */
const unclear = new Map<string, Attempt>()

/**
 * The idempotency key of a form. As long as it stays open, pressing again sends the same entry under the same key, so that
 * the service books it once; a changed value is another entry. With a name, the form also knows again what it sent without
 * an answer before it was left.
 */
export function useWriteKey(makeKey: () => string = uniqueKey, form?: string) {
  let key = ''
  let keyed = ''
  const named = (entry: unknown) => `${form} ${JSON.stringify(entry)}`
  return {
    keyOf(entry: unknown): string {
      const now = JSON.stringify(entry)
      if (!key || keyed !== now) key = makeKey()
      keyed = now
      return key
    },
    /**
     * The next entry is a new one even when it looks the same. The late answer to a former entry changes nothing for the
     * one that is on its way.
     */
    renew(of = key) {
      if (of === key) key = ''
      for (const [entry, attempt] of unclear) if (attempt.key === of) unclear.delete(entry)
    },
    /** Nobody knows whether the service has it. */
    noteUnclear(entry: unknown, of: string) {
      if (form !== undefined) unclear.set(named(entry), { key: of, at: new Date() })
    },
    /** When the same was sent without an answer, by a form that has been left or changed since. */
    sentBefore(entry: unknown): Attempt | undefined {
      const attempt = unclear.get(named(entry))
      return attempt?.key === key ? undefined : attempt
    },
    /** It is that entry again, or another that only looks the same. */
    settle(entry: unknown, { key: before }: Attempt, isSame: boolean) {
      if (isSame) [key, keyed] = [before, JSON.stringify(entry)]
      else unclear.delete(named(entry))
    },
  }
}
export type WriteKey = ReturnType<typeof useWriteKey>
