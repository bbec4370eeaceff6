import { build } from '@/platform/page/build'
import { isNativeApp } from '@/platform/hosts/native'

/** The service's root: where the build says, else beside the page. */
export function getApiBaseUrl(): string {
  const chosen = /^https?:\/\//i.test(build.apiBase) || isNativeApp()
  return (chosen && build.apiBase) || '/api'
}

/** Only a page served from the service's own origin can be installed, and answer from a page cache. */
export const isWebApp = () => getApiBaseUrl() === '/api' && !isNativeApp()
