import { ref } from 'vue'
import { httpClient } from '@/core/http/client'
import { ApiError, errorText } from '@/core/http/errors'
import type { SignInReply } from '@/core/records/user'
import { sessionPort, startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { dropMpTicket, heldMpTicket, holdMpTicket } from '@/platform/miniProgram'
import { localStore } from '@/platform/storage'

/**
 * True while a ticket of the mini-program waits for its exchange. It may bring another person than the one signed in
 * here before, whose pages must not show meanwhile, and least of all take an entry.
 */
export const awaitsMpSession = ref(holdMpTicket())

/** True when the exchange got no answer: the next load of the page tries again. */
export const isMpSessionMissing = ref(false)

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

/** Then loads the home of whoever the ticket brought. */
export async function takeOverMpSession() {
  const ticket = heldMpTicket()
  if (!ticket) return
  if (await consumeMpTicketIfPresent()) {
    const home = await import('@/account/login/afterSignIn').catch(() => undefined)
    if (home) home.routeAfterLogin(useUserStore().userInfo ?? {})
    else window.location.reload()
  } else if (heldMpTicket()) {
    isMpSessionMissing.value = true
  } else {
    // Nobody knows whom a refused ticket stood for: perhaps not the person signed in here.
    if (useUserStore().token && localStore.get(LAST_TICKET) !== ticket) sessionPort.expire()
    awaitsMpSession.value = false
  }
}
