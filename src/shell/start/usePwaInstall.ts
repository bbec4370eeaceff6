/*
 * Lets a page offer to add the application to the home screen. Mounting starts the capture of the
 * browser's offer into `webApp`, and `promptInstall` chooses by that state between a toast, the
 * guide and the browser's prompt. The offer and the installed mark are shared through `webApp`,
 * while `showGuide` belongs to each call.
 */
import { computed, onMounted, ref } from 'vue'
import { isNativeApp } from '@/platform/hosts/native'
import { canOfferWebAppInstall, captureInstallPrompt, webApp } from '@/platform/page/webApp'
import { toast } from '@/ui/overlays/toast'

const CHOOSE = '选择「添加到主屏幕」或「安装应用」'
const DONE = '确认后桌面出现「Kelvra」图标'
const GUIDES = {
  ios: ['用 Safari 打开本站（勿用微信内置浏览器）', '点底部分享按钮', '选择「添加到主屏幕」', DONE],
  android: ['用 Chrome 打开本站（勿用微信内置浏览器）', '点右上角「⋮」菜单', CHOOSE, DONE],
  other: ['用手机 Chrome / Safari 打开本站', '打开浏览器菜单', CHOOSE, DONE],
}
const HTTP_HINT =
  '当前为 HTTP 访问：多数手机只能「添加到主屏幕」。域名 HTTPS 开通后可出现系统级「安装应用」。'

/**
 * Adds the application to the home screen (`promptInstall`), with the browser's own prompt or else a guide of
 * steps.
 */
export function usePwaInstall() {
  const isIOS = /iPhone|iPad|iPod/i.test(navigator.userAgent)
  const isAndroid = /Android/i.test(navigator.userAgent)
  const isSecure = window.location.protocol === 'https:'
  const showGuide = ref(false)
  onMounted(captureInstallPrompt)

  async function promptInstall() {
    if (isNativeApp()) return toast.info('当前已是 App，无需再添加桌面')
    if (webApp.installed) return toast.info('已在桌面打开，无需重复添加')
    const { offer } = webApp
    if (!offer) {
      showGuide.value = true
      return
    }
    // A prompt that fails gives undefined and is treated like a refusal, without a message.
    const choice = await offer
      .prompt()
      .then(() => offer.userChoice)
      .catch(() => undefined)
    // An offer can prompt only once, so it is dropped whatever the answer was.
    webApp.offer = undefined
    if (choice?.outcome !== 'accepted') return
    webApp.installed = true
    toast.success('已添加到桌面')
  }

  // `canNativeInstall` and `alreadyInstalled` follow `webApp`; the steps and the hint are settled
  // when the composable is called.
  return {
    showGuide,
    canNativeInstall: computed(() => Boolean(webApp.offer)),
    alreadyInstalled: computed(() => webApp.installed),
    isNativeApp: isNativeApp(),
    canOfferPwaInstall: canOfferWebAppInstall(),
    guideSteps: GUIDES[isIOS ? 'ios' : isAndroid ? 'android' : 'other'],
    httpsHint: isSecure ? '' : HTTP_HINT,
    promptInstall,
    platform: { isIOS, isAndroid, isSecure },
  }
}
