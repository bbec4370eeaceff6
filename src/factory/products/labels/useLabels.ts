import { computed, onScopeDispose, ref, watch } from 'vue'
import { labelDrawer, type QrLabel, type QrLabelItem } from './labels'

/**
 * Number of labels drawn in one go: a slow phone needs some milliseconds for each, and there can be
 * thousands.
 */
const AT_ONCE = 10

/** Draws labels in small batches, so that the page stays responsive. */
export function useLabels(items: () => readonly QrLabelItem[]) {
  let labels: QrLabel[] = []
  let draw = labelDrawer()
  let timer: ReturnType<typeof setTimeout> | undefined
  const count = ref(0)

  function drawBatch(limit = AT_ONCE) {
    const next = items().slice(labels.length, labels.length + limit)
    labels.push(...next.map(draw))
    count.value = labels.length
  }
  function drawNext() {
    drawBatch()
    if (labels.length < items().length) timer = setTimeout(drawNext)
  }
  watch(
    items,
    () => {
      clearTimeout(timer)
      labels = []
      draw = labelDrawer()
      drawNext()
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))

  return {
    isComplete: computed(() => count.value === items().length),
    /** The first labels, as far as they have been drawn. */
    first(limit: number) {
      const drawn = computed(() => Math.min(count.value, limit))
      return computed(() => labels.slice(0, drawn.value))
    },
    /** All labels, for printing; draws the missing ones immediately. */
    all() {
      drawBatch(Infinity)
      return [...labels]
    },
  }
}
