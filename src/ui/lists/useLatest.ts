import { computed, type MaybeRefOrGetter, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import type { DataChangedType } from '@/core/events'
import { readList, type RowOf } from '@/core/http/readList'
import { readLoaderArguments } from './loaderArguments'
import { useDataStatus } from './oldCopies'
import { useDataChanged } from './useDataChanged'

/** Data that is loaded, and the state of its request. */
export interface Loaded<T> {
  /** Undefined until the first response; null if that was empty. */
  data?: T
  error?: unknown
  loading?: boolean
  reload?: () => unknown
}
type Latest<T> = ReturnType<typeof useOnDemand<T>>
type Load<T> = (query: unknown) => Promise<T>

/**
 * Loads data for a screen at once. Only the latest response counts.
 *
 *     const today = useLatest(() => factoryApi.recordsToday(), ['record'])
 *     const wages = useLatest(month, (month) => independentApi.getDailyWages({ month }), ['record'])
 *
 * With a query (a month, a tab, a person), it loads again whenever the query changes. A new query clears the
 * old data, so that March never shows February's rows; if the same query fails when reloaded, its data stays.
 * While the query is undefined, nothing is requested.
 *
 * The last argument lists the types of data shown: when one of them has changed, here or by a write that was
 * sent later, it loads again.
 */
export function useLatest<T>(load: () => Promise<T>, shows?: DataChangedType[]): Latest<T>
export function useLatest<Query, T>(
  query: MaybeRefOrGetter<Query | undefined>,
  load: (query: Query) => Promise<T>,
  shows?: DataChangedType[],
): Latest<T>
export function useLatest<T>(...given: unknown[]): Latest<T> {
  const { query, load, more: shows } = readLoaderArguments<Load<T>, DataChangedType[]>(given)
  const loaded = useOnDemand(() => {
    const asked = query()
    return asked === undefined ? undefined : load(asked)
  })
  // Objects with the same content are the same query.
  const words = computed(() => JSON.stringify(query()))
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
 * `useLatest` for a list: returns its rows, however the service wraps them.
 *
 *     const places = useRows(() => independentApi.getWorkPlaces(), ['place'])
 */
export function useRows<Reply>(load: () => Promise<Reply>, shows?: DataChangedType[]): Latest<RowOf<Reply>[]>
export function useRows<Query, Reply>(
  query: MaybeRefOrGetter<Query | undefined>,
  load: (query: Query) => Promise<Reply>,
  shows?: DataChangedType[],
): Latest<RowOf<Reply>[]>
export function useRows<Row>(...given: unknown[]): Latest<Row[]> {
  const { query, load, more } = readLoaderArguments<Load<unknown>, DataChangedType[]>(given)
  return useLatest(query, async (asked) => readList<Row>(await load(asked)), more)
}

/**
 * Like `useLatest`, but loads only when `reload` is called: for data that not every user needs. If the first
 * request fails, it is repeated automatically, unless the service refused it.
 */
export function useOnDemand<T>(load: () => Promise<T> | undefined) {
  const data = shallowRef<T>()
  const error = shallowRef<unknown>()
  const loading = ref(false)
  /** When the data was current. */
  const time = shallowRef(new Date())
  const sign = useDataStatus(reload)
  let newest = 0

  async function reload() {
    const mine = ++newest
    const { asked, isShown } = sign.during(load)
    loading.value = Boolean(asked)
    if (!asked) return
    try {
      const response = await asked
      if (mine !== newest) return
      // Null for an empty response; undefined means that there is no response yet.
      data.value = response ?? (null as T)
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
  /** Clears the data, and ignores responses that are still to come. */
  function forget() {
    newest++
    data.value = error.value = undefined
    loading.value = false
    sign.isGone()
  }
  return reactive({ data, time, error, loading, reload, forget })
}
