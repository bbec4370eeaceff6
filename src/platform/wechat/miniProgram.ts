import { sessionStore } from '../device/storage'
import { loadWechatScript, wechatScript, type WechatScript } from './wechatScript'

/** The application's web view inside a WeChat mini-program: the host's pages, its messages, its one-time ticket. */

const TICKET = 'mp_ticket'
const ENVIRONMENT = 'mp_env'

const isPage = typeof window !== 'undefined'
const query = () => new URLSearchParams(isPage ? window.location.search : '')

/** As the page was opened: its address loses these marks soon. Anybody can write them into a link. */
const isMarkedAddress = query().get(ENVIRONMENT) === '1' || Boolean(query().get(TICKET))

/** What WeChat itself says, which no link can claim. */
export const isWechatHost = () =>
  isPage &&
  (/miniProgram/i.test(navigator.userAgent) ||
    (window as { __wxjs_environment?: string }).__wxjs_environment === 'miniprogram')

export const isInMpWebView = () => isMarkedAddress || isWechatHost()

let firstLoad: Promise<WechatScript | undefined> | undefined

/** One load for the life of the page, also when it failed. */
export async function loadWechatJsSdk(): Promise<WechatScript | undefined> {
  if (typeof window === 'undefined') return undefined
  if (wechatScript()?.miniProgram) return wechatScript()
  firstLoad ??= loadWechatScript()
  return firstLoad
}

type Host = NonNullable<WechatScript['miniProgram']>

/** Asks something of the host; false when there is no host or it can't do that. */
async function askHost(request: (host: Host) => boolean): Promise<boolean> {
  try {
    const host = (await loadWechatJsSdk())?.miniProgram
    return host ? request(host) : false
  } catch {
    return false
  }
}

const openHostPage = (url: string) =>
  askHost((host) => {
    host.navigateTo?.({ url })
    return Boolean(host.navigateTo)
  })

export async function postMpMessage(message: { type: string }): Promise<boolean> {
  if (!isInMpWebView()) return false
  return askHost((host) => {
    host.postMessage?.({ data: message })
    return Boolean(host.postMessage)
  })
}

export const navigateToMpLogin = async () => isInMpWebView() && openHostPage('/pages/login/login')

export const navigateToMpBindWechat = async () =>
  isInMpWebView() && openHostPage('/pages/bind-wechat/bind-wechat')

export function navigateToMpInviteShare(referralCode = ''): Promise<boolean> {
  const code = referralCode.trim()
  return openHostPage(`/pages/invite/invite${code && `?ref=${encodeURIComponent(code)}`}`)
}

let held = ''

/**
 * Takes the host's one-time ticket out of the address, which a reload, a step back or a shared link would repeat; true
 * when there is one. The tab remembers it, since a reader of the privacy policy leaves the page before consenting.
 */
export function holdMpTicket(): boolean {
  const ticket = query().get(TICKET)
  if (ticket) sessionStore.set(TICKET, ticket)
  held = ticket || sessionStore.get(TICKET) || ''
  if (ticket) cleanAddress()
  return held !== ''
}

/** Hands out the held ticket once. */
export function takeMpTicket(): string {
  const ticket = held
  held = ''
  sessionStore.remove(TICKET)
  return ticket
}

function cleanAddress() {
  const address = new URL(window.location.href)
  address.searchParams.delete(TICKET)
  address.searchParams.delete(ENVIRONMENT)
  window.history.replaceState(window.history.state, '', address)
}
