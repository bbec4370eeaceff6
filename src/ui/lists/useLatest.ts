import { computed, type MaybeRefOrGetter, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import type { DataChangedType } from '@/core/events'
import { readList, type RowOf } from '@/core/http/readList'
import { readLoaderArguments } from './loaderArguments'
import { useCopySign } from './oldCopies'
import { useDataChanged } from './useDataChanged'

/** Something loaded, as far as it has come. */
export interface Loaded<T> {
  /** Undefined until the first answer. */
  data?: T
  error?: unknown
  loading?: boolean
  reload?: () => unknown
}
type Latest<T> = ReturnType<typeof useOnDemand<T>>
type Load<T> = (question: unknown) => Promise<T>

/**
 * Loads what a screen shows, at once, and only the newest answer counts.
 *
 *     const today = useLatest(() => factoryApi.recordsToday(), ['record'])
 *     const wages = useLatest(month, (month) => independentApi.getDailyWages({ month }), ['record'])
 *
 * With a question (a month, a tab, a person) it loads again whenever that changes. A new question clears the old answer,
 * so that March never shows February's rows; a failed reload of the same question keeps it. While the question is
 * undefined nothing is asked.
 *
 * Last stand the kinds of data that it shows: when one of them has changed, here or by a write that was sent later, it
 * loads again.
 */
export function useLatest<T>(load: () => Promise<T>, shows?: DataChangedType[]): Latest<T>
export function useLatest<Question, T>(
  question: MaybeRefOrGetter<Question | undefined>,
  load: (question: Question) => Promise<T>,
  shows?: DataChangedType[],
): Latest<T>
export function useLatest<T>(...given: unknown[]): Latest<T> {
  const { question, load, more: shows } = readLoaderArguments<Load<T>, DataChangedType[]>(given)
  const loaded = useOnDemand(() => {
    const asked = question()
    return asked === undefined ? undefined : load(asked)
  })
  // An object is the same question as long as it says the same.
  const words = computed(() => JSON.stringify(question()))
  watch(
    words,
    () => {
      loaded.forget()
      void loaded.reload()
    },
    { immediate: true },
  )
  onScopeDispose(loaded.forget, true)
  if (shows) useDataChanged(shows, loaded.reload)
  return loaded
}

/**
 * `useLatest` for a list: its rows, however the service wraps them.
 *
 *     const places = useRows(() => independentApi.getWorkPlaces(), ['place'])
 */
export function useRows<Answer>(
  load: () => Promise<Answer>,
  shows?: DataChangedType[],
): Latest<RowOf<Answer>[]>
export function useRows<Question, Answer>(
  question: MaybeRefOrGetter<Question | undefined>,
  load: (question: Question) => Promise<Answer>,
  shows?: DataChangedType[],
): Latest<RowOf<Answer>[]>
export function useRows<Row>(...given: unknown[]): Latest<Row[]> {
  const { question, load, more } = readLoaderArguments<Load<unknown>, DataChangedType[]>(given)
  return useLatest(question, async (asked) => readList<Row>(await load(asked)), more)
}

/** Like `useLatest`, but loads only when told to (`reload`): for what not everybody needs. */
export function useOnDemand<T>(load: () => Promise<T> | undefined) {
  const data = shallowRef<T>()
  const error = shallowRef<unknown>()
  const loading = ref(false)
  /** Of when the data are. */
  const time = shallowRef(new Date())
  const sign = useCopySign(reload)
  let newest = 0

  async function reload() {
    const mine = ++newest
    const { asked, isShown } = sign.during(load)
    loading.value = Boolean(asked)
    if (!asked) return
    try {
      const answer = await asked
      if (mine !== newest) return
      // Nothing is an answer too, unlike none yet.
      data.value = answer ?? (null as T)
      error.value = undefined
      isShown()
      time.value = sign.time()
    } catch (failure) {
      if (mine !== newest) return
      error.value = failure
      if (data.value === undefined) sign.failed(failure)
    } finally {
      if (mine === newest) loading.value = false
    }
  }
  /** What was shown is gone, and what is on its way comes too late. */
  function forget() {
    newest++
    data.value = error.value = undefined
    loading.value = false
    sign.isGone()
  }
  return reactive({ data, time, error, loading, reload, forget })
}
