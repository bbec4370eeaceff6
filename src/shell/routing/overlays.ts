/** Sheets and dialogs of our own and of the component kit. */
const OVERLAYS = '[role="dialog"], .van-popup, .van-action-sheet'
const KIT_CLOSE = '.van-popup__close-icon, .van-action-sheet__close'

function isDisplayed(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect()
  return width > 0 && height > 0 && getComputedStyle(element).visibility !== 'hidden'
}

/** Splash and scanner lie over every sheet, also over one that opened later. */
const heightOf = (element: Element) =>
  Number(getComputedStyle(element.closest('body > *') ?? element).zIndex) || 0

/** The topmost last. */
const displayed = (page: Document, selector: string) =>
  [...page.querySelectorAll<HTMLElement>(selector)]
    .filter(isDisplayed)
    .sort((below, above) => heightOf(below) - heightOf(above))

export const hasOpenOverlay = (page = document) => displayed(page, OVERLAYS).length > 0

/**
 * Closes what lies on top as if it had been tapped away. Never presses its cancel button: on some dialogs that button
 * acts. An overlay that only its own buttons may close stays.
 */
export function closeTopOverlay(page = document): boolean {
  const top = displayed(page, OVERLAYS).at(-1)
  const wayOut =
    top?.querySelector<HTMLElement>('[data-back]') ??
    top?.querySelector<HTMLElement>(KIT_CLOSE) ??
    (top?.matches('.van-popup, .van-action-sheet') ? displayed(page, '.van-overlay').at(-1) : undefined)
  wayOut?.click()
  return Boolean(wayOut)
}
