import { computed, reactive, shallowRef, watch } from 'vue'

/**
 * The selected rows of a list. A row is identified by its `id`, or by its index if it has none. Rows that
 * leave the list are deselected. `changed` receives the selected rows after each change.
 */
export function useRowSelection<Row extends object>(rows: () => Row[], changed: (selected: Row[]) => void) {
  const ids = computed(() => rows().map((row, index) => (row as { id?: unknown }).id ?? index))
  const ticked = shallowRef<ReadonlySet<unknown>>(new Set())
  const has = (index: number) => ticked.value.has(ids.value[index])

  function tick(next: Set<unknown>) {
    ticked.value = next
    changed(rows().filter((_, index) => has(index)))
  }
  watch(ids, (present) => {
    const remaining = new Set(present.filter((id) => ticked.value.has(id)))
    if (remaining.size < ticked.value.size) tick(remaining)
  })

  return reactive({
    idOf: (index: number) => ids.value[index] as PropertyKey,
    has,
    some: computed(() => ids.value.some((id) => ticked.value.has(id))),
    all: computed(() => ids.value.length > 0 && ids.value.every((id) => ticked.value.has(id))),
    toggle(index: number) {
      const next = new Set(ticked.value)
      if (!next.delete(ids.value[index])) next.add(ids.value[index])
      tick(next)
    },
    toggleAll(on: boolean) {
      const next = new Set(ticked.value)
      for (const id of ids.value) next[on ? 'add' : 'delete'](id)
      tick(next)
    },
  })
}
