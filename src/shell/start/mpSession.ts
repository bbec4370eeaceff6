import { accountApi } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import { startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { holdMpTicket, isWechatHost, takeMpTicket } from '@/platform/wechat/miniProgram'
import { arrival } from './arrival'
import { routeAfterLogin } from './homeAfterLogin'

if (holdMpTicket()) arrival.session = 'underway'

/**
 * Turns the ticket that the mini-program put into the address into a session; true when there is one now. In an ordinary
 * browser it may come from anybody's link: whoever is signed in there stays so.
 */
export async function consumeMpTicketIfPresent(): Promise<boolean> {
  const ticket = takeMpTicket()
  if (!ticket || (useUserStore().token && !isWechatHost())) return false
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

/** A ticket that brings nobody leaves the sign-in of this device as it is. */
export async function takeOverMpSession() {
  if (await consumeMpTicketIfPresent()) routeAfterLogin(useUserStore().userInfo ?? {})
  else arrival.session = 'here'
}
