import { uniqueKey } from '@/platform/device/keys'

/** An entry that is being sent or got no response, so it may be saved. */
export interface Attempt {
  key: string
  /** The form's name and the content. */
  entry: string
  at: Date
  /** The content was changed in the form since. */
  isChanged?: boolean
}

/** Attempts of named forms, by key. */
const unclear = new Map<string, Attempt>()

/**
 * Manages the idempotency key of a form; `keyOf` returns it. Repeated submits of the same content use the
 * same key, so that the service saves the entry only once; changed content gets a new key. With a form name,
 * it also recognises an entry that may be saved already (`sentBefore`).
 */
export function useWriteKey(makeKey: () => string = uniqueKey, form?: string) {
  let key = ''
  let keyedEntry = ''
  const named = (entry: unknown) => `${form} ${JSON.stringify(entry)}`
  return {
    /** The key for an entry that is about to be sent. */
    keyOf(entry: unknown): string {
      const now = named(entry)
      if (!key || keyedEntry !== now) key = makeKey()
      keyedEntry = now
      if (form) unclear.set(key, { key, entry: now, at: new Date() })
      return key
    },
    /**
     * Gives the next entry a new key even if its content is the same. Does nothing if `of` is the key of an
     * earlier entry, whose response came late.
     */
    renew(of = key) {
      if (of === key) key = ''
      unclear.delete(of)
    },
    /** Forgets an attempt that isn't saved, or that the user knows to be another entry. */
    forget: (of: string) => void unclear.delete(of),
    /**
     * An earlier attempt that would be a second entry: this form's last one if its content was changed since,
     * otherwise one with the same content from a form that was closed.
     */
    sentBefore(entry: unknown): Attempt | undefined {
      const now = named(entry)
      const last = unclear.get(key)
      if (last) return last.entry === now ? undefined : { ...last, isChanged: true }
      return [...unclear.values()].find((attempt) => attempt.entry === now)
    },
    /** Sends the same entry again under its earlier key. */
    repeat(attempt: Attempt) {
      ;[key, keyedEntry] = [attempt.key, attempt.entry]
    },
  }
}
export type WriteKey = ReturnType<typeof useWriteKey>
