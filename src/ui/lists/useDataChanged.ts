import { onMounted, onUnmounted } from 'vue'
import { type DataChangedType, onDataChanged } from '@/core/events'

/** Reloads a screen when somebody changed what it shows, for as long as it is on the page. */
export function useDataChanged(types: DataChangedType[], reload: (type: DataChangedType) => void) {
  let stop: (() => void) | undefined
  onMounted(() => (stop = onDataChanged((type) => types.includes(type) && reload(type))))
  onUnmounted(() => stop?.())
}
