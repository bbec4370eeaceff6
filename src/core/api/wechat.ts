import { httpClient, type WriteOptions } from '../http/client'
import type { SignInReply } from '../model/user'

/** The service's signature of a page address for WeChat's page script. */
export interface WechatSignature {
  /** False when the service holds no WeChat credentials. */
  configured: boolean
  appId?: string
  signature?: string
  timestamp?: number | string
  nonceStr?: string
}

/** Sharing through WeChat. Failures show no message, because everything else works without it. */
export const wechatApi = {
  getSignature: (url: string) => httpClient.get<WechatSignature>('/wechat/signature', { params: { url } }),
  recordShare: (share: { action: 'share'; share_code: string }) =>
    httpClient.post('/wechat/share-record', share, { quiet: true }),
}

/** A session, a ticket for binding an identity that has no account yet, or the reason for a refusal. */
interface WecomReply extends SignInReply {
  needBind?: boolean
  bindingTicket?: string
  /** The user's name in WeCom. */
  wecomName?: string
  message?: string
}

/**
 * Signs in with an authorisation code from WeCom. The response contains a session, a ticket for `wecomBind`
 * if the identity has no account yet, or the reason for a refusal.
 */
export const wecomOauthLogin = (code?: string, factoryId?: string | number) =>
  httpClient.get<WecomReply>('/wecom/oauth-login', { params: { code, factory_id: factoryId } })

/** Links the ticket's WeCom identity to the signed-in account. */
export const wecomBind = (bindingTicket: string, options?: WriteOptions) =>
  httpClient.post('/wecom/bind', { bindingTicket }, options)
