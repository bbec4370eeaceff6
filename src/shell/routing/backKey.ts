import type { Router } from 'vue-router'
import { useUserStore } from '@/core/stores/user'
import { isHarmonyBuild } from '@/platform/page/build'
import { closeTopOverlay, hasOpenOverlay } from '@/platform/page/overlays'
import { isNativePlatform, loadAppPlugin } from '@/platform/hosts/native'
import { hasRouterBackEntry, homePathForUser } from './navigation'

const ROOTS = ['/', '/home', '/factory', '/factory/dashboard', '/factory/worker-home']

/** What lies over the page goes first, then the page, then the application. */
async function pressBack(router: Router, exit: () => unknown) {
  const { path } = router.currentRoute.value
  if (hasOpenOverlay()) closeTopOverlay()
  else if (ROOTS.includes(path)) exit()
  else if (hasRouterBackEntry(router)) router.back()
  else {
    await router.replace(homePathForUser(useUserStore()))
    // Sent back here by the guards: this page is as far back as this person gets.
    if (router.currentRoute.value.path === path) exit()
  }
}

/** The Android key; HarmonyOS sends an event of its own. */
export async function listenToBackKey(router: Router): Promise<() => void> {
  if (!isNativePlatform() || isHarmonyBuild) return () => undefined
  try {
    const { App } = await loadAppPlugin()
    const listener = await App.addListener('backButton', () => void pressBack(router, () => App.exitApp()))
    return () => void listener.remove()
  } catch (failure) {
    console.warn('[back] hardware back key is not handled', failure)
    return () => undefined
  }
}
