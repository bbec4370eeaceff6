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

/** The way up in a page that has been opened further than where it begins. */
const stepUp = (page: Document) => page.querySelector<HTMLElement>('#app header [data-back]')

/** Whether "back" has something to close before it leaves the page. */
export const hasOpenOverlay = (page = document) => displayed(page).length > 0 || Boolean(stepUp(page))

/**
 * Closes what lies on top as if it had been tapped away. Never presses its cancel button: on some dialogs that button
 * acts. An overlay that only its own buttons may close stays.
 */
export function closeTopOverlay(page = document): boolean {
  const top = displayed(page).at(-1)
  const wayOut = top ? top.querySelector<HTMLElement>('[data-back]') : stepUp(page)
  wayOut?.click()
  return Boolean(wayOut)
}
