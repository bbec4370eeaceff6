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

/** On a weak signal and a slow phone the page itself comes first. */
const PAUSE_MS = 500

/** Loads what somebody may want next, for a time without a connection. */
export async function loadAhead<Module>(load: () => Promise<Module>): Promise<Module | undefined> {
  do await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  while (questions)
  return loadQuietly(load)
}
