import { shallowReactive } from 'vue'
import { build } from './build'
import { isInMpWebView } from '../wechat/miniProgram'
import { isNativeApp } from '../hosts/native'

/** What the browser hands over when it could install the application; it can be shown once. */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>
  userChoice: Promise<{ outcome: string }>
}

export const webApp = shallowReactive({ offer: undefined as InstallOffer | undefined, installed: false })

export const isStandaloneDisplay = () =>
  window.matchMedia('(display-mode: standalone)').matches ||
  (navigator as { standalone?: boolean }).standalone === true

let capturing = false

/** Keeps the browser's install offer for our own button. */
export function captureInstallPrompt() {
  if (capturing) return
  capturing = true
  webApp.installed = isStandaloneDisplay()
  window.addEventListener('beforeinstallprompt', (event) => {
    event.preventDefault()
    webApp.offer = event as InstallOffer
  })
  window.addEventListener('appinstalled', () => {
    webApp.offer = undefined
    webApp.installed = true
  })
}

/** Only an ordinary browser puts a page on the home screen. */
export const canOfferWebAppInstall = () =>
  build.target === 'web' && !isNativeApp() && !isInMpWebView() && !/MicroMessenger/i.test(navigator.userAgent)
