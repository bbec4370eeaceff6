import {
  createRouter,
  createWebHashHistory,
  createWebHistory,
  isNavigationFailure,
  NavigationFailureType,
} from 'vue-router'
import { watch } from 'vue'
import { connectBackSteps, removeBackSteps, restoreBackSteps } from '@/platform/page/backSteps'
import { isHarmonyBuild } from '@/platform/page/build'
import { connectNavigation } from '@/ui/lists/useDataChanged'
import { useUserStore } from '@/core/stores/user'
import { startupState } from '../start/startupState'
import { privacyConsent } from '../start/consent'
import { guardNavigation } from './guards'
import '../start/mpSession' // removes its ticket from the address before the router reads it
import { appRoutes } from './routes'
import { isPageChange } from './scroll'
import { staleChunkReloadGuard } from '../start/staleChunk'

const pages = isHarmonyBuild ? createWebHashHistory('/') : createWebHistory()
connectBackSteps(pages)

/**
 * The application's router, with its guards. Paths are case-sensitive, so that no other spelling bypasses the
 * list of switched-off pages.
 */
export const appRouter = createRouter({
  history: pages,
  routes: appRoutes,
  sensitive: true,
  scrollBehavior: (to, from) => isPageChange(to, from) && { left: 0, top: 0 },
})

appRouter.beforeEach(removeBackSteps)
appRouter.beforeEach(async () => {
  startupState.screen = 'loading'
  // The guards send requests for the user's rights, which needs the user's consent.
  if (useUserStore().token) await privacyConsent()
})
appRouter.afterEach((_to, _from, failure) => {
  const isCancelled = isNavigationFailure(failure, NavigationFailureType.cancelled)
  if (!isCancelled) restoreBackSteps()
  startupState.screen = isCancelled ? 'loading' : 'loaded'
})
appRouter.onError((error) => {
  restoreBackSteps()
  console.error('[Router] 路由加载失败:', error)
  staleChunkReloadGuard(error)
  const hasPageToStayOn = appRouter.currentRoute.value.matched.length > 0
  startupState.screen = hasPageToStayOn ? 'loaded' : 'missing'
})

connectNavigation(async () => {
  while (startupState.screen === 'loading')
    await new Promise((resolve) => watch(() => startupState.screen, resolve, { once: true }))
})

guardNavigation(appRouter)
