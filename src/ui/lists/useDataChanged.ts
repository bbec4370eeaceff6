import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue'
import { type DataChangedType, onDataChanged } from '@/core/events'

let waitForNavigation = async () => undefined as unknown

/** Connects the shell's function that waits until no page navigation is under way. */
export const connectNavigation = (wait: typeof waitForNavigation) => void (waitForNavigation = wait)

/** Long enough for a user to start leaving after saving, and to handle several changes with one reload. */
const SETTLE_MS = 50

/**
 * Reloads a screen when data of these types has changed, here or by a write that was sent later, and when the
 * user returns after a while. A screen that is being left isn't reloaded. An inactive tab is reloaded once it
 * is opened again.
 */
export function useDataChanged(types: DataChangedType[], reload: () => unknown) {
  let stop: (() => void) | undefined
  let isDue = false
  let [isInactive, hasMissedChange] = [false, false]

  async function whenSettled() {
    if (isDue) return
    isDue = true
    await new Promise((resolve) => setTimeout(resolve, SETTLE_MS))
    await waitForNavigation()
    isDue = false
    if (isInactive) hasMissedChange = true
    else if (stop) reload()
  }
  const concerns = (type: DataChangedType) => type === 'time' || types.includes(type)
  onMounted(() => (stop = onDataChanged((type) => void (concerns(type) && whenSettled()))))
  onDeactivated(() => (isInactive = true))
  onActivated(() => {
    if (hasMissedChange) reload()
    isInactive = hasMissedChange = false
  })
  onUnmounted(() => {
    stop?.()
    stop = undefined
  })
}
