const losses = new Set<() => boolean>()

/**
 * Asks before the page is closed or reloaded while `isLost` returns true. Returns a function that stops this.
 */
export function askBeforeLeaving(isLost: () => boolean): () => void {
  losses.add(isLost)
  return () => void losses.delete(isLost)
}

window.addEventListener('beforeunload', (event) => {
  if (![...losses].some((isLost) => isLost())) return
  event.preventDefault()
  // Older browsers only ask if this is set.
  event.returnValue = ''
})
