import { staffApi } from '@/core/api/factory/people'
import { registerLink } from './inviteLink'
import type { PosterData } from './poster'

async function factoryCode(): Promise<string> {
  try {
    const answer = await staffApi.getInviteCode()
    return answer?.code || answer?.invite_code || ''
  } catch {
    // Whoever belongs to no factory shares a poster without a code.
    return ''
  }
}

/** The code and link on a poster: the user's own when recommending the application, else the factory's. */
export async function withInvitation(data: PosterData, personalReferral: boolean): Promise<PosterData> {
  if (personalReferral) return data
  const inviteCode = data.inviteCode || (await factoryCode())
  return { ...data, inviteCode, inviteUrl: registerLink(inviteCode) }
}
