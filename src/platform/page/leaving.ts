const losses = new Set<() => boolean>()

/** Whoever closes or reloads the page is asked first as long as something would be lost with it; the answer ends that. */
export function askBeforeLeaving(isLost: () => boolean): () => void {
  losses.add(isLost)
  return () => void losses.delete(isLost)
}

window.addEventListener('beforeunload', (event) => {
  if (![...losses].some((isLost) => isLost())) return
  event.preventDefault()
  // Older browsers ask only for this.
  event.returnValue = ''
})
