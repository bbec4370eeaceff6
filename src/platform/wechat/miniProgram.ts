import { sessionStore } from '../device/storage'
import { loadWechatScript, wechatScript, type WechatScript } from './wechatScript'

/** Functions for the page inside a WeChat mini-program: its pages, messages and one-time sign-in ticket. */

const TICKET = 'mp_ticket'
const ENVIRONMENT = 'mp_env'

const isPage = typeof window !== 'undefined'
const query = () => new URLSearchParams(isPage ? window.location.search : '')

/**
 * Whether the page was opened with a mini-program's parameters, which are soon removed. Any link can contain
 * them.
 */
const isMarkedAddress = query().get(ENVIRONMENT) === '1' || Boolean(query().get(TICKET))

/** Whether WeChat itself reports that the page runs inside a mini-program, which no link can fake. */
export const isConfirmedMpWebView = () =>
  isPage &&
  (/miniProgram/i.test(navigator.userAgent) ||
    (window as { __wxjs_environment?: string }).__wxjs_environment === 'miniprogram')

/**
 * Whether the page runs inside a WeChat mini-program, or was opened by a link that claims so. See
 * `isConfirmedMpWebView`.
 */
export const isInMpWebView = () => isMarkedAddress || isConfirmedMpWebView()

let firstLoad: Promise<WechatScript | undefined> | undefined

/** Loads WeChat's page script, at most once per page. Returns undefined if that has failed. */
export async function loadWechatJsSdk(): Promise<WechatScript | undefined> {
  if (typeof window === 'undefined') return undefined
  if (wechatScript()?.miniProgram) return wechatScript()
  firstLoad ??= loadWechatScript()
  return firstLoad
}

type Host = NonNullable<WechatScript['miniProgram']>

/** Calls a function of the mini-program. Returns false if there is no mini-program or no such function. */
async function callHost(request: (host: Host) => boolean): Promise<boolean> {
  try {
    const host = (await loadWechatJsSdk())?.miniProgram
    return host ? request(host) : false
  } catch {
    return false
  }
}

const openHostPage = (url: string) =>
  callHost((host) => {
    host.navigateTo?.({ url })
    return Boolean(host.navigateTo)
  })

/** Sends a message to the mini-program. Returns false if it couldn't be sent, as outside of one. */
export async function postMpMessage(message: { type: string }): Promise<boolean> {
  if (!isInMpWebView()) return false
  return callHost((host) => {
    host.postMessage?.({ data: message })
    return Boolean(host.postMessage)
  })
}

/** Opens the mini-program's sign-in page. Returns false outside of one. */
export const navigateToMpLogin = async () => isInMpWebView() && openHostPage('/pages/login/login')

/** Opens the mini-program's page that links WeChat to the account. Returns false outside of one. */
export const navigateToMpBindWechat = async () =>
  isInMpWebView() && openHostPage('/pages/bind-wechat/bind-wechat')

/**
 * Opens the mini-program's invitation page. Returns false if that isn't possible. Only call it if
 * `isInMpWebView` is true: it doesn't check that itself.
 */
export function navigateToMpInviteShare(referralCode = ''): Promise<boolean> {
  const code = referralCode.trim()
  return openHostPage(`/pages/invite/invite${code && `?ref=${encodeURIComponent(code)}`}`)
}

let heldTicket = ''

/**
 * Moves the one-time sign-in ticket from the address to session storage, and returns whether one is stored. In
 * the address, a reload or a shared link would use it again. Storage keeps it while the user reads the
 * privacy policy on another page.
 */
export function holdMpTicket(): boolean {
  const ticket = query().get(TICKET)
  if (ticket) sessionStore.set(TICKET, ticket)
  heldTicket = ticket || sessionStore.get(TICKET) || ''
  if (ticket) cleanAddress()
  return heldTicket !== ''
}

/** Returns the ticket found by `holdMpTicket` and deletes it. Empty if there is none. */
export function takeMpTicket(): string {
  const ticket = heldTicket
  heldTicket = ''
  sessionStore.remove(TICKET)
  return ticket
}

function cleanAddress() {
  const address = new URL(window.location.href)
  address.searchParams.delete(TICKET)
  address.searchParams.delete(ENVIRONMENT)
  window.history.replaceState(window.history.state, '', address)
}
