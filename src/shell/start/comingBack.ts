import { renewPage } from '@/core/changes'

/** Who only looks at a message and comes back at once needs nothing new. */
const AWAY_MS = 60_000

/** A phone keeps a page for hours: whoever comes back to it sees what stands there now, and not this morning's wages. */
export function renewAfterAbsence() {
  let leftAt = Infinity
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      leftAt = Date.now()
      return
    }
    if (Date.now() - leftAt >= AWAY_MS) renewPage()
    leftAt = Infinity
  })
  // What stays open over midnight doesn't go on calling yesterday today.
  let day = new Date().getDate()
  setInterval(() => {
    if (day === new Date().getDate()) return
    day = new Date().getDate()
    renewPage()
  }, AWAY_MS)
}
