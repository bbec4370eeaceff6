import type { Router } from 'vue-router'
import { useUserStore } from '@/core/stores/user'
import { isHarmonyBuild } from '@/platform/page/build'
import { closeTopOverlay, hasOpenOverlay } from '@/platform/page/overlays'
import { isNativePlatform, loadAppPlugin } from '@/platform/hosts/native'
import { hasRouterBackEntry, homePathForUser } from './navigation'

const HOME_PATHS = ['/', '/home', '/factory', '/factory/dashboard', '/factory/worker-home']

async function handleBack(router: Router, exit: () => unknown) {
  const { path } = router.currentRoute.value
  if (hasOpenOverlay()) closeTopOverlay()
  else if (HOME_PATHS.includes(path)) exit()
  else if (hasRouterBackEntry(router)) router.back()
  else {
    await router.replace(homePathForUser(useUserStore()))
    // A guard has redirected to this page again, so there is nothing further back.
    if (router.currentRoute.value.path === path) exit()
  }
}

/**
 * Makes the Android back key close an open overlay. If none is open, it exits the application on a home page,
 * and elsewhere goes back, or to the home page if there is no previous page. Returns a function that stops
 * this. Does nothing on HarmonyOS, which sends its own event.
 */
export async function listenToBackKey(router: Router): Promise<() => void> {
  if (!isNativePlatform() || isHarmonyBuild) return () => undefined
  try {
    const { App } = await loadAppPlugin()
    const listener = await App.addListener('backButton', () => void handleBack(router, () => App.exitApp()))
    return () => void listener.remove()
  } catch (failure) {
    console.warn('[back] hardware back key is not handled', failure)
    return () => undefined
  }
}
