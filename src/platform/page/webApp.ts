import { shallowReactive } from 'vue'
import { build } from './build'
import { isInMpWebView } from '../wechat/miniProgram'
import { isNativeApp } from '../hosts/native'

/** The browser's offer to install the application. It can be shown once. */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>
  userChoice: Promise<{ outcome: string }>
}

/** Whether the application is installed, and the browser's offer to install it. */
export const webApp = shallowReactive({ offer: undefined as InstallOffer | undefined, installed: false })

/** Whether the page runs as an installed application, without the browser's bars. */
export const isStandaloneDisplay = () =>
  window.matchMedia('(display-mode: standalone)').matches ||
  (navigator as { standalone?: boolean }).standalone === true

let capturing = false

/**
 * Keeps the browser's install offer in `webApp` for our own button, and tracks whether the application is
 * installed.
 */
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

/**
 * Whether a browser shows the page, and not the native app or WeChat, so that it can be added to the home
 * screen. Also true if it already has been.
 */
export const canOfferWebAppInstall = () =>
  build.target === 'web' && !isNativeApp() && !isInMpWebView() && !/MicroMessenger/i.test(navigator.userAgent)
