import { closeTopOverlay, registerOverlay } from './overlays'

/**
 * Makes "back" close an open sheet, dialog or scanner before it leaves the page. Each of them adds an entry
 * to the browser's history after the page's own entry. The router doesn't see these entries, and they are
 * removed before it opens another page.
 */

/** The parts of the router's history (`createWebHistory`) that are used here. */
interface PageHistory {
  readonly location: string
  readonly state: Record<string, unknown>
  createHref: (location: string) => string
  go: (by: number, triggersListeners?: boolean) => void
}

/** Time limit for one step through the history. Browsers are much faster. */
const STEP_TIMEOUT_MS = 1000
/** The usual duration of one step. */
const STEP_MS = 20

let routerHistory: PageHistory | undefined
/** Number of open overlays. */
let overlayCount = 0
/** Number of overlay entries after the current history entry, when the user has gone back. */
let stepsAhead = 0
/** Whether the router is about to open another page. */
let isLeaving = false
let settling: Promise<void> | undefined
let onArrival: (() => void) | undefined

const stepOf = (state: unknown) => Number((Object(state) as { overlay?: number }).overlay ?? 0)
const pageOf = (state: unknown) => (Object(state) as { position?: number }).position
const wantedStep = () => (isLeaving ? 0 : overlayCount)

/** How many pages the router is ahead of the browser's history. Normally 0. */
function pageOffset(state: unknown) {
  const [now, known] = [pageOf(state), pageOf(routerHistory?.state)]
  return now === undefined || known === undefined ? 0 : known - now
}
const isSettled = () =>
  !routerHistory || (stepOf(history.state) === wantedStep() && !pageOffset(history.state))

/** Moves through the browser's history. Returns false if that takes too long. */
const travel = (by: number) =>
  new Promise<boolean>((resolve) => {
    const timer = setTimeout(() => finish(false), STEP_TIMEOUT_MS)
    const finish = (arrived: boolean) => {
      clearTimeout(timer)
      onArrival = undefined
      resolve(arrived)
    }
    onArrival = () => finish(true)
    history.go(by)
  })

const pushStep = (overlay: number) => history.pushState({ ...history.state, forward: null, overlay }, '')

/** Adds one history entry, or moves to the entry that matches the open overlays. Returns false on timeout. */
async function takeStep(): Promise<boolean> {
  const step = stepOf(history.state)
  const off = pageOffset(history.state)
  if (!off && step < wantedStep() && step >= stepsAhead) {
    pushStep(step + 1)
    return true
  }
  const by = off + (step < wantedStep() ? Math.min(stepsAhead, wantedStep()) : wantedStep()) - step
  // `history.go(0)` would reload the page.
  return travel(by || off)
}

/** Copies an address that the router set while an overlay was open to the current history entry. */
function keepAddress() {
  const href = routerHistory!.createHref(routerHistory!.location)
  if (pageOffset(history.state) || new URL(href, location.href).href === location.href) return
  history.replaceState(
    { ...history.state, ...routerHistory!.state, overlay: stepOf(history.state) },
    '',
    href,
  )
}

async function settle() {
  // A closing sheet is often replaced by another one at once.
  await new Promise((resolve) => setTimeout(resolve))
  while (!isSettled() && (await takeStep()))
    // If the user went back at the same moment, that event was taken for this step's own, which is still to
    // follow.
    if (!isSettled()) await new Promise((resolve) => setTimeout(resolve, STEP_MS))
  stepsAhead = 0
  keepAddress()
  settling = undefined
}
/** Resolves when the history matches the open overlays. Undefined if it already does. */
const settled = () => (isSettled() ? settling : (settling ??= settle()))

window.addEventListener(
  'popstate',
  (event) => {
    if (!routerHistory || !event.state) return
    const isSamePage = !pageOffset(event.state)
    if (onArrival) {
      if (isSamePage) event.stopImmediatePropagation()
      return onArrival()
    }
    if (isLeaving || (!overlayCount && !stepOf(event.state))) return
    event.stopImmediatePropagation()
    // An overlay's entry that was left between two pages is skipped.
    if (!overlayCount && !isSamePage) return history.go(-stepOf(event.state))
    if (stepOf(event.state) < overlayCount || !isSamePage) {
      stepsAhead = overlayCount
      closeTopOverlay()
    }
    // The closed overlay releases its entry a moment later.
    settling ??= settle()
  },
  true,
)

/**
 * Registers an open overlay that "back" closes. The returned function must be called once it is closed, also
 * if "back" closed it.
 */
export function addBackStep(...overlay: Parameters<typeof registerOverlay>): () => void {
  let isRegistered = true
  const removeOverlay = registerOverlay(...overlay)
  // Added at once if possible, because the user may go back as soon as the overlay is visible.
  if (isSettled() && !settling && !isLeaving && routerHistory) pushStep(overlayCount + 1)
  overlayCount++
  void settled()
  return () => {
    if (!isRegistered) return
    isRegistered = false
    removeOverlay()
    overlayCount--
    void settled()
  }
}

let returnTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Removes the overlays' history entries before the router opens another page. Resolves when that is done;
 * returns undefined if there are none.
 */
export function removeBackSteps() {
  clearTimeout(returnTimer)
  isLeaving = true
  return settled()
}

/**
 * Removes the overlays' history entries, then calls `leave`, which goes back or loads another page without
 * the router. Removing them later would cancel that navigation.
 */
export function withoutBackSteps(leave: () => void) {
  const removal = removeBackSteps()
  if (removal) void removal.then(leave)
  else leave()
}

/** Restores the history entries of open overlays after a navigation has ended or was cancelled. */
export function restoreBackSteps() {
  isLeaving = false
  void settled()
}

/** Connects the router's history. Called once, before the router reads its first page. */
export function connectBackSteps(router: PageHistory) {
  routerHistory = router
  const { go } = router
  router.go = (...move) =>
    withoutBackSteps(() => {
      go(...move)
      // The history may have no such page.
      returnTimer = setTimeout(restoreBackSteps, STEP_TIMEOUT_MS)
    })
  void settled()
}
