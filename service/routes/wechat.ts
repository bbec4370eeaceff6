/*
 * Signs page addresses for WeChat, records shares and links WeCom identities to accounts. An
 * unlinked identity gets a ticket at sign-in, which a signed-in user redeems to store the link;
 * later sign-ins find the account through it. The tickets are shared by the sign-in and binding
 * endpoints.
 */
import { createHash, randomUUID } from 'node:crypto'
import type { Api } from '../api'
import { text } from '../fields'
import { refuse } from '../refusal'
import { offersWecom, wechatAccount } from '../settings'
import { oneTimeTickets } from '../tickets'
import { signInReply } from './signIn'

declare module '../database' {
  interface Kinds {
    wecom_identity: { user_id: number; identity: string }
    share_record: { user_id: number | null; action: string; share_code: string }
  }
}

/** Signs a page address by WeChat's rules: four values in this order, the address without its fragment. */
function signatureOf(address: string) {
  const [url] = address.split('#')
  const { appId, ticket } = wechatAccount()
  if (!appId || !ticket) return { configured: false }
  const nonceStr = randomUUID().slice(0, 16)
  // WeChat expects seconds, whereas Date.now() returns milliseconds.
  const timestamp = Math.floor(Date.now() / 1000)
  // The name is noncestr in the signed text but nonceStr in the reply. Changing the case, order or
  // encoding here would make the signature invalid.
  const signed = `jsapi_ticket=${ticket}&noncestr=${nonceStr}&timestamp=${timestamp}&url=${url}`
  const signature = createHash('sha1').update(signed).digest('hex')
  return { configured: true, appId, nonceStr, timestamp, signature }
}

/** Endpoints for sharing pages in WeChat, and for signing in through WeCom. */
export function addWechatRoutes(api: Api) {
  const open = { open: true }
  api.get('/wechat/signature', ({ query }) => signatureOf(query.url ?? ''), open)
  api.post(
    '/wechat/share-record',
    ({ db, account, body }) => {
      const share = { action: text(body.action), share_code: text(body.share_code, 'role') }
      // The endpoint is open to visitors who aren't signed in; their shares are stored with null
      // as the user.
      db.insert('share_record', { user_id: account?.id ?? null, ...share })
    },
    open,
  )

  // Uses the authorisation code itself as the identity, so that sign-in can be tried without WeCom.
  const tickets = oneTimeTickets<string>()
  api.get(
    '/wecom/oauth-login',
    (request) => {
      const identity = text(request.query.code)
      if (!offersWecom() || !identity) return { message: '企业微信登录尚未开通' }
      const link = request.db.first('wecom_identity', { identity })
      const account = link && request.db.get('account', link.user_id)
      if (account) return signInReply(request, account)
      return { needBind: true, bindingTicket: tickets.issue(identity), wecomName: identity }
    },
    open,
  )
  api.post('/wecom/bind', ({ db, user, body }) => {
    // The ticket is redeemed before the link is checked, so the identity comes from the server's
    // own ticket and not from the request.
    const identity = tickets.redeem(body.bindingTicket) ?? refuse('绑定凭证已失效，请从企业微信重新进入')
    if (db.first('wecom_identity', { identity })) refuse('该企业微信已绑定账号')
    db.insert('wecom_identity', { identity, user_id: user.id })
    return { bound: true }
  })
}
