import { accountApi } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import { startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { holdMpTicket, isConfirmedMpWebView, takeMpTicket } from '@/platform/wechat/miniProgram'
import { startupState } from './startupState'
import { routeAfterLogin } from './homeAfterLogin'

if (holdMpTicket()) startupState.session = 'loading'

/**
 * Exchanges the mini-program's ticket for a session, and returns whether that worked. In an ordinary browser
 * a signed-in user stays signed in, because the ticket may come from anybody's link.
 */
export async function consumeMpTicketIfPresent(): Promise<boolean> {
  const ticket = takeMpTicket()
  if (!ticket || (useUserStore().token && !isConfirmedMpWebView())) return false
  try {
    const { token, user } = await accountApi.exchangeMpSession({ ticket })
    if (token && user) {
      startSession({ token, user })
      return true
    }
    console.warn('[mp-bridge] ticket exchange missing token')
  } catch (failure) {
    console.warn('[mp-bridge] ticket exchange failed', errorText(failure))
  }
  return false
}

/**
 * Signs in with the mini-program's ticket and opens the home page. Without a valid ticket, the current
 * session stays.
 */
export async function takeOverMpSession() {
  if (await consumeMpTicketIfPresent()) routeAfterLogin(useUserStore().userInfo ?? {})
  else startupState.session = 'loaded'
}
