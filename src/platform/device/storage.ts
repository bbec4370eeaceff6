/**
 * Storage that never throws: unavailable storage reads as empty, and `set` and `setJson` return whether the
 * value was stored.
 */
export interface SafeStorage {
  get(key: string): string | null
  set(key: string, value: string): boolean
  remove(key: string): void
  /** The stored JSON, or undefined when there is none or it can't be read. */
  getJson<T>(key: string): T | undefined
  setJson(key: string, value: unknown): boolean
}

/**
 * Key prefix of cached responses in `localStorage`, used where there is neither a service worker nor a
 * database.
 */
export const RESPONSE_KEY_PREFIX = 'tlx-answers-v1'

/**
 * Deletes the responses cached in `localStorage`, at sign-out and to make room for other values. Returns
 * whether there were any.
 */
export function deleteStoredResponses(): boolean {
  try {
    const { localStorage: store } = window
    const keys = Object.keys(store).filter((key) => key.startsWith(RESPONSE_KEY_PREFIX))
    for (const key of keys) store.removeItem(key)
    return keys.length > 0
  } catch {
    return false
  }
}

/** Wraps a browser storage. When it is full, cached responses are deleted and the write is repeated. */
export function safeStorage(open: () => Storage): SafeStorage {
  const attempt = <T>(action: (storage: Storage) => T, otherwise: T): T => {
    try {
      return action(open())
    } catch {
      return otherwise
    }
  }
  const get = (key: string) => attempt((storage) => storage.getItem(key), null)
  const set = (key: string, value: string): boolean =>
    attempt((storage) => {
      storage.setItem(key, value)
      return true
    }, false) ||
    (deleteStoredResponses() && set(key, value))
  return {
    get,
    set,
    remove: (key) => attempt((storage) => storage.removeItem(key), undefined),
    getJson<T>(key: string) {
      const text = get(key)
      if (!text) return undefined
      return attempt(() => JSON.parse(text) as T, undefined)
    },
    setJson: (key, value) => set(key, JSON.stringify(value)),
  }
}

/**
 * Whether the browser blocks storage, as in some private windows. Only meaningful after a failed write,
 * because it is also true while nothing is stored.
 */
export function isStorageForbidden() {
  try {
    return !window.localStorage.length
  } catch {
    return true
  }
}

export const localStore = safeStorage(() => window.localStorage)
export const sessionStore = safeStorage(() => window.sessionStorage)
