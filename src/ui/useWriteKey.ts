import { uniqueKey } from '@/platform/keys'

/**
 * The idempotency key of a form. Pressing again sends the same entry under the same key, so that the service
 * books it once; a changed value is another entry.
 */
export function useWriteKey(entry: () => unknown, makeKey: () => string = uniqueKey) {
  let key = ''
  let keyed = ''
  return {
    current(): string {
      const now = JSON.stringify(entry())
      if (!key || now !== keyed) [key, keyed] = [makeKey(), now]
      return key
    },
    /** After a success: the next entry is a new one even when it looks the same. */
    renew() {
      key = ''
    },
  }
}
