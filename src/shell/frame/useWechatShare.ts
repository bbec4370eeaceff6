import { onMounted, onUnmounted, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { wechatApi } from '@/core/api/wechat'
import { errorText } from '@/core/http/errors'
import { localStore } from '@/platform/device/storage'
import {
  initWechatJsSdk,
  isWechatBrowser,
  nativeShareOk,
  pageAddress,
  setWechatShareData,
  type ShareData,
} from '@/platform/wechat/wechatShare'
import { CONSENT_EVENT } from '../start/consent'

interface ShareOptions {
  /** Reports every completed share to the service. */
  autoRecord?: boolean
  /** Sent with that report, for example "home" for the home page. */
  shareCode?: string
}

/**
 * Sets the texts that WeChat shows when the page is shared, also after each change of `shared`, and reports
 * each share to the service. `share` opens the system's share panel.
 */
export function useWechatShare(
  shared: MaybeRefOrGetter<ShareData | undefined>,
  { autoRecord = true, shareCode = '' }: ShareOptions = {},
) {
  let settingUp = false
  let configuredAddress = ''

  async function recordShare() {
    try {
      await wechatApi.recordShare({ action: 'share', share_code: shareCode })
    } catch (failure) {
      console.warn('[WxShare] 分享记录失败:', errorText(failure))
    }
  }

  function setShareTexts(address: string) {
    const data = toValue(shared) ?? {}
    setWechatShareData({
      title: data.title || 'Kelvra — 记工管理好帮手',
      desc: data.desc || '记录产量、计算工资、管理项目，一个就够了',
      link: data.link || address,
      imgUrl: data.imgUrl || `${window.location.origin}/logo.png`,
      success: autoRecord ? recordShare : undefined,
    })
  }

  async function configure(address: string) {
    const signed = await wechatApi.getSignature(address)
    if (!signed?.configured) return console.info('[WxShare] 微信分享未配置（缺少必要参数）')
    const { appId, signature, timestamp, nonceStr } = signed
    if (!(await initWechatJsSdk(appId, signature, timestamp, nonceStr, address)))
      return console.warn('[WxShare] JS-SDK初始化失败')
    configuredAddress = address
  }

  async function init() {
    if (localStore.get('privacy_agreed') !== 'true' || !isWechatBrowser() || settingUp) return
    settingUp = true
    try {
      const address = pageAddress()
      if (configuredAddress !== address) await configure(address)
      // Also when the address was configured before: the texts may have changed since.
      if (configuredAddress === address) setShareTexts(address)
    } catch (failure) {
      console.warn('[WxShare] 初始化失败:', errorText(failure))
    } finally {
      settingUp = false
    }
  }

  async function share({ title, desc = '', link }: ShareData = toValue(shared) ?? {}) {
    const done = await nativeShareOk({ title: title || 'Kelvra', desc, url: link || window.location.href })
    if (done && autoRecord) await recordShare()
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  onMounted(() => {
    timer = setTimeout(init, 500)
    window.addEventListener(CONSENT_EVENT, init)
  })
  onUnmounted(() => {
    clearTimeout(timer)
    window.removeEventListener(CONSENT_EVENT, init)
  })
  watch(() => toValue(shared), init, { deep: true, flush: 'post' })

  return { init, share }
}
