import { onActivated } from 'vue'
import { quietly } from '@/core/http/client'

/** What others change all the time is loaded again whenever somebody comes back to its tab. */
export function onReturn(reload: () => unknown) {
  let isFirst = true
  onActivated(() => {
    if (!isFirst) quietly(reload)
    isFirst = false
  })
}
