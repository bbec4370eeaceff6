import { computed, type Ref, shallowRef, watch } from 'vue'
import type { DataTableColumn } from './table'
import { useBoxSize } from './useBoxSize'

/** How many pixels may be cut off: that much is empty at the end of a cell. */
const PADDING = 10

/**
 * The columns of a table that fit into the window. If there are too many, the `spare` ones are hidden one by
 * one, and shown again when there is room.
 */
export function useFittingColumns<Row extends object>(
  columns: () => DataTableColumn<Row>[],
  rows: () => unknown,
  box: Readonly<Ref<HTMLElement | null>>,
) {
  /** The table's width each time that another column had to be hidden. */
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
  /** Other rows may need less width. */
  watch(rows, () => (tooWide.value = []))
  watch([tooWide, rows], measure, { flush: 'post' })

  useBoxSize(box, measure)
  return computed(() => columns().filter((column) => !hiddenColumns.value.includes(column)))
}
