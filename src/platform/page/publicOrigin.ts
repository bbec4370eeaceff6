import { build } from './build'

function originOf(address: string | undefined): string {
  try {
    const { protocol, origin } = new URL(address ?? '')
    return /^https?:$/.test(protocol) ? origin : ''
  } catch {
    return ''
  }
}

/**
 * The origin for links to other people: the build's, else `fallback`, else this page's. Empty if none is a
 * web address.
 */
export const resolvePublicOrigin = (fallback?: string) =>
  originOf(build.publicOrigin) || originOf(fallback) || originOf(globalThis.location?.origin)

/** Returns the link to the invitation page, with the inviter's referral code. */
export function buildShareLink(refCode: string, fallbackOrigin?: string): string {
  const code = refCode.trim()
  return `${resolvePublicOrigin(fallbackOrigin)}/share${code && `?ref=${encodeURIComponent(code)}`}`
}
