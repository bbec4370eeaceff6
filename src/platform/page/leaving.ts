const lossChecks = new Set<() => boolean>()

/**
 * Asks before the page is closed or reloaded while `isLost` returns true. Returns a function that stops this.
 */
export function askBeforeLeaving(isLost: () => boolean): () => void {
  lossChecks.add(isLost)
  return () => void lossChecks.delete(isLost)
}

window.addEventListener('beforeunload', (event) => {
  if (![...lossChecks].some((isLost) => isLost())) return
  event.preventDefault()
  // Older browsers only ask if this is set.
  event.returnValue = ''
})
