import { build } from '@/platform/page/build'
import { isNativeApp } from '@/platform/hosts/native'

/** The service's base URL: the absolute one set for the build, otherwise `/api` on the page's own origin. */
export function getApiBaseUrl(): string {
  const chosen = /^https?:\/\//i.test(build.apiBase) || isNativeApp()
  return (chosen && build.apiBase) || '/api'
}

/** Whether the page comes from the service's own origin, so that it can be installed and cached. */
export const isWebApp = () => getApiBaseUrl() === '/api' && !isNativeApp()
