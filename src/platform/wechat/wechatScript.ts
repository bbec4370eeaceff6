import { build } from '../page/build'

/** The parts of WeChat's page script that this application calls. */
export interface WechatScript {
  config?(options: Record<string, unknown>): void
  ready?(action: () => void): void
  error?(action: (failure: unknown) => void): void
  closeWindow?(): void
  login?(callbacks: { success(response?: { code?: string }): void; fail(): void }): void
  updateAppMessageShareData?(share: object): void
  updateTimelineShareData?(share: object): void
  onMenuShareAppMessage?(share: object): void
  onMenuShareTimeline?(share: object): void
  miniProgram?: {
    navigateTo?(target: { url: string }): void
    postMessage?(message: { data: unknown }): void
  }
}

/** WeChat's page script, if it is loaded. */
export const wechatScript = () => (window as { wx?: WechatScript }).wx

const SCRIPT_ATTRIBUTE = 'data-tlx-jweixin'
/** Time limit for loading, because signing out of a mini-program waits for this script. */
const LOAD_TIMEOUT = 5000

/**
 * Loads WeChat's page script. Returns undefined after a failure or timeout, and if the build has no URL for
 * it; a later call tries again.
 */
export async function loadWechatScript(): Promise<WechatScript | undefined> {
  const present = document.querySelector<HTMLScriptElement>(`script[${SCRIPT_ATTRIBUTE}]`)
  if (present ? wechatScript() : !build.wechatScriptUrl) return wechatScript()
  const script = present ?? document.createElement('script')
  const ended = new Promise<void>((resolve) => {
    script.addEventListener('load', () => resolve(), { once: true })
    script.addEventListener('error', () => resolve(), { once: true })
    setTimeout(resolve, LOAD_TIMEOUT)
  })
  if (!present) {
    script.async = true
    script.src = build.wechatScriptUrl
    script.setAttribute(SCRIPT_ATTRIBUTE, '1')
    document.head.append(script)
  }
  await ended
  if (!wechatScript()) script.remove()
  return wechatScript()
}
