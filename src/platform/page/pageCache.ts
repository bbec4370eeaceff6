import { deleteStoredResponses } from '../device/storage'

/** Sends the service worker the addresses of files that were loaded without it, to be cached too. */
function reportLoadedFiles() {
  const bypassedWorker = ({ name, workerStart }: PerformanceResourceTiming) =>
    !workerStart && name.startsWith(`${location.origin}/`) && !name.includes('/api/')
  const reportFiles = (entries: PerformanceEntryList) => {
    const loaded = (entries as PerformanceResourceTiming[]).filter(bypassedWorker).map(({ name }) => name)
    if (loaded.length) navigator.serviceWorker.controller?.postMessage({ loaded })
  }
  reportFiles(performance.getEntriesByType('resource'))
  new PerformanceObserver((later) => reportFiles(later.getEntries())).observe({ entryTypes: ['resource'] })
}

/**
 * Registers the service worker, which responds from its cache when the network fails. Never rejects: without
 * it, the page works uncached.
 */
export async function registerPageCache() {
  if (!('serviceWorker' in navigator)) return
  navigator.serviceWorker.addEventListener('controllerchange', reportLoadedFiles, { once: true })
  try {
    const registration = await navigator.serviceWorker.register('/sw.js', { scope: '/' })
    console.info('[PWA] SW 注册成功:', registration.scope)
    registration.addEventListener('updatefound', () => {
      const { installing } = registration
      installing?.addEventListener('statechange', () => {
        if (installing.state === 'installed' && navigator.serviceWorker.controller)
          console.info('[PWA] 新版本已缓存，刷新页面生效')
      })
    })
  } catch (failure) {
    console.warn(
      '[PWA] SW 注册失败（可能 HTTPS 未开启）:',
      failure instanceof Error ? failure.message : failure,
    )
  }
}

/** Deletes the responses cached by the service worker and in `localStorage`. Called at every sign-out. */
export async function deleteCachedResponses() {
  deleteStoredResponses()
  try {
    const names = (await caches.keys()).filter((name) => name.startsWith('tlx-api-'))
    await Promise.all(names.map((name) => caches.delete(name)))
  } catch {
    // Without the Cache API there is nothing to delete.
  }
}
