import { watch } from 'vue'
import { useRoute } from 'vue-router'

/** Shows each page's title in the browser tab and announces it to screen readers. */
export function announceRouteTitle() {
  const route = useRoute()
  watch(
    () => route.fullPath,
    () => {
      const title = route.meta.title || document.title || 'Kelvra'
      const announcer = document.getElementById('route-announcer')
      if (announcer) announcer.textContent = `已进入${title}`
      if (title !== document.title) document.title = title === 'Kelvra' ? title : `${title} - Kelvra`
    },
    { immediate: true, flush: 'post' },
  )
}
