/**
 * Layers from bottom to top: a form with unsaved input, a level within the page, a sheet, and the splash or
 * scanner that covers everything.
 */
type Layer = 'form' | 'page' | 'sheet' | 'cover'
const LAYERS: Layer[] = ['form', 'page', 'sheet', 'cover']

/** The open overlays that "back" closes, the topmost last. */
const overlays: { layer: number; close: () => void }[] = []

/** Registers an overlay, below those of higher layers. Returns a function that removes it. */
export function registerOverlay(close: () => void, layer: Layer = 'sheet'): () => void {
  const overlay = { layer: LAYERS.indexOf(layer), close }
  const above = overlays.findIndex((other) => other.layer > overlay.layer)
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
