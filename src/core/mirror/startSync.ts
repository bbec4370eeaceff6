import { isNativeApp } from '@/platform/hosts/native'
import { errorText } from '../http/errors'

let isFollowing = false

/**
 * Starts the native app's sync, now and whenever the connection returns; does nothing in a browser. Errors
 * are only logged.
 */
export async function startNativeSync() {
  if (!isNativeApp()) return
  if (!isFollowing) window.addEventListener('online', () => void startNativeSync())
  isFollowing = true
  try {
    const { scheduleNativeSync } = await import('./sync')
    scheduleNativeSync()
  } catch (failure) {
    console.warn('[p2-r] schedule native sync failed:', errorText(failure))
  }
}
