import { onMounted, onUnmounted, readonly, shallowRef } from 'vue'
import { serviceNow } from '@/core/clock'

/**
 * The time when the user last opened or returned to the page. Phones keep pages open overnight, so "today"
 * may have changed.
 */
export function useVisitStart() {
  const moment = shallowRef(new Date(serviceNow()))
  const update = () => {
    if (!document.hidden) moment.value = new Date(serviceNow())
  }
  onMounted(() => document.addEventListener('visibilitychange', update))
  onUnmounted(() => document.removeEventListener('visibilitychange', update))
  return readonly(moment)
}
