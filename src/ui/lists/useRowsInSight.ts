import { computed, onMounted, onUnmounted, type Ref, ref } from 'vue'

/** So many rows come and go at a time. */
const STEP = 10

/**
 * The rows of a long list that are near the window; empty room as high as the others stands above and below them. A list
 * of thousands then costs no more than one of fifty.
 */
export function useRowsInSight<Row>(rows: () => readonly Row[], list: Readonly<Ref<HTMLElement | null>>) {
  const first = ref(0)
  const rowHeight = ref(0)

  function look() {
    const top = list.value?.getBoundingClientRect().top ?? 0
    // Of a few, the lowest: one of them may be opened.
    const heights = Array.from(list.value?.children ?? [], (row) => (row as HTMLElement).offsetHeight)
    rowHeight.value ||= Math.min(...heights.slice(0, 3).filter(Boolean), 1000) % 1000
    if (!rowHeight.value) return
    const above = part.value.first - top / rowHeight.value
    first.value = Math.max(0, Math.floor(above / STEP - 1) * STEP)
  }
  // Whichever element scrolls.
  const listen = { capture: true, passive: true }
  onMounted(() => {
    look()
    document.addEventListener('scroll', look, listen)
  })
  onUnmounted(() => document.removeEventListener('scroll', look, listen))

  const part = computed(() => {
    const all = rows()
    const height = rowHeight.value
    const count = Math.ceil(window.innerHeight / (height || 48)) + 3 * STEP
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
