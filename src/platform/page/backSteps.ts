import { closeTopOverlay, layOver } from './overlays'

/**
 * "Back" closes what lies over the page before it leaves the page, in a browser, in the installed application and by a
 * gesture alike. For that each open sheet, dialog or scanner holds a step of the browser's history on top of its page.
 * The router never hears of these steps, and they are gone before it turns to another page.
 */

/** What the router's history (`createWebHistory`) tells of where it believes to be. */
interface PageHistory {
  readonly location: string
  readonly state: Record<string, unknown>
  createHref: (location: string) => string
  go: (by: number, triggersListeners?: boolean) => void
}

/** Much longer than a browser takes for a step. */
const LOST_MS = 1000
/** As long as it may take for one. */
const STEP_MS = 20

let page: PageHistory | undefined
/** So many things lie over the page. */
let held = 0
/** So many steps are still ahead, after somebody went back from them. */
let ahead = 0
/** The router is about to turn to another page. */
let isLeaving = false
let settling: Promise<void> | undefined
let arrive: (() => void) | undefined

const stepOf = (state: unknown) => Number((Object(state) as { overlay?: number }).overlay ?? 0)
const pageOf = (state: unknown) => (Object(state) as { position?: number }).position
const wanted = () => (isLeaving ? 0 : held)

/** How many pages further the router is than the browser; 0 but for moments. */
function pagesOff(state: unknown) {
  const [now, known] = [pageOf(state), pageOf(page?.state)]
  return now === undefined || known === undefined ? 0 : known - now
}
const isSettled = () => !page || (stepOf(history.state) === wanted() && !pagesOff(history.state))

/** Answers whether the browser got there. */
const travel = (by: number) =>
  new Promise<boolean>((resolve) => {
    const timer = setTimeout(() => end(false), LOST_MS)
    const end = (arrived: boolean) => {
      clearTimeout(timer)
      arrive = undefined
      resolve(arrived)
    }
    arrive = () => end(true)
    history.go(by)
  })

const pushStep = (overlay: number) => history.pushState({ ...history.state, forward: null, overlay }, '')

async function takeStep(): Promise<boolean> {
  const step = stepOf(history.state)
  const off = pagesOff(history.state)
  if (!off && step < wanted() && step >= ahead) {
    pushStep(step + 1)
    return true
  }
  const by = off + (step < wanted() ? Math.min(ahead, wanted()) : wanted()) - step
  // To go by nothing would load the page anew.
  return travel(by || off)
}

/** What the router has changed in the address while something lay over the page holds below it too. */
function keepAddress() {
  const href = page!.createHref(page!.location)
  if (pagesOff(history.state) || new URL(href, location.href).href === location.href) return
  history.replaceState({ ...history.state, ...page!.state, overlay: stepOf(history.state) }, '', href)
}

async function settle() {
  // One sheet often gives way to the next in the same moment.
  await new Promise((resolve) => setTimeout(resolve))
  while (!isSettled() && (await takeStep()))
    // Somebody may have gone back in that very moment: that step was taken for ours, which is still to come.
    if (!isSettled()) await new Promise((resolve) => setTimeout(resolve, STEP_MS))
  ahead = 0
  keepAddress()
  settling = undefined
}
/** Nothing when there is nothing to wait for. */
const settled = () => (isSettled() ? settling : (settling ??= settle()))

window.addEventListener(
  'popstate',
  (event) => {
    if (!page || !event.state) return
    const isSamePage = !pagesOff(event.state)
    if (arrive) {
      if (isSamePage) event.stopImmediatePropagation()
      return arrive()
    }
    if (isLeaving || (!held && !stepOf(event.state))) return
    event.stopImmediatePropagation()
    // A step that outlived its page lies between two others.
    if (!held && !isSamePage) return history.go(-stepOf(event.state))
    if (stepOf(event.state) < held || !isSamePage) {
      ahead = held
      closeTopOverlay()
    }
    // What was closed needs a moment to say so.
    settling ??= settle()
  },
  true,
)

/** Something lies over the page from now on, and "back" closes it; the answer ends that. */
export function holdBackStep(...overlay: Parameters<typeof layOver>): () => void {
  let isHeld = true
  const lift = layOver(...overlay)
  // At once where nothing is under way: whoever sees the sheet may go back in the same moment.
  if (isSettled() && !settling && !isLeaving && page) pushStep(held + 1)
  held++
  void settled()
  return () => {
    if (!isHeld) return
    isHeld = false
    lift()
    held--
    void settled()
  }
}

let givingUp: ReturnType<typeof setTimeout> | undefined

/** Before the router turns to another page. */
export function leaveBackSteps() {
  clearTimeout(givingUp)
  isLeaving = true
  return settled()
}

/** Leads to another page from the page's own place in the history: a step taken later would call that off. */
export function withoutBackSteps(leave: () => void) {
  const left = leaveBackSteps()
  if (left) void left.then(leave)
  else leave()
}

/** It has, or has stayed where it was. */
export function returnToBackSteps() {
  isLeaving = false
  void settled()
}

/** Told once by the router, before it reads its first page. */
export function connectBackSteps(router: PageHistory) {
  page = router
  const { go } = router
  router.go = (...move) =>
    withoutBackSteps(() => {
      go(...move)
      // There may be no such page.
      givingUp = setTimeout(returnToBackSteps, LOST_MS)
    })
  void settled()
}
