import { onMounted, onUnmounted, readonly, shallowRef } from 'vue'
import { serviceNow } from '@/core/clock'

/** When somebody last came to look at the page: a phone keeps it overnight, and then "today" is another day. */
export function useLastLook() {
  const moment = shallowRef(new Date(serviceNow()))
  const look = () => {
    if (!document.hidden) moment.value = new Date(serviceNow())
  }
  onMounted(() => document.addEventListener('visibilitychange', look))
  onUnmounted(() => document.removeEventListener('visibilitychange', look))
  return readonly(moment)
}
