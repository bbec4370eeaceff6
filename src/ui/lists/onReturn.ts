import { onActivated } from 'vue'

/**
 * Reloads each time the user returns to a tab of `TabPages`, but not when it is first opened: for data that
 * others change often.
 */
export function onReturn(reload: () => unknown) {
  let isFirst = true
  onActivated(() => {
    if (!isFirst) reload()
    isFirst = false
  })
}
