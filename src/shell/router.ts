import { createRouter, createWebHashHistory, createWebHistory } from 'vue-router'
import { isHarmonyBuild } from '@/platform/build'
import { appRoutes } from './routes'

/** Paths are matched by case, so that no other spelling slips past the list of switched-off pages. */
export const appRouter = createRouter({
  history: isHarmonyBuild ? createWebHashHistory('/') : createWebHistory(),
  routes: appRoutes,
  sensitive: true,
})
