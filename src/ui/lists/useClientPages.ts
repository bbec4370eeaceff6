import { computed, reactive, ref, watch } from 'vue'
import type { Loaded } from './useLatest'
import type { PagedRows } from './usePagedList'

/**
 * Shows a list that is loaded as a whole (`useRows`) page by page, as `PagedTable` and `PagedList` need it.
 * The user can't sort it.
 *
 *     const stock = useClientPages(useRows(word, (keyword) => factoryApi.inventory({ keyword }), ['inventory']))
 */
export function useClientPages<Row extends object>(whole: Loaded<Row[]>, pageSize = 15): PagedRows<Row> {
  const rows = () => whole.data ?? []
  const wantedPage = ref(1)
  const length = ref(pageSize)
  function turnTo(page: number) {
    wantedPage.value = page
    length.value = pageSize
  }
  // A new query starts at its first page.
  watch(
    () => whole.data === undefined,
    () => turnTo(1),
  )
  /** The current page, or the last one if the list has become shorter. */
  const page = computed(() => Math.max(1, Math.min(wantedPage.value, Math.ceil(rows().length / pageSize))))
  const first = () => (page.value - 1) * pageSize
  const reload = async () => void (await whole.reload?.())

  return reactive({
    data: computed(() => whole.data && rows().slice(first(), first() + length.value)),
    total: computed(() => rows().length),
    error: computed(() => whole.error),
    loading: computed(() => Boolean(whole.loading)),
    isComplete: computed(() => first() + length.value >= rows().length),
    page,
    pageSize,
    reload,
    async restart() {
      turnTo(1)
      await reload()
    },
    async more() {
      if (whole.error) return reload()
      // Waits until the previous rows are drawn, which moves the end of the list out of the window. Otherwise
      // more rows would be added until all are shown.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      length.value += 2 * pageSize
    },
    turnTo: async (page: number) => turnTo(page),
  })
}
