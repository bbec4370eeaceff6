import { computed, type Ref, shallowRef, watch } from 'vue'
import type { DataTableColumn } from './table'
import { useBoxSize } from './useBoxSize'

/** So much may be out of sight: it is the empty end of a cell. */
const PADDING = 10

/**
 * The columns of a table that its window has room for. Where they are too many, the `spare` ones go one by one, and come
 * back with the room.
 */
export function useFittingColumns<Row extends object>(
  columns: () => DataTableColumn<Row>[],
  rows: () => unknown,
  box: Readonly<Ref<HTMLElement | null>>,
) {
  /** How wide the table was each time that one more had to go. */
  const tooWide = shallowRef<number[]>([])
  const spares = computed(() =>
    columns()
      .filter(({ spare }) => spare)
      .sort((one, other) => one.spare! - other.spare!),
  )
  const hiddenColumns = computed(() =>
    spares.value.slice(Math.max(0, spares.value.length - tooWide.value.length)),
  )

  function measure() {
    const { scrollWidth = 0, clientWidth = 0 } = box.value ?? {}
    if (!clientWidth) return
    const last = tooWide.value.at(-1)
    if (last && clientWidth + PADDING >= last) tooWide.value = tooWide.value.slice(0, -1)
    else if (scrollWidth > clientWidth + PADDING && tooWide.value.length < spares.value.length)
      tooWide.value = [...tooWide.value, scrollWidth]
  }
  /** Other rows may be shorter. */
  watch(rows, () => (tooWide.value = []))
  watch([tooWide, rows], measure, { flush: 'post' })

  useBoxSize(box, measure)
  return computed(() => columns().filter((column) => !hiddenColumns.value.includes(column)))
}
