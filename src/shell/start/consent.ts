import { isNativePlatform, loadAppPlugin } from '@/platform/hosts/native'
import { localStore, sessionStore } from '@/platform/device/storage'
import { wechatScript } from '@/platform/wechat/wechatScript'

export const CONSENT_EVENT = 'privacy-consent-accepted'

/** Where neither store takes the answer, it holds until the page is closed. */
let givenOnThisPage = false

export const hasPrivacyConsent = () =>
  givenOnThisPage ||
  localStore.get('privacy_agreed') === 'true' ||
  sessionStore.get('privacy_session_agreed') === 'true'

/** Fulfilled as soon as the person has agreed: until then nothing leaves the device. */
export const privacyConsent = () =>
  new Promise<void>((resolve) => {
    if (hasPrivacyConsent()) resolve()
    else window.addEventListener(CONSENT_EVENT, () => resolve(), { once: true })
  })

export function recordPrivacyConsent() {
  givenOnThisPage = true
  localStore.set('privacy_agreed', 'true')
  sessionStore.set('privacy_session_agreed', 'true')
}

/** Leaves the application by whichever way this shell offers. */
export async function tryExitApp(): Promise<'native-exit' | 'wechat-close' | 'window-close' | 'unavailable'> {
  try {
    if (isNativePlatform()) {
      const { App } = await loadAppPlugin()
      await App.exitApp()
      return 'native-exit'
    }
  } catch {
    // The next way.
  }
  try {
    const closeWindow = wechatScript()?.closeWindow
    if (closeWindow) {
      closeWindow()
      return 'wechat-close'
    }
  } catch {
    // The next way.
  }
  window.close()
  return window.closed ? 'window-close' : 'unavailable'
}
