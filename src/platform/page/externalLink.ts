import { harmonyOpenExternal } from '../hosts/harmony'

/**
 * Opens an http(s), `tel:` or `mailto:` address outside the application. Returns false for any other address,
 * or if the HarmonyOS shell refuses.
 */
export async function openExternalLink(text: string): Promise<boolean> {
  const address = text.trim()
  if (!/^(https?|tel|mailto):/i.test(address)) return false
  const isOpened = await harmonyOpenExternal(address)
  if (isOpened !== null) return isOpened
  const page = /^http/i.test(address) && window.open(address, '_blank')
  // Not opened with `noopener`, because `window.open` then doesn't return whether it worked.
  if (page) page.opener = null
  else window.location.assign(address)
  return true
}
