import { currentToken } from '@/core/http/client'
import { askBeforeLeaving } from '@/platform/page/leaving'
import {
  flushOutbox,
  flushOutboxWhole,
  followOtherWindows,
  isOwn,
  unstoredKeys,
  recoverSyncingOutboxItems,
} from '@/core/outbox/outbox'

/**
 * Queues writes again whose sending was interrupted, then sends the outbox. Also used when the device is
 * online again. Without a session nothing is sent; `requireAuth` only decides whether the result gives that
 * as its `reason`.
 */
export async function flushOutboxAtStartup({ requireAuth = true } = {}) {
  await recoverSyncingOutboxItems()
  if (requireAuth && !currentToken()) return { flushed: 0, failed: 0, skipped: 0, reason: 'no-session' }
  return flushOutbox()
}

let uninstall: (() => void) | undefined

/**
 * Sends the outbox when the device is online again and when the user returns to the page, and asks before
 * closing a page with unstored writes. Returns a function that stops this.
 */
export function installOnlineOutboxFlush(): () => void {
  if (uninstall) return () => undefined
  const flush = () => void flushOutboxAtStartup().catch(() => undefined)
  /**
   * An attempt from before the connection returned may still be running. Its failed writes would otherwise
   * wait half a minute.
   */
  const flushWhenOnline = () =>
    void flushOutboxAtStartup()
      .then(({ reason }) => (reason === 'in-progress' ? flushOutboxWhole() : undefined))
      .catch(() => undefined)
  const flushWhenVisible = () => !document.hidden && navigator.onLine && flush()
  followOtherWindows(isOwn)
  const stopAsking = askBeforeLeaving(() => unstoredKeys.size > 0)
  window.addEventListener('online', flushWhenOnline)
  document.addEventListener('visibilitychange', flushWhenVisible)
  uninstall = () => {
    stopAsking()
    window.removeEventListener('online', flushWhenOnline)
    document.removeEventListener('visibilitychange', flushWhenVisible)
    uninstall = undefined
  }
  return uninstall
}
