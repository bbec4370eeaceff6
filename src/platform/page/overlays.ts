/**
 * Layers from bottom to top: a form with unsaved input, a level within the page, a sheet, and the splash or
 * scanner that covers everything.
 */
type Height = 'form' | 'page' | 'sheet' | 'cover'
const HEIGHTS: Height[] = ['form', 'page', 'sheet', 'cover']

/** The open overlays that "back" closes, the topmost last. */
const overlays: { height: number; close: () => void }[] = []

/** Registers an overlay, below those of higher layers. Returns a function that removes it. */
export function registerOverlay(close: () => void, height: Height = 'sheet'): () => void {
  const overlay = { height: HEIGHTS.indexOf(height), close }
  const above = overlays.findIndex((other) => other.height > overlay.height)
  overlays.splice(above < 0 ? overlays.length : above, 0, overlay)
  return () => {
    const index = overlays.indexOf(overlay)
    if (index >= 0) overlays.splice(index, 1)
  }
}

/** Whether an overlay is open, so that "back" must not leave the page. */
export const hasOpenOverlay = () => overlays.length > 0

/**
 * Closes the topmost overlay, if any, like a tap outside it. An overlay that only its own buttons can close
 * stays open.
 */
export const closeTopOverlay = () => overlays.at(-1)?.close()
