import { httpClient } from '@/core/http/client'
import { errorText } from '@/core/http/errors'
import type { SignInReply } from '@/core/records/user'
import { startSession } from '@/core/stores/session'
import { cleanMpAddress, takeMpTicket } from '@/platform/miniProgram'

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
