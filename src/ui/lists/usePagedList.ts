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
import type { DataChangedType } from '@/core/events'
import { readPage } from '@/core/http/readList'
import { useDataChanged } from './useDataChanged'

interface PageQuery {
  page: number
  pageSize: number
}

interface Options<Row> {
  /** The kinds of data that it shows: when one of them has changed, it loads again. */
  shows?: DataChangedType[]
  pageSize?: number
  idOf?: (row: Row) => unknown
}

/**
 * An endless list for a question (a filter, a tab).
 *
 *     const orders = usePagedList(tab, (tab, page) => dispatchApi.listMine({ status: tab, ...page }), {
 *       shows: ['dispatch'],
 *     })
 *
 * The next page follows from the rows that are held, not from a counter: rows that leave the list, or come in at its
 * top, neither hide others nor show twice. A late answer to an older question is dropped, and a page that failed is
 * asked for again only when a person wants it.
 */
export function usePagedList<Question, Row extends object>(
  question: MaybeRefOrGetter<Question | undefined>,
  load: (question: Question, page: PageQuery) => Promise<unknown>,
  { shows, pageSize = 20, idOf = (row) => (row as { id?: unknown }).id }: Options<Row> = {},
) {
  const data = shallowRef<Row[]>()
  const total = ref(0)
  const error = shallowRef<unknown>()
  const loading = ref(false)
  const isComplete = ref(false)
  let newest = 0

  /** Only rows that are not there yet; a row without an identity is always one. */
  function unknownOf(rows: Row[], held: Row[]) {
    const known = new Set(held.map(idOf))
    return rows.filter((row) => idOf(row) === undefined || !known.has(idOf(row)))
  }

  /** The next rows after the held ones, and whether more follow. */
  async function nextRows(asked: Question, page: number, held: Row[]) {
    const answer = readPage<Row>(await load(asked, { page, pageSize }))
    const fresh = unknownOf(answer.list, held)
    const isLast = answer.list.length < pageSize || page * pageSize >= answer.total
    // Rows that came in at the top have pushed the known ones onto this page: the new ones stand on the next.
    if (!fresh.length && !isLast) return nextRows(asked, page + 1, held)
    return { rows: [...held, ...fresh], total: answer.total, isLast }
  }

  async function ask(held: Row[]) {
    const asked = toValue(question)
    const mine = ++newest
    loading.value = asked !== undefined
    if (asked === undefined) return
    try {
      const next = await nextRows(asked, Math.floor(held.length / pageSize) + 1, held)
      if (mine !== newest) return
      data.value = next.rows
      total.value = next.total
      isComplete.value = next.isLast
      error.value = undefined
    } catch (failure) {
      if (mine === newest) error.value = failure
    } finally {
      if (mine === newest) loading.value = false
    }
  }

  const words = computed(() => JSON.stringify(toValue(question)))
  watch(
    words,
    () => {
      data.value = error.value = undefined
      total.value = 0
      isComplete.value = false
      void ask([])
    },
    { immediate: true },
  )
  onScopeDispose(() => newest++)
  /** From the first page on; the rows shown stay until it has come. */
  const reload = () => ask([])
  if (shows) useDataChanged(shows, reload)

  return reactive({
    data,
    total,
    error,
    loading,
    isComplete,
    reload,
    more: async () => {
      if (!loading.value && !isComplete.value && data.value) await ask(data.value)
    },
    /** A row that is gone, or looks different now, without asking for the list again. */
    replace(id: unknown, row?: Row) {
      const held = data.value ?? []
      data.value = held.flatMap((each) => (idOf(each) !== id ? [each] : row ? [row] : []))
      if (!row) total.value = Math.max(0, total.value - (held.length - data.value.length))
    },
  })
}
export type PagedRows<Row> = Pick<ReturnType<typeof usePagedList>, 'error' | 'loading' | 'isComplete'> & {
  data?: Row[]
  reload: () => Promise<void>
  more: () => Promise<void>
}
