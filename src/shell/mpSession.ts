import { currentToken, httpClient } from '@/core/http/client'
import { ApiError, errorText } from '@/core/http/errors'
import type { SignInReply } from '@/core/records/user'
import { sessionPort, startSession } from '@/core/stores/session'
import { hardNavigate } from '@/platform/address'
import { dropMpTicket, heldMpTicket, holdMpTicket } from '@/platform/miniProgram'
import { localStore } from '@/platform/storage'
import { arrival } from './arrival'
import { storedHomePath } from './navigation'

if (holdMpTicket()) arrival.session = 'underway'

/** The ticket that the session here came from: WeChat loads a page anew under the address it first had. */
const LAST_TICKET = 'mp_last_ticket'

/** Turns the ticket that the mini-program put into the address into a session; true when there is one now. */
export async function consumeMpTicketIfPresent(): Promise<boolean> {
  const ticket = heldMpTicket()
  if (!ticket) return false
  try {
    const { token, user } = await httpClient.post<SignInReply>('/independent/mp-session/exchange', { ticket })
    dropMpTicket()
    if (token && user) {
      startSession({ token, user })
      localStore.set(LAST_TICKET, ticket)
      return true
    }
    console.warn('[mp-bridge] ticket exchange missing token')
  } catch (failure) {
    console.warn('[mp-bridge] ticket exchange failed', errorText(failure))
    if (!(failure instanceof ApiError && failure.isTransportError)) dropMpTicket()
  }
  return false
}

/** Then loads the home of whoever the ticket brought, so that nothing of an earlier session stays in memory. */
export async function takeOverMpSession() {
  const ticket = heldMpTicket()
  if (!ticket) return
  if (await consumeMpTicketIfPresent()) {
    hardNavigate(storedHomePath(), { replace: true })
  } else if (heldMpTicket()) {
    // No answer came: the next load of the page tries again.
    arrival.session = 'missing'
  } else {
    // Nobody knows whom a refused ticket stood for: perhaps not the person signed in here.
    if (currentToken() && localStore.get(LAST_TICKET) !== ticket) sessionPort.expire()
    arrival.session = 'here'
  }
}
