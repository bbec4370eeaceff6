import { uniqueKey } from '@/platform/device/keys'

/**
 * The idempotency key of a form. Pressing again sends the same entry under the same key, so that the service
 * books it once; a changed value is another entry.
 */
export function useWriteKey(makeKey: () => string = uniqueKey) {
  let key = ''
  let keyed: string | undefined
  return {
    keyOf(entry: unknown): string {
      const now = JSON.stringify(entry)
      if (!key || (keyed ?? now) !== now) key = makeKey()
      keyed = now
      return key
    },
    /**
     * The next entry is a new one even when it looks the same. The late answer to a former entry changes nothing for the
     * one that is on its way.
     */
    renew(of = key) {
      if (of === key) key = ''
    },
    /** Nothing was booked under the key: the corrected entry takes the place of the refused one. */
    leaveToCorrection(of = key) {
      if (of === key) keyed = undefined
    },
    /** The form is opened anew: what was refused stays in the list of unsent writes, for a person to see to. */
    endCorrection() {
      if (keyed === undefined) key = ''
    },
  }
}
export type WriteKey = ReturnType<typeof useWriteKey>
