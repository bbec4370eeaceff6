import { build } from './build'

function originOf(address: string | undefined): string {
  try {
    const { protocol, origin } = new URL(address ?? '')
    return /^https?:$/.test(protocol) ? origin : ''
  } catch {
    return ''
  }
}

/** Where other people reach the application: as published, as preferred, else where this page came from. */
export const resolvePublicOrigin = (preferred?: string) =>
  originOf(build.publicOrigin) || originOf(preferred) || originOf(globalThis.location?.origin)

/** The page that greets whoever was invited. */
export function buildShareLink(refCode: string, preferredOrigin?: string): string {
  const code = refCode.trim()
  return `${resolvePublicOrigin(preferredOrigin)}/share${code && `?ref=${encodeURIComponent(code)}`}`
}
