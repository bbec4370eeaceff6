import { ref } from 'vue'
import {
  createRouter,
  createWebHashHistory,
  createWebHistory,
  isNavigationFailure,
  NavigationFailureType,
} from 'vue-router'
import { isHarmonyBuild } from '@/platform/build'
import { guardNavigation } from './guards'
import './mpSession' // takes its ticket out of the address before the router reads that
import { appRoutes } from './routes'
import { isPageChange } from './scroll'
import { staleChunkReloadGuard } from './staleChunk'

/** Paths are matched by case, so that no other spelling slips past the list of switched-off pages. */
export const appRouter = createRouter({
  history: isHarmonyBuild ? createWebHashHistory('/') : createWebHistory(),
  routes: appRoutes,
  sensitive: true,
  scrollBehavior: (to, from) => isPageChange(to, from) && { left: 0, top: 0 },
})

/** True from a tap until the page it leads to is there: on a weak signal that takes a while. */
export const isArriving = ref(false)

/** True when the first page could not be loaded, so that there is none to stay on. */
export const isFirstPageMissing = ref(false)

appRouter.beforeEach(() => {
  isArriving.value = true
})
appRouter.afterEach((_to, _from, failure) => {
  isFirstPageMissing.value = false
  // Overtaken by another tap, whose page is still on its way.
  isArriving.value = isNavigationFailure(failure, NavigationFailureType.cancelled)
})
appRouter.onError((error) => {
  isArriving.value = false
  console.error('[Router] 路由加载失败:', error)
  staleChunkReloadGuard(error)
  isFirstPageMissing.value = !appRouter.currentRoute.value.matched.length
})

guardNavigation(appRouter)
