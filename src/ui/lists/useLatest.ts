import { reactive, ref, shallowRef } from 'vue'

/** Something loaded, as far as it has come. */
export interface Loaded<T> {
  /** Undefined until the first answer. */
  data?: T
  error?: unknown
  loading?: boolean
  reload?: () => unknown
}

/** Loads again and again; only the newest call may change what the page shows. */
export function useLatest<Args extends unknown[], T>(load: (...args: Args) => Promise<T>) {
  const data = shallowRef<T>()
  const error = shallowRef<unknown>()
  const loading = ref(false)
  let newest = 0

  async function reload(...args: Args) {
    const mine = ++newest
    loading.value = true
    try {
      const answer = await load(...args)
      // Nothing is an answer too, unlike none yet.
      if (mine === newest) [data.value, error.value] = [answer ?? (null as T), undefined]
    } catch (failure) {
      if (mine === newest) error.value = failure
    } finally {
      if (mine === newest) loading.value = false
    }
  }
  return reactive({ data, error, loading, reload })
}
