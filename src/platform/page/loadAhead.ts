let underway = 0

/** While it is, a file that doesn't come is no reason to speak up or to reload the page. */
export const isLoadingQuietly = () => underway > 0

/** Loads code that no person waits for. That it fails is nobody's concern. */
export async function loadQuietly<Module>(load: () => Promise<Module>): Promise<Module | undefined> {
  underway++
  try {
    return await load()
  } catch {
    // Asked for by a person, it tells what is wrong.
    return undefined
  } finally {
    underway--
  }
}

let questions = 0

/** While it is, the line belongs to what the page has asked. */
export async function withLine<Answer>(work: Promise<Answer>): Promise<Answer> {
  questions++
  try {
    return await work
  } finally {
    questions--
  }
}

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** On a weak signal and a slow phone the page itself comes first. */
const PAUSE_MS = 500
/** What its main button opens is next. If that hangs, the rest waits no longer than this. */
const PATIENCE_MS = 5000
let nextOnes = 0

/** Loads what somebody may want next, for a time without a connection. */
export async function loadAhead<Module>(
  load: () => Promise<Module>,
  { isNext = false } = {},
): Promise<Module | undefined> {
  if (isNext) nextOnes++
  do await pause(PAUSE_MS)
  while (questions || (nextOnes && !isNext))
  const module = loadQuietly(load)
  if (isNext) void Promise.race([module, pause(PATIENCE_MS)]).then(() => nextOnes--)
  return module
}

const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [1000, 15_000]

/** No signal, or one too weak for a file: then the page's own address can't be reached either. */
const isServed = () =>
  fetch(document.baseURI, { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  )

const backOnline = () =>
  new Promise<void>((resolve) => window.addEventListener('online', () => resolve(), { once: true }))

/**
 * A loader that asks again by itself until the code is there, and only once for all who want it. It fails where the file
 * alone is missing: after a release the page has to be loaded anew, which another tells and does.
 */
export function untilLoaded<Module>(load: () => Promise<Module>): () => Promise<Module> {
  async function ask() {
    for (let wait = FIRST_PAUSE_MS; ; wait = Math.min(wait * 2, LONGEST_PAUSE_MS)) {
      const module = await loadQuietly(load)
      if (module) return module
      if (await isServed()) return load()
      await Promise.race([pause(wait), backOnline()])
    }
  }
  let coming: Promise<Module> | undefined
  return () =>
    (coming ??= ask().catch((failure) => {
      coming = undefined
      throw failure
    }))
}
