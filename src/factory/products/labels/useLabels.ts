import { computed, onScopeDispose, ref, watch } from 'vue'
import { labelDrawer, type QrLabel, type QrLabelItem } from './labels'

/** A slow phone needs some milliseconds for each, and there may be thousands. */
const AT_ONCE = 10

/** Labels that are drawn a few at a time behind the page, which stays alive meanwhile. */
export function useLabels(items: () => readonly QrLabelItem[]) {
  let labels: QrLabel[] = []
  let draw = labelDrawer()
  let timer: ReturnType<typeof setTimeout> | undefined
  const count = ref(0)

  function drawSome(most = AT_ONCE) {
    const next = items().slice(labels.length, labels.length + most)
    labels.push(...next.map(draw))
    count.value = labels.length
  }
  function goOn() {
    drawSome()
    if (labels.length < items().length) timer = setTimeout(goOn)
  }
  watch(
    items,
    () => {
      clearTimeout(timer)
      labels = []
      draw = labelDrawer()
      goOn()
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))

  return {
    isComplete: computed(() => count.value === items().length),
    /** As many of them as are drawn already. */
    first(most: number) {
      const drawn = computed(() => Math.min(count.value, most))
      return computed(() => labels.slice(0, drawn.value))
    },
    /** Now, however long it takes: paper waits for nothing. */
    all() {
      drawSome(Infinity)
      return [...labels]
    },
  }
}
