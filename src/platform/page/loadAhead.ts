let quietLoads = 0

/**
 * Whether code is being loaded in the background. A missing file is then neither reported nor a reason to
 * reload.
 */
export const isLoadingQuietly = () => quietLoads > 0

/** Loads code in the background. Returns undefined on failure, without reporting it. */
export async function loadQuietly<Module>(load: () => Promise<Module>): Promise<Module | undefined> {
  quietLoads++
  try {
    return await load()
  } catch {
    // Opening a screen that needs this code loads it again, and reports the error.
    return undefined
  } finally {
    quietLoads--
  }
}

let pageRequests = 0

/** Delays all background loading (`loadAhead`) until this request has ended, and returns its result. */
export async function delayBackgroundLoads<Reply>(work: Promise<Reply>): Promise<Reply> {
  pageRequests++
  try {
    return await work
  } finally {
    pageRequests--
  }
}

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Delay before background loading, so that slow phones and connections load the page itself first. */
const PAUSE_MS = 500
/** Other code waits at most this long for the screen behind the page's main button (`isNext`). */
const NEXT_TIMEOUT_MS = 5000
let pendingNext = 0

/**
 * Loads code in advance, for use without a connection, after the page's own requests have ended. The screen
 * behind the page's main button (`isNext`) is loaded first. Returns undefined on failure.
 */
export async function loadAhead<Module>(
  load: () => Promise<Module>,
  { isNext = false } = {},
): Promise<Module | undefined> {
  if (isNext) pendingNext++
  do await pause(PAUSE_MS)
  while (pageRequests || (pendingNext && !isNext))
  const module = loadQuietly(load)
  if (isNext) void Promise.race([module, pause(NEXT_TIMEOUT_MS)]).then(() => pendingNext--)
  return module
}

const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [1000, 15_000]

/** Whether the page's own address can be loaded. If not, the connection is at fault, not a missing file. */
const isServed = () =>
  fetch(document.baseURI, { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  )

const nextOnline = () =>
  new Promise<void>((resolve) => window.addEventListener('online', () => resolve(), { once: true }))

/**
 * Returns a loader that retries until the code is loaded; its callers share one attempt. It only fails if the
 * server responds but the file is missing, as after a release: `staleChunk.ts` then reloads the page.
 */
export function untilLoaded<Module>(load: () => Promise<Module>): () => Promise<Module> {
  async function loadRepeatedly() {
    for (let wait = FIRST_PAUSE_MS; ; wait = Math.min(wait * 2, LONGEST_PAUSE_MS)) {
      const module = await loadQuietly(load)
      if (module) return module
      if (await isServed()) return load()
      await Promise.race([pause(wait), nextOnline()])
    }
  }
  let pendingLoad: Promise<Module> | undefined
  return () =>
    (pendingLoad ??= loadRepeatedly().catch((failure) => {
      pendingLoad = undefined
      throw failure
    }))
}
