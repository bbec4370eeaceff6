import { reloadPageData } from '@/core/changes'

/** After a shorter absence nothing is reloaded. */
const AWAY_MS = 60_000

/**
 * Reloads the page's data when the user returns after a while, and after midnight. Phones keep pages open for
 * hours.
 */
export function reloadAfterAbsence() {
  let leftAt = Infinity
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      leftAt = Date.now()
      return
    }
    if (Date.now() - leftAt >= AWAY_MS) reloadPageData()
    leftAt = Infinity
  })
  // A page that stays open past midnight must not show yesterday as today.
  let day = new Date().getDate()
  setInterval(() => {
    if (day === new Date().getDate()) return
    day = new Date().getDate()
    reloadPageData()
  }, AWAY_MS)
}
