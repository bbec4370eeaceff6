import type { UserInfo } from '@/core/model/user'
import { resolvePublicOrigin } from '@/platform/page/publicOrigin'

/** The code by which the service knows who referred a new user; empty if the user has none. */
export const referralCode = (user: UserInfo | null) => user?.share_code || user?.shareCode || ''

const publicLink = (path: string, query: Record<string, string>) => {
  const parameters = Object.entries(query).filter(([, value]) => value)
  const queryText = new URLSearchParams(parameters).toString()
  return `${resolvePublicOrigin(window.location.origin)}${path}${queryText && `?${queryText}`}`
}

/** Link to the registration. With a factory's code, the new user can join it at once. */
export const registerLink = (factoryCode = '') => publicLink('/register', { invite_code: factoryCode })

/** Link to the welcome page. The token identifies the share. */
export const sceneLink = (scene: string, token: string, user: UserInfo | null) =>
  publicLink('/share', { scene, ref: referralCode(user), share_token: token })
