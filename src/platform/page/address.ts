import { withoutBackSteps } from './backSteps'
import { isHarmonyBuild } from './build'

type AddressTarget = 'android' | 'harmony'

interface LoadOptions {
  target?: AddressTarget
  /** Replaces the current history entry, so that "back" doesn't return here. */
  replace?: boolean
}

/**
 * The HarmonyOS shell loads the page from a file: routes follow "#", and static files have relative paths.
 */
const buildTarget: AddressTarget = isHarmonyBuild ? 'harmony' : 'android'

/** Whether the address is a path of this application. "//" and "/\" begin the address of another host. */
export const isAppPath = (address: string) => /^\/(?![/\\])/.test(address)
const textOf = (path: unknown) => (path == null ? '' : String(path))

let isLoading = false
/** Whether `hardNavigate` or `openAppUrl` is loading another page. */
export const isLoadingPage = () => isLoading

function load(address: string, replace = false): string {
  if (typeof window !== 'undefined' && address) {
    isLoading = true
    withoutBackSteps(() => {
      if (replace) window.location.replace(address)
      else window.location.assign(address)
      // A change after "#" loads nothing. Reload, so that no data in memory reaches the next user.
      if (address.startsWith('#')) window.location.reload()
    })
  }
  return address
}

/**
 * Opens a route with a full page load, without the router, and returns its address. Other sites aren't
 * refused: check an address from outside with `isAppPath`.
 */
export function hardNavigate(path: unknown, { target = buildTarget, replace }: LoadOptions = {}): string {
  const address = textOf(path)
  return load(target === 'harmony' && isAppPath(address) ? `#${address}` : address, replace)
}

/** Returns the URL of a static file or page of this application. Other addresses stay unchanged. */
export function resolveAppUrl(path: unknown, target: AddressTarget = buildTarget): string {
  const address = textOf(path)
  return target === 'harmony' && isAppPath(address) ? `.${address}` : address
}

/** Opens a static page of this application and returns its URL. */
export function openAppUrl(path: unknown, { target = buildTarget, replace }: LoadOptions = {}): string {
  return load(resolveAppUrl(path, target), replace)
}

/** The path of the current route without its query, read from the page's address. */
export function currentAppPath(target: AddressTarget = buildTarget): string {
  if (typeof window === 'undefined') return ''
  if (target !== 'harmony') return window.location.pathname
  const { hash } = window.location
  return hash.startsWith('#/') ? (hash.slice(1).split('?')[0] ?? '') : ''
}
