import { currentToken } from '@/core/http/client'
import { flushOutbox, recoverSyncingOutboxItems } from '@/core/outbox/outbox'

/** Puts back what an interrupted run left half sent, then sends what waits; nothing goes out without a session. */
export async function flushOutboxAtStartup({ requireAuth = true } = {}) {
  await recoverSyncingOutboxItems()
  if (requireAuth && !currentToken()) return { flushed: 0, failed: 0, skipped: 0, reason: 'no-session' }
  return flushOutbox()
}

let uninstall: (() => void) | undefined

/** Sends what waits whenever the device is back online. */
export function installOnlineOutboxFlush(): () => void {
  if (uninstall) return () => undefined
  const flush = () => void flushOutboxAtStartup().catch(() => undefined)
  window.addEventListener('online', flush)
  uninstall = () => {
    window.removeEventListener('online', flush)
    uninstall = undefined
  }
  return uninstall
}
