/**
 * A form with something typed on the page itself, a step up within the page, a sheet over it, or what covers every sheet: the
 * splash, the scanner.
 */
type Height = 'form' | 'page' | 'sheet' | 'cover'
const HEIGHTS: Height[] = ['form', 'page', 'sheet', 'cover']

/** What "back" closes before it leaves the page, the topmost last. */
const overlays: { height: number; close: () => void }[] = []

/** Something lies over the page from now on, under whatever is higher; the answer ends that. */
export function layOver(close: () => void, height: Height = 'sheet'): () => void {
  const mine = { height: HEIGHTS.indexOf(height), close }
  const above = overlays.findIndex((other) => other.height > mine.height)
  overlays.splice(above < 0 ? overlays.length : above, 0, mine)
  return () => {
    const place = overlays.indexOf(mine)
    if (place >= 0) overlays.splice(place, 1)
  }
}

/** Whether "back" has something to close before it leaves the page. */
export const hasOpenOverlay = () => overlays.length > 0

/** Closes what lies on top as if it had been tapped away; what only its own buttons may close stays. */
export const closeTopOverlay = () => overlays.at(-1)?.close()
