import { currentAppPath, hardNavigate } from '@/platform/page/address'
import { isInMpWebView, navigateToMpLogin, postMpMessage } from '@/platform/wechat/miniProgram'
import type { SessionPort } from '../http/client'
import { clearLocalDatabase } from '../mirror/localDatabase'
import { isStoredSignIn } from '../mirror/scope'
import type { UserInfo } from '../model/user'
import { idOf, useUserStore } from './user'

/**
 * Signs a user in, in factory mode if he belongs to a factory. Signs out a previous user first, so that
 * nothing of theirs, above all no unsent write, is sent with the new token.
 */
export function startSession({ token, user }: { token: string; user: UserInfo }) {
  const store = useUserStore()
  const previousId = idOf(store.userInfo)
  if (previousId != null && String(previousId) !== String(user.id)) store.logout()
  store.setToken(token)
  store.setUserInfo(user)
  if (user.factory_id) {
    store.setFactoryInfo({ id: user.factory_id, name: user.factory_name ?? '', role: user.factory_role })
  } else {
    store.clearFactoryAccess()
  }
}

function openSignIn(showReason: () => void) {
  if (currentAppPath() === '/login') return
  showReason()
  hardNavigate('/login')
}

/** Opens the sign-in page of the surrounding mini-program; false if that can't be reached. */
async function signInAtHost(reason: 'auth-expired' | 'logout') {
  await postMpMessage({ type: reason })
  return navigateToMpLogin()
}

/** Clears the local database before the page is left, but waits two seconds at most. */
const clearDevice = () =>
  Promise.race([clearLocalDatabase().catch(() => undefined), new Promise((late) => setTimeout(late, 2000))])

/** The session as the HTTP client uses it. If it expires, typed text that wasn't submitted is lost. */
export const sessionPort: SessionPort = {
  token: () => useUserStore().token,
  factory: () => {
    const { factoryInfo, userInfo } = useUserStore()
    return String(factoryInfo?.id ?? userInfo?.factory_id ?? 0)
  },
  async expire(showReason) {
    useUserStore().logout()
    await clearDevice()
    if (!isInMpWebView() || !(await signInAtHost('auth-expired'))) openSignIn(showReason)
  },
}

/**
 * Reloads this page if another user has signed in, or this one out, in another window or before the user went
 * back to it. Otherwise it would still show the previous user's wages.
 */
export function followStoredSignIn() {
  const user = useUserStore()
  const initialToken = user.token
  window.addEventListener('storage', ({ key }) => {
    if (key === 'token' && !isStoredSignIn(user.token)) window.location.reload()
  })
  window.addEventListener('pageshow', ({ persisted }) => {
    // The store may be empty after a sign-out, while the page still shows the user who was signed in at
    // first.
    if (persisted && !isStoredSignIn(initialToken)) window.location.reload()
  })
}

/**
 * Signs out on this page and in the mini-program that hosts it, which then shows its own sign-in page;
 * returns true in that case. Otherwise calls `leave`, so that the user's figures don't remain on the screen.
 */
export async function logoutEverywhere(store: { logout(): void }, leave?: () => unknown): Promise<boolean> {
  store.logout()
  if (isInMpWebView() && (await signInAtHost('logout'))) return true
  leave?.()
  return false
}
