import { currentAppPath, hardNavigate } from '@/platform/page/address'
import { isInMpWebView, navigateToMpLogin, postMpMessage } from '@/platform/wechat/miniProgram'
import type { SessionPort } from '../http/client'
import { clearLocalDatabase } from '../mirror/localDatabase'
import { isStoredSignIn } from '../mirror/scope'
import type { UserInfo } from '../model/user'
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

function openSignIn(tell: () => void) {
  if (currentAppPath() === '/login') return
  tell()
  hardNavigate('/login')
}

/** The mini-program has a sign-in page of its own; false when its host can't be reached. */
async function signInAtHost(reason: 'auth-expired' | 'logout') {
  await postMpMessage({ type: reason })
  return navigateToMpLogin()
}

/** A page that has gone clears nothing; one that can't clear has to go all the same. */
const deviceCleared = () =>
  Promise.race([clearLocalDatabase().catch(() => undefined), new Promise((late) => setTimeout(late, 2000))])

/** What the HTTP client asks of the session. */
export const sessionPort: SessionPort = {
  token: () => useUserStore().token,
  factory: () => {
    const { factoryInfo, userInfo } = useUserStore()
    return String(factoryInfo?.id ?? userInfo?.factory_id ?? 0)
  },
  async expire(tell) {
    useUserStore().logout()
    await deviceCleared()
    if (!isInMpWebView() || !(await signInAtHost('auth-expired'))) openSignIn(tell)
  },
}

/**
 * A page that was left behind, in another window or in the memory of the back key, starts anew: it would go on showing
 * the former person's wages.
 */
export function followStoredSignIn() {
  const user = useUserStore()
  const begunWith = user.token
  window.addEventListener('storage', ({ key }) => {
    if (key === 'token' && !isStoredSignIn(user.token)) window.location.reload()
  })
  window.addEventListener('pageshow', ({ persisted }) => {
    // A sign-out on this page has emptied the store, but not the screen: what counts is who was here at first.
    if (persisted && !isStoredSignIn(begunWith)) window.location.reload()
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
