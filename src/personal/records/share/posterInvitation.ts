import { staffApi } from '@/core/api/factory/people'
import { registerLink } from './inviteLink'
import type { PosterData } from './poster'

async function factoryCode(): Promise<string> {
  try {
    const response = await staffApi.getInviteCode()
    return response?.code || response?.invite_code || ''
  } catch {
    // Without a factory, the poster has no code.
    return ''
  }
}

/**
 * Adds the factory's code and link to a poster. Without a factory, or if the code can't be loaded, the link
 * has none. Personal recommendations already have their own.
 */
export async function withInvitation(data: PosterData, personalReferral: boolean): Promise<PosterData> {
  if (personalReferral) return data
  const inviteCode = data.inviteCode || (await factoryCode())
  return { ...data, inviteCode, inviteUrl: registerLink(inviteCode) }
}
