import type { RouteLocationNormalized } from 'vue-router'

type Place = Pick<RouteLocationNormalized, 'path' | 'name'>

/** Whether another page is opened, not just another filter or tab of the same one. */
export const isPageChange = (to: Place, from?: Place) =>
  !from?.name || to.path !== from.path || Boolean(to.name && to.name !== from.name)

/** Areas of the frames and pages that scroll by themselves. */
const KNOWN_AREAS = [
  '.desktop-main',
  '.main-area',
  '.factory-mobile-content',
  '.factory-mobile-layout',
  '.worker-layout',
  '.independent-records',
  '.records-tab',
  '.bookkeeping-page',
  '.bk-page',
].join()
const POSSIBLE_AREAS = '[style*="overflow"], .page, .page-body, .scroll-content'
const OVERLAYS = '.overlay, .desktop-sidebar, .sidebar-menu'

function scrollsByItself(area: HTMLElement): boolean {
  if (area.closest(OVERLAYS) || area.scrollHeight <= area.clientHeight + 8) return false
  return /auto|scroll/.test(getComputedStyle(area).overflowY)
}

const toTop = (area: Element) => {
  if (area.scrollTop) area.scrollTop = 0
}

function scrollDocument() {
  toTop(document.scrollingElement ?? document.documentElement)
  toTop(document.body)
  if (window.scrollX || window.scrollY) window.scrollTo(0, 0)
}

let frame = 0
let timers: ReturnType<typeof setTimeout>[] = []

/** Scrolls the page and all its scrollable areas to the top. */
export function resetScrollPositions() {
  scrollDocument()
  document.querySelectorAll(KNOWN_AREAS).forEach(toTop)
  for (const area of document.querySelectorAll<HTMLElement>(POSSIBLE_AREAS))
    if (scrollsByItself(area)) toTop(area)
  frame = requestAnimationFrame(scrollDocument)
}

/** Schedules `resetScrollPositions` for shortly after the page opens, when its content has loaded. */
export function resetScrollSoon() {
  timers.forEach(clearTimeout)
  timers = [50, 200].map((pause) => setTimeout(resetScrollPositions, pause))
}

/** Cancels pending scrolling to the top, for pages that scroll to another position themselves. */
export function keepScrollPosition() {
  timers.forEach(clearTimeout)
  cancelAnimationFrame(frame)
}
