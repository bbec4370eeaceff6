import { currentAppPath, hardNavigate } from '@/platform/address'
import { isInMpWebView, navigateToMpLogin, postMpMessage } from '@/platform/miniProgram'
import { localStore } from '@/platform/storage'
import type { SessionPort } from '../http/client'
import { clearLocalDatabase } from '../mirror/localDatabase'
import type { UserInfo } from '../records/user'
import { idOf, useUserStore } from './user'

/**
 * The one way into an account. Whoever was signed in here before is signed out first, so that nothing of theirs, an
 * unsent write least of all, goes out under the new token.
 */
export function startSession({ token, user }: { token: string; user: UserInfo }) {
  const store = useUserStore()
  const held = idOf(store.userInfo)
  if (held != null && String(held) !== String(user.id)) store.logout()
  store.setToken(token)
  store.setUserInfo(user)
  if (user.factory_id) {
    store.setFactoryInfo({ id: user.factory_id, name: user.factory_name ?? '', role: user.factory_role })
  } else {
    store.clearFactoryAccess()
  }
}

function openSignIn() {
  if (currentAppPath() !== '/login') hardNavigate('/login')
}

/** The mini-program has a sign-in page of its own; false when its host can't be reached. */
async function signInAtHost(reason: 'auth-expired' | 'logout') {
  await postMpMessage({ type: reason })
  return navigateToMpLogin()
}

/** What the HTTP client asks of the session. */
export const sessionPort: SessionPort = {
  token: () => useUserStore().token,
  expire() {
    useUserStore().logout()
    clearLocalDatabase().catch(() => undefined)
    if (isInMpWebView()) void signInAtHost('auth-expired').then((isOpen) => isOpen || openSignIn())
    else openSignIn()
  },
}

/**
 * All pages of this device share one sign-in: those in other windows, and those that the back key takes out of memory.
 * One that was left behind starts anew. It would go on showing the former person's wages, and write that person's
 * name beside the new one's token.
 */
export function followStoredSignIn() {
  const begunWith = useUserStore().token
  const stored = () => localStore.get('token') ?? ''
  window.addEventListener('storage', ({ key }) => {
    if (key === 'token' && stored() !== useUserStore().token) window.location.reload()
  })
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted && stored() !== begunWith) window.location.reload()
  })
}

/**
 * Signs out here and, inside the mini-program, in its host too, which then shows its own sign-in page. A host that can't
 * be reached is no reason to leave the person's figures on the screen.
 */
export async function logoutEverywhere(store: { logout(): void }, leave?: () => unknown): Promise<boolean> {
  store.logout()
  if (isInMpWebView() && (await signInAtHost('logout'))) return true
  leave?.()
  return false
}
