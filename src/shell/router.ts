import { createRouter, createWebHashHistory, createWebHistory } from 'vue-router'
import { isHarmonyBuild } from '@/platform/build'
import { guardNavigation } from './guards'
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

appRouter.onError((error) => {
  console.error('[Router] 路由加载失败:', error)
  staleChunkReloadGuard(error)
})

guardNavigation(appRouter)
