import { ref } from 'vue'
import { httpClient } from '@/core/http/client'
import { errorText } from '@/core/http/errors'
import type { SignInReply } from '@/core/records/user'
import { startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { cleanMpAddress, heldMpTicket, takeMpTicket } from '@/platform/miniProgram'

/**
 * True while a ticket waits for its exchange. It may bring another person than the one signed in here before, whose
 * pages must not show meanwhile, and least of all take an entry.
 */
export const awaitsMpSession = ref(Boolean(heldMpTicket()))

/** Turns the ticket that the mini-program put into the address into a session; true when there is one now. */
export async function consumeMpTicketIfPresent(): Promise<boolean> {
  const ticket = takeMpTicket()
  if (!ticket) return false
  try {
    const { token, user } = await httpClient.post<SignInReply>('/independent/mp-session/exchange', { ticket })
    if (!token || !user) {
      console.warn('[mp-bridge] ticket exchange missing token')
      return false
    }
    startSession({ token, user })
    return true
  } catch (failure) {
    console.warn('[mp-bridge] ticket exchange failed', errorText(failure))
    return false
  } finally {
    cleanMpAddress()
  }
}

/** Then loads the home of whoever the ticket brought; without one, the page that was asked for shows. */
export async function takeOverMpSession() {
  let isLeaving = false
  try {
    if (!(await consumeMpTicketIfPresent())) return
    const { routeAfterLogin } = await import('@/account/login/afterSignIn')
    routeAfterLogin(useUserStore().userInfo ?? {})
    isLeaving = true
  } finally {
    awaitsMpSession.value = isLeaving
  }
}
