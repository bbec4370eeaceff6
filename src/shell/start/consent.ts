import { isNativePlatform, loadAppPlugin } from '@/platform/hosts/native'
import { localStore, sessionStore } from '@/platform/device/storage'
import { wechatScript } from '@/platform/wechat/wechatScript'

/** Window event after the user has agreed to the privacy policy. */
export const CONSENT_EVENT = 'privacy-consent-accepted'

/** Consent for as long as the page is open, in case the browser can't store it. */
let hasConsentOnPage = false

/** Whether the user has agreed to the privacy policy, in its current or an earlier version. */
export const hasPrivacyConsent = () =>
  hasConsentOnPage ||
  localStore.get('privacy_agreed') === 'true' ||
  sessionStore.get('privacy_session_agreed') === 'true'

/** Resolves when the user has agreed to the privacy policy. No request is sent before that. */
export const privacyConsent = () =>
  new Promise<void>((resolve) => {
    if (hasPrivacyConsent()) resolve()
    else window.addEventListener(CONSENT_EVENT, () => resolve(), { once: true })
  })

/** Stores the consent. The caller then sends `CONSENT_EVENT`. */
export function recordPrivacyConsent() {
  hasConsentOnPage = true
  localStore.set('privacy_agreed', 'true')
  sessionStore.set('privacy_session_agreed', 'true')
}

/**
 * Closes the application in the first way that works, and returns that way, or "unavailable" if none does.
 */
export async function tryExitApp(): Promise<'native-exit' | 'wechat-close' | 'window-close' | 'unavailable'> {
  try {
    if (isNativePlatform()) {
      const { App } = await loadAppPlugin()
      await App.exitApp()
      return 'native-exit'
    }
  } catch {
    // Try the next way.
  }
  try {
    const closeWindow = wechatScript()?.closeWindow
    if (closeWindow) {
      closeWindow()
      return 'wechat-close'
    }
  } catch {
    // Try the next way.
  }
  window.close()
  return window.closed ? 'window-close' : 'unavailable'
}
