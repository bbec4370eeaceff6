import { isNativeApp } from '@/platform/hosts/native'
import { errorText } from '../http/errors'

let isFollowing = false

/** The sync is code of its own that only the native app needs; nobody waits for it and nobody sees it fail. */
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
