import type { UserInfo } from '@/core/model/user'
import { resolvePublicOrigin } from '@/platform/page/publicOrigin'

/** Tells whom a new user came from. */
export const referralCode = (user: UserInfo | null) => user?.share_code || user?.shareCode || ''

const publicLink = (path: string, query: Record<string, string>) => {
  const given = Object.entries(query).filter(([, value]) => value)
  const words = new URLSearchParams(given).toString()
  return `${resolvePublicOrigin(window.location.origin)}${path}${words && `?${words}`}`
}

/** Where somebody new registers; a factory's code lets them join it at once. */
export const registerLink = (factoryCode = '') => publicLink('/register', { invite_code: factoryCode })

/** The page that greets whoever follows a shared link; the token tells which share brought them. */
export const sceneLink = (scene: string, token: string, user: UserInfo | null) =>
  publicLink('/share', { scene, ref: referralCode(user), share_token: token })
