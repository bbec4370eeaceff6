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

/** Asked in the background: who can't share through WeChat loses nothing else. */
export const wechatApi = {
  getSignature: (url: string) => httpClient.get<WechatSignature>('/wechat/signature', { params: { url } }),
  recordShare: (share: { action: 'share'; share_code: string }) =>
    httpClient.post('/wechat/share-record', share, { quiet: true }),
}

/** A WeCom identity without an account brings a ticket to bind it; a refusal brings a message. */
interface WecomReply extends SignInReply {
  needBind?: boolean
  bindingTicket?: string
  /** Whose identity it is, as WeCom calls that person. */
  wecomName?: string
  message?: string
}

export const wecomOauthLogin = (code?: string, factoryId?: string | number) =>
  httpClient.get<WecomReply>('/wecom/oauth-login', { params: { code, factory_id: factoryId } })

export const wecomBind = (bindingTicket: string, options?: WriteOptions) =>
  httpClient.post<SignInReply>('/wecom/bind', { bindingTicket }, options)
