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
export function useLatest<T>(...args: unknown[]): Latest<T> {
  const { query, load, more: shows } = readLoaderArguments<Load<T>, DataChangedType[]>(args)
  const loaded = useOnDemand(() => {
    const currentQuery = query()
    return currentQuery === undefined ? undefined : load(currentQuery)
  })
  // Objects with the same content are the same query.
  const queryText = computed(() => JSON.stringify(query()))
  watch(
    queryText,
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
 * `useLatest` for a list: `data` holds its rows, however the service wraps them.
 *
 *     const places = useRows(() => independentApi.getWorkPlaces(), ['place'])
 */
export function useRows<Reply>(load: () => Promise<Reply>, shows?: DataChangedType[]): Latest<RowOf<Reply>[]>
export function useRows<Query, Reply>(
  query: MaybeRefOrGetter<Query | undefined>,
  load: (query: Query) => Promise<Reply>,
  shows?: DataChangedType[],
): Latest<RowOf<Reply>[]>
export function useRows<Row>(...args: unknown[]): Latest<Row[]> {
  const { query, load, more } = readLoaderArguments<Load<unknown>, DataChangedType[]>(args)
  return useLatest(query, async (currentQuery) => readList<Row>(await load(currentQuery)), more)
}

/**
 * Like `useLatest`, but loads only when `reload` is called: for data that not every user needs. Until there
 * is data, failed requests are repeated automatically, but not after a refusal by the service.
 */
export function useOnDemand<T>(load: () => Promise<T> | undefined) {
  const data = shallowRef<T>()
  const error = shallowRef<unknown>()
  const loading = ref(false)
  /** When the data was current. */
  const time = shallowRef(new Date())
  const status = useDataStatus(reload)
  let lastRequestId = 0

  async function reload() {
    const requestId = ++lastRequestId
    const { request, markShown } = status.during(load)
    loading.value = Boolean(request)
    if (!request) return
    try {
      const response = await request
      if (requestId !== lastRequestId) return
      // Null for an empty response; undefined means that there is no response yet.
      data.value = response ?? (null as T)
      error.value = undefined
      markShown()
      time.value = status.time()
    } catch (failure) {
      if (requestId !== lastRequestId) return
      error.value = failure
      if (data.value === undefined) status.failed(failure)
    } finally {
      if (requestId === lastRequestId) loading.value = false
    }
  }
  /** Clears the data, and ignores responses that are still to come. */
  function forget() {
    lastRequestId++
    data.value = error.value = undefined
    loading.value = false
    status.clear()
  }
  return reactive({ data, time, error, loading, reload, forget })
}
