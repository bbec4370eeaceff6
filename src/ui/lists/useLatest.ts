import {
  computed,
  type MaybeRefOrGetter,
  onScopeDispose,
  reactive,
  ref,
  shallowRef,
  toValue,
  watch,
} from 'vue'

/** Something loaded, as far as it has come. */
export interface Loaded<T> {
  /** Undefined until the first answer. */
  data?: T
  error?: unknown
  loading?: boolean
  reload?: () => unknown
}

/**
 * Loads what a screen shows, and only the newest answer counts.
 *
 *     const ledger = useLatest(month, (month) => independentApi.getRecords({ month }))
 *
 * With a question (a month, a tab, a person) it loads by itself, at once and whenever the question changes. A new
 * question clears the old answer, so that March never shows February's rows; a failed reload of the same question keeps
 * it. While the question is undefined nothing is asked. Without a question it loads only when told to (`reload`).
 */
export function useLatest<T>(load: () => Promise<T>): ReturnType<typeof loader<T>>
export function useLatest<Question, T>(
  question: MaybeRefOrGetter<Question | undefined>,
  load: (question: Question) => Promise<T>,
): ReturnType<typeof loader<T>>
export function useLatest<Question, T>(
  question: MaybeRefOrGetter<Question | undefined>,
  load?: (question: Question) => Promise<T>,
) {
  if (!load) return loader(question as () => Promise<T>)
  const loaded = loader(() => {
    const asked = toValue(question)
    return asked === undefined ? undefined : load(asked)
  })
  // An object is the same question as long as it says the same.
  const words = computed(() => JSON.stringify(toValue(question)))
  watch(
    words,
    () => {
      loaded.forget()
      void loaded.reload()
    },
    { immediate: true },
  )
  onScopeDispose(loaded.forget)
  return loaded
}

function loader<T>(load: () => Promise<T> | undefined) {
  const data = shallowRef<T>()
  const error = shallowRef<unknown>()
  const loading = ref(false)
  let newest = 0

  async function reload() {
    const mine = ++newest
    const asked = load()
    loading.value = Boolean(asked)
    if (!asked) return
    try {
      const answer = await asked
      // Nothing is an answer too, unlike none yet.
      if (mine === newest) [data.value, error.value] = [answer ?? (null as T), undefined]
    } catch (failure) {
      if (mine === newest) error.value = failure
    } finally {
      if (mine === newest) loading.value = false
    }
  }
  /** What was shown is gone, and what is on its way comes too late. */
  function forget() {
    newest++
    data.value = error.value = undefined
    loading.value = false
  }
  return reactive({ data, error, loading, reload, forget })
}
