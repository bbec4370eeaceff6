import { currentToken } from '@/core/http/client'
import { askBeforeLeaving } from '@/platform/page/leaving'
import {
  flushOutbox,
  flushOutboxWhole,
  followOtherWindows,
  isOwn,
  onlyHere,
  recoverSyncingOutboxItems,
} from '@/core/outbox/outbox'

/** Puts back what an interrupted run left half sent, then sends what waits; nothing goes out without a session. */
export async function flushOutboxAtStartup({ requireAuth = true } = {}) {
  await recoverSyncingOutboxItems()
  if (requireAuth && !currentToken()) return { flushed: 0, failed: 0, skipped: 0, reason: 'no-session' }
  return flushOutbox()
}

let uninstall: (() => void) | undefined

/** Sends what waits when the device is back online and when somebody comes back to the page. */
export function installOnlineOutboxFlush(): () => void {
  if (uninstall) return () => undefined
  const flush = () => void flushOutboxAtStartup().catch(() => undefined)
  /** What a try without a line is just giving up would wait for half a minute. */
  const flushOnLine = () =>
    void flushOutboxAtStartup()
      .then(({ reason }) => (reason === 'in-progress' ? flushOutboxWhole() : undefined))
      .catch(() => undefined)
  const flushInView = () => !document.hidden && navigator.onLine && flush()
  followOtherWindows(isOwn)
  const stay = askBeforeLeaving(() => onlyHere.size > 0)
  window.addEventListener('online', flushOnLine)
  document.addEventListener('visibilitychange', flushInView)
  uninstall = () => {
    stay()
    window.removeEventListener('online', flushOnLine)
    document.removeEventListener('visibilitychange', flushInView)
    uninstall = undefined
  }
  return uninstall
}
