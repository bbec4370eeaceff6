import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue'
import { type DataChangedType, onDataChanged } from '@/core/events'

let pageStands = async () => undefined as unknown

/** The shell tells when no other page is on its way any more. */
export const connectPageTurns = (stands: typeof pageStands) => void (pageStands = stands)

/** Long enough for whoever saved something to begin leaving, and for a change of several kinds to count as one. */
const SETTLE_MS = 50

/**
 * Reloads a screen when something that it shows has changed, here or by a write that was sent later, and when somebody
 * comes back to it after a while. A screen that is being left loads nothing any more, and a tab that rests waits until it
 * is opened again.
 */
export function useDataChanged(types: DataChangedType[], reload: () => unknown) {
  let stop: (() => void) | undefined
  let isDue = false
  let [isResting, hasMissed] = [false, false]

  async function whenSettled() {
    if (isDue) return
    isDue = true
    await new Promise((resolve) => setTimeout(resolve, SETTLE_MS))
    await pageStands()
    isDue = false
    if (isResting) hasMissed = true
    else if (stop) reload()
  }
  const concerns = (type: DataChangedType) => type === 'time' || types.includes(type)
  onMounted(() => (stop = onDataChanged((type) => void (concerns(type) && whenSettled()))))
  onDeactivated(() => (isResting = true))
  onActivated(() => {
    if (hasMissed) reload()
    isResting = hasMissed = false
  })
  onUnmounted(() => {
    stop?.()
    stop = undefined
  })
}
