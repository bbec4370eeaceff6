import { onMounted, onUnmounted } from 'vue'
import { onDataChanged } from '@/core/events'

/** Reloads a screen when somebody changed what it shows, for as long as it is on the page. */
export function useDataChanged(types: string[], reload: (type: string) => void) {
  let stop: (() => void) | undefined
  onMounted(() => (stop = onDataChanged((type) => types.includes(type) && reload(type))))
  onUnmounted(() => stop?.())
}
