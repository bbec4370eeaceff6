const lossChecks = new Set<() => boolean>()

/**
 * Asks before the page is closed or reloaded, if `wouldLoseData` then returns true. Returns a function that
 * stops this.
 */
export function askBeforeLeaving(wouldLoseData: () => boolean): () => void {
  lossChecks.add(wouldLoseData)
  return () => void lossChecks.delete(wouldLoseData)
}

window.addEventListener('beforeunload', (event) => {
  if (![...lossChecks].some((wouldLoseData) => wouldLoseData())) return
  event.preventDefault()
  // Older browsers only ask if this is set.
  event.returnValue = ''
})
