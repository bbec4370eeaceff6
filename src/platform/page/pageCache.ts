import { forgetStoredAnswers } from '../device/storage'

/** What this page has loaded passed the worker by that takes it over only now. */
function tellLoaded() {
  const loaded = performance.getEntriesByType('resource').map(({ name }) => name)
  const isOwn = (address: string) => address.startsWith(`${location.origin}/`) && !address.includes('/api/')
  navigator.serviceWorker.controller?.postMessage({ loaded: loaded.filter(isOwn) })
}

/** Starts the worker that answers from copies when the network fails. */
export async function registerPageCache() {
  if (!('serviceWorker' in navigator)) return
  navigator.serviceWorker.addEventListener('controllerchange', tellLoaded)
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

/** Deletes the copies of what the service answered; part of every sign-out. */
export async function forgetServiceAnswers() {
  forgetStoredAnswers()
  try {
    const names = (await caches.keys()).filter((name) => name.startsWith('tlx-api-'))
    await Promise.all(names.map((name) => caches.delete(name)))
  } catch {
    // A page without caches holds no copies.
  }
}
