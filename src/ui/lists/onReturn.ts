import { onActivated } from 'vue'

/** What others change all the time is loaded again whenever somebody comes back to its tab. */
export function onReturn(reload: () => unknown) {
  let isFirst = true
  onActivated(() => {
    if (!isFirst) reload()
    isFirst = false
  })
}
