import { computed, type MaybeRefOrGetter, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import type { DataChangedType } from '@/core/events'
import { readList, readTotal, type RowOf } from '@/core/http/readList'
import { readLoaderArguments } from './loaderArguments'
import type { TableSort } from './table'
import { useDataStatus } from './oldCopies'
import { useDataChanged } from './useDataChanged'

/** The page to request. `sort` and `order` are only set if the user has sorted the table. */
export interface PageQuery {
  page: number
  pageSize: number
  sort?: string
  order?: TableSort['order']
}

interface Options<Row> {
  /** Types of data shown: when one of them has changed, the list is loaded again. */
  shows?: DataChangedType[]
  pageSize?: number
  idOf?: (row: Row) => unknown
}

/**
 * A list that the service returns page by page, for a query (a filter, a tab). `PagedList` shows it as an
 * endless list; `PagedTable` also shows it as a table with page numbers in a wide window.
 *
 *     const orders = usePagedList(tab, (tab, page) => dispatchApi.listMine({ status: tab, ...page }), {
 *       shows: ['dispatch'],
 *     })
 *
 * The next page depends on the rows already loaded, not on a counter, so that rows that are added or removed
 * meanwhile cause neither gaps nor duplicates. Late responses to an older query are ignored. A page that
 * failed is only requested again when the user wants it.
 */
export function usePagedList<Reply>(
  load: (page: PageQuery) => Promise<Reply>,
  options?: Options<RowOf<Reply> & object>,
): Paged<RowOf<Reply> & object> & { response?: Reply }
export function usePagedList<Query, Reply>(
  query: MaybeRefOrGetter<Query | undefined>,
  load: (query: Query, page: PageQuery) => Promise<Reply>,
  options?: Options<RowOf<Reply> & object>,
): Paged<RowOf<Reply> & object> & { response?: Reply }
export function usePagedList(...args: unknown[]) {
  const { query, load, more } = readLoaderArguments<Load, Options<object>>(args)
  return pagedList(query, load, more)
}

type Load = (query: unknown, page: PageQuery) => Promise<unknown>
type Paged<Row extends object> = ReturnType<typeof pagedList<Row>>

function pagedList<Row extends object>(
  query: () => unknown,
  load: Load,
  { shows, pageSize = 20, idOf = (row) => (row as { id?: unknown }).id }: Options<Row> = {},
) {
  const data = shallowRef<Row[]>()
  /** Undefined while more rows follow and the service doesn't say how many. */
  const total = ref<number | undefined>(0)
  /** The latest response as a whole, for example for the totals of the list. */
  const whole = shallowRef<unknown>()
  const error = shallowRef<unknown>()
  const loading = ref(false)
  const isComplete = ref(false)
  /** Above 1 only if the user turned to that page; an endless list always starts with page 1. */
  const page = ref(1)
  const sort = shallowRef<TableSort>()
  let lastRequestId = 0

  interface LoadedRows {
    rows: Row[]
    total?: number
    isLast: boolean
    page: number
    whole: unknown
  }

  async function read(currentQuery: unknown, page: number) {
    const { key, order } = sort.value ?? {}
    const response = await load(currentQuery, { page, pageSize, ...(key && { sort: key, order }) })
    const list = readList<Row>(response)
    // Without a total, a full page may be followed by another; a page longer than requested is the whole
    // list.
    const counted = readTotal(response)
    const isLast =
      list.length < pageSize || (counted === undefined ? list.length > pageSize : page * pageSize >= counted)
    return { list, counted, isLast, whole: response }
  }

  /** The rows that are not in the list yet. A row without an id always counts as new. */
  function newRowsOf(rows: Row[], loaded: Row[]) {
    const known = new Set(loaded.map(idOf))
    return rows.filter((row) => idOf(row) === undefined || !known.has(idOf(row)))
  }

  /**
   * Loads the rows after the given ones, page by page, until there are as many as wanted. `previousId` is the
   * id of the first row on the page before.
   */
  async function loadRowsAfter(
    currentQuery: unknown,
    loaded: Row[],
    wanted: number,
    page: number,
    previousId?: unknown,
  ): Promise<LoadedRows> {
    const { list, counted, whole, ...response } = await read(currentQuery, page)
    const newRows = newRowsOf(list, loaded)
    const rows = [...loaded, ...newRows]
    const firstId = list[0] && idOf(list[0])
    // A service that ignores the page number returns the same rows again.
    const isRepeated = !newRows.length && firstId !== undefined && firstId === previousId
    const isLast = response.isLast || isRepeated
    // Rows added at the top have pushed known rows onto this page, so the new ones are on the next.
    if (isLast || (newRows.length && rows.length >= wanted))
      return { rows, total: counted ?? (isLast ? rows.length : undefined), isLast, page: 1, whole }
    return loadRowsAfter(currentQuery, rows, wanted, page + 1, firstId)
  }

  /** Loads one page alone. If the list has become too short for it, loads the last page. */
  async function loadPage(currentQuery: unknown, page: number): Promise<LoadedRows> {
    const { list, counted, isLast, whole } = await read(currentQuery, page)
    if (!list.length && page > 1) {
      const last = Math.max(1, Math.min(page - 1, Math.ceil((counted ?? Infinity) / pageSize)))
      const loaded = await loadPage(currentQuery, last)
      return { ...loaded, total: loaded.total ?? loaded.page * pageSize, isLast: true }
    }
    const seen = (page - 1) * pageSize + list.length
    return { rows: list, total: counted ?? (isLast ? seen : undefined), isLast, page, whole }
  }

  async function request(next: (currentQuery: unknown) => Promise<LoadedRows>, isMore = false) {
    const currentQuery = query()
    const requestId = ++lastRequestId
    loading.value = currentQuery !== undefined
    if (currentQuery === undefined) return
    try {
      const response = status.during(() => next(currentQuery))
      const loaded = await response.request
      if (requestId !== lastRequestId) return
      response.markShown(isMore)
      data.value = loaded.rows
      total.value = loaded.total
      whole.value = loaded.whole
      isComplete.value = loaded.isLast
      page.value = loaded.page
      error.value = undefined
    } catch (failure) {
      if (requestId !== lastRequestId) return
      error.value = failure
      if (!data.value) status.failed(failure)
    } finally {
      if (requestId === lastRequestId) loading.value = false
    }
  }
  const turnTo = (wanted: number) => request((currentQuery) => loadPage(currentQuery, wanted))
  /** Reloads what the user is reading: the same page, or as many rows of an endless list. */
  const reload = () =>
    page.value > 1
      ? turnTo(page.value)
      : request((currentQuery) => loadRowsAfter(currentQuery, [], data.value?.length ?? 0, 1))

  const status = useDataStatus(reload)

  const queryText = computed(() => JSON.stringify(query()))
  watch(
    queryText,
    () => {
      data.value = error.value = whole.value = undefined
      total.value = 0
      isComplete.value = false
      page.value = 1
      status.clear()
      void reload()
    },
    { immediate: true },
  )
  onScopeDispose(() => lastRequestId++)
  if (shows) useDataChanged(shows, reload)

  return reactive({
    data,
    total,
    response: whole,
    error,
    loading,
    isComplete,
    page,
    pageSize,
    sort,
    reload,
    /** Loads the list again from its first page. */
    restart: () => request((currentQuery) => loadRowsAfter(currentQuery, [], 0, 1)),
    async more() {
      const loaded = data.value
      if (loading.value || isComplete.value || !loaded) return
      await request(
        (currentQuery) => loadRowsAfter(currentQuery, loaded, 0, Math.floor(loaded.length / pageSize) + 1),
        true,
      )
    },
    turnTo,
    async sortBy(by: TableSort) {
      sort.value = by
      await turnTo(1)
    },
    /** Replaces a row, or removes it if no new one is given, without reloading the list. */
    replace(id: unknown, row?: Row) {
      const loaded = data.value ?? []
      data.value = loaded.flatMap((each) => (idOf(each) !== id ? [each] : row ? [row] : []))
      if (!row && total.value) total.value = Math.max(0, total.value - (loaded.length - data.value.length))
    },
  })
}

/** What components need to show a paged list, whatever its rows are. */
export type PagedRows<Row> = Omit<Paged<object>, 'data' | 'response' | 'replace' | 'sort' | 'sortBy'> &
  Partial<Pick<Paged<object>, 'sort' | 'sortBy'>> & { data?: Row[] }
