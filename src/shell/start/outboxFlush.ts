import { currentToken } from '@/core/http/client'
import { flushOutbox, followOtherWindows, isOwn, recoverSyncingOutboxItems } from '@/core/outbox/outbox'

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
  const flushInView = () => !document.hidden && navigator.onLine && flush()
  followOtherWindows(isOwn)
  window.addEventListener('online', flush)
  document.addEventListener('visibilitychange', flushInView)
  uninstall = () => {
    window.removeEventListener('online', flush)
    document.removeEventListener('visibilitychange', flushInView)
    uninstall = undefined
  }
  return uninstall
}
