import { computed, onMounted, onUnmounted, type Ref, ref } from 'vue'

/** Number of rows that are added or removed at a time. */
const STEP = 4

/**
 * The rows of a long list that are near the window, and the height of the omitted rows above and below them.
 * A list of thousands is then as fast as one of fifty.
 */
export function useRowsInSight<Row>(rows: () => readonly Row[], list: Readonly<Ref<HTMLElement | null>>) {
  const first = ref(0)
  const rowHeight = ref(0)

  /** The smallest height of the first rows, because one of them may be expanded. */
  function measure() {
    const few = Array.from(list.value?.children ?? []).slice(0, 3) as HTMLElement[]
    return few.length ? Math.min(...few.map((row) => row.offsetHeight)) : 0
  }
  function look() {
    rowHeight.value ||= measure()
    if (!list.value || !rowHeight.value) return
    const above = part.value.first - list.value.getBoundingClientRect().top / rowHeight.value
    first.value = Math.max(0, Math.floor(above / STEP - 2) * STEP)
  }
  // Also catches the scrolling of elements within the page.
  const listen = { capture: true, passive: true }
  onMounted(() => {
    look()
    document.addEventListener('scroll', look, listen)
  })
  onUnmounted(() => document.removeEventListener('scroll', look, listen))

  const part = computed(() => {
    const all = rows()
    const height = rowHeight.value
    const count = Math.ceil(window.innerHeight / (height || 48)) + 6 * STEP
    const lastFirst = Math.max(0, Math.ceil((all.length - count) / STEP) * STEP)
    const from = Math.min(first.value, lastFirst)
    const shown = all.slice(from, from + count)
    return {
      first: from,
      rows: shown,
      above: from * height,
      below: (all.length - from - shown.length) * height,
    }
  })
  return part
}
