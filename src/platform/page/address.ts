import { withoutBackSteps } from './backSteps'
import { isHarmonyBuild } from './build'

type AddressTarget = 'android' | 'harmony'

interface LoadOptions {
  target?: AddressTarget
  /** Take the place of the current history entry, so that back does not return here. */
  replace?: boolean
}

/** The HarmonyOS shell serves the page from a file: routes live behind "#", files beside the page. */
const buildTarget: AddressTarget = isHarmonyBuild ? 'harmony' : 'android'

/** A path of this application: what begins with "//" or "/\" names another host. */
export const isAppPath = (address: string) => /^\/(?![/\\])/.test(address)
const textOf = (path: unknown) => (path == null ? '' : String(path))

let isLoading = false
/** This page is on its way out because the application itself loads another. */
export const isLoadingPage = () => isLoading

function load(address: string, replace = false): string {
  if (typeof window !== 'undefined' && address) {
    isLoading = true
    withoutBackSteps(() => {
      if (replace) window.location.replace(address)
      else window.location.assign(address)
      // A new "#" alone loads nothing, and what the page holds in memory would pass to whoever signs in next.
      if (address.startsWith('#')) window.location.reload()
    })
  }
  return address
}

/** Leaves the router for a full page load of an application route. */
export function hardNavigate(path: unknown, { target = buildTarget, replace }: LoadOptions = {}): string {
  const address = textOf(path)
  return load(target === 'harmony' && isAppPath(address) ? `#${address}` : address, replace)
}

/** The address of a static file or page served beside the application. */
export function resolveAppUrl(path: unknown, target: AddressTarget = buildTarget): string {
  const address = textOf(path)
  return target === 'harmony' && isAppPath(address) ? `.${address}` : address
}

/** Full page load of a static page. */
export function openAppUrl(path: unknown, { target = buildTarget, replace }: LoadOptions = {}): string {
  return load(resolveAppUrl(path, target), replace)
}

/** The route path that the address names now. */
export function currentAppPath(target: AddressTarget = buildTarget): string {
  if (typeof window === 'undefined') return ''
  if (target !== 'harmony') return window.location.pathname
  const { hash } = window.location
  return hash.startsWith('#/') ? (hash.slice(1).split('?')[0] ?? '') : ''
}
