/** Every sheet and dialog (`Overlay`), the splash and the scanner. */
const OVERLAYS = '[role="dialog"]'

function isDisplayed(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect()
  return width > 0 && height > 0 && getComputedStyle(element).visibility !== 'hidden'
}

/** Splash and scanner lie over every sheet, also over one that opened later. */
const heightOf = (element: Element) =>
  Number(getComputedStyle(element.closest('body > *') ?? element).zIndex) || 0

/** The topmost last. */
const displayed = (page: Document) =>
  [...page.querySelectorAll<HTMLElement>(OVERLAYS)]
    .filter(isDisplayed)
    .sort((below, above) => heightOf(below) - heightOf(above))

export const hasOpenOverlay = (page = document) => displayed(page).length > 0

/**
 * Closes what lies on top as if it had been tapped away. Never presses its cancel button: on some dialogs that button
 * acts. An overlay that only its own buttons may close stays.
 */
export function closeTopOverlay(page = document): boolean {
  const wayOut = displayed(page).at(-1)?.querySelector<HTMLElement>('[data-back]')
  wayOut?.click()
  return Boolean(wayOut)
}
