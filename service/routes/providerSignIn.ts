import { randomUUID } from 'node:crypto'
import { isOwnPath } from '../../src/core/model/returnPath'
import { type Account, changeAccount, type IdentityFields, hashPassword, wechatOf } from '../accounts'
import type { Api, ApiRequest, Handler } from '../api'
import type { Database } from '../database'
import { text } from '../fields'
import { featureDisabled, refuse } from '../refusal'
import { newPassword, phoneNumber, type SecretChecker } from '../secrets'
import { offersApple, offersWechat, SMS_OFF, smsMode } from '../settings'
import { oneTimeTickets } from '../tickets'
import { needUnusedPhone } from './account'
import { joinAccounts, needNoFactory } from './joinedAccounts'
import { accountByPhone, repeatableSignIn, newAccount, signInReply } from './signIn'

type Provider = IdentityFields['maker']

/** A person whose WeChat or Apple identity isn't linked to an account yet. */
interface Newcomer {
  maker: Provider
  subject: string
  referralCode: string
  /** Verified by SMS code. Later steps don't need another code for it. */
  phone?: string
  isLinked?: boolean
  /** The account without a phone number whose data will be merged. */
  former?: number
}

const PROVIDERS = {
  wechat: { offered: offersWechat, capability: 'wechat_login', name: '微信' },
  apple: { offered: offersApple, capability: 'apple_login', name: 'Apple' },
}
const TYPING_MS = 15 * 60_000
const EXPIRED = '授权已过期，请关闭窗口后重新登录'

/** Uses the code itself as the person's identity, so that sign-in can be tried without WeChat or Apple. */
const subjectOf = (code: unknown) => text(code) || refuse('授权信息不完整，请重试')

function link(db: Database, maker: Provider, subject: string, userId: number) {
  const { name } = PROVIDERS[maker]
  if (db.first('identity', { maker, subject })) refuse(`该${name}已绑定其他账号`)
  if (db.first('identity', { maker, user_id: userId })) refuse(`该账号已绑定其他${name}，请先解绑`)
  db.insert('identity', { maker, subject, user_id: userId })
}

/**
 * Endpoints for signing in through WeChat or Apple, and for linking these identities to an account. At the
 * first sign-in, the account is found by phone number, or created.
 */
export function addProviderSignInRoutes(api: Api, checker: SecretChecker) {
  const open = { open: true }
  const ifOffered =
    (maker: Provider, handler: Handler): Handler =>
    (request) =>
      PROVIDERS[maker].offered()
        ? repeatableSignIn(handler)(request)
        : featureDisabled(PROVIDERS[maker].capability)

  // Each step returns a ticket for the next. All stay valid until one has led to an account.
  const bindTickets = oneTimeTickets<Newcomer>(TYPING_MS)
  const passwordTickets = oneTimeTickets<Newcomer>(TYPING_MS)
  const confirmTickets = oneTimeTickets<Newcomer>(TYPING_MS)
  function newcomer(tickets: typeof bindTickets, ticket: unknown, maker: Provider) {
    const found = tickets.read(ticket)
    return found?.maker === maker && !found.isLinked ? found : refuse(EXPIRED)
  }

  function signIn(request: ApiRequest, maker: Provider, subject: string) {
    const known = request.db.first('identity', { maker, subject })
    const account = known && request.db.get('account', known.user_id)
    if (account) return signInReply(request, account)
    const referralCode = text(request.body.referral_code)
    return { need_bind: true, bind_ticket: bindTickets.issue({ maker, subject, referralCode }) }
  }

  /** Links the identity to the account, or merges the account without a phone number into it. */
  function linkAndSignIn(request: ApiRequest, person: Newcomer, account: Account) {
    if (person.former) joinAccounts(request.db, person.former, account.id)
    else link(request.db, person.maker, person.subject, account.id)
    person.isLinked = true
    return signInReply(request, account)
  }

  /** The account with the verified phone number, if there is one. */
  function accountOfPhone({ db, body }: ApiRequest, person: Newcomer) {
    const phone = phoneNumber(body.phone)
    if (person.phone !== phone) checker.checkSmsCode(db, phone, `${person.maker}_bind`, body.sms_code)
    person.phone = phone
    person.referralCode ||= text(body.referral_code)
    return accountByPhone(db, phone)
  }

  function askToConfirm({ db }: ApiRequest, person: Newcomer, account: Account) {
    if (wechatOf(db, account.id)) refuse('该手机号的账号已绑定其他微信，请用手机号登录后先解绑')
    const masked = person.phone!.replace(/^(.{3}).{4}/, '$1****')
    return { confirmation_required: true, confirm_ticket: confirmTickets.issue(person), phone_masked: masked }
  }

  const byCode = ifOffered('wechat', (request) => signIn(request, 'wechat', subjectOf(request.body.code)))
  api.post('/independent/login-by-wechat', byCode, open)
  api.post('/independent/login-by-wechat-app', byCode, open)
  api.post(
    '/independent/wechat-first-login/verify-phone',
    ifOffered('wechat', (request) => {
      const person = newcomer(bindTickets, request.body.bind_ticket, 'wechat')
      const account = accountOfPhone(request, person)
      if (account?.password) return askToConfirm(request, person, account)
      const ticket = passwordTickets.issue(person)
      return { password_required: true, password_ticket: ticket, account_exists: Boolean(account) }
    }),
    open,
  )
  api.post(
    '/independent/wechat-first-login/set-password',
    ifOffered('wechat', (request) => {
      const person = newcomer(passwordTickets, request.body.password_ticket, 'wechat')
      const password = hashPassword(newPassword(request.body.new_password))
      const account = accountByPhone(request.db, person.phone!)
      if (account) return askToConfirm(request, person, account)
      return linkAndSignIn(
        request,
        person,
        newAccount(request.db, { phone: person.phone, password }, person.referralCode),
      )
    }),
    open,
  )
  api.post(
    '/independent/wechat-first-login/confirm-existing-account',
    ifOffered('wechat', (request) => {
      const person = newcomer(confirmTickets, request.body.confirm_ticket, 'wechat')
      const account = accountByPhone(request.db, person.phone!) ?? refuse(EXPIRED)
      // An existing password is kept, whatever the request contains.
      if (account.password) return linkAndSignIn(request, person, account)
      const password = hashPassword(newPassword(request.body.new_password))
      return linkAndSignIn(request, person, changeAccount(request.db, account.id, { password }))
    }),
    open,
  )
  api.post(
    '/independent/wechat-first-login/complete',
    ifOffered('wechat', (request) => {
      if (smsMode() !== SMS_OFF) refuse('请先验证手机号')
      const person = newcomer(bindTickets, request.body.bind_ticket, 'wechat')
      const code = person.referralCode || text(request.body.referral_code)
      return linkAndSignIn(request, person, newAccount(request.db, { must_bind_phone: true }, code))
    }),
    open,
  )

  /**
   * Adds the account's first phone number. If another account has it, a user who started without a phone can
   * merge the two.
   */
  api.post('/independent/bind-phone', (request) => {
    const { db, user, body } = request
    const wechat = user.must_bind_phone && !user.phone ? wechatOf(db, user.id) : undefined
    const owner = wechat && accountByPhone(db, phoneNumber(body.phone))
    const phone = owner ? owner.phone! : needUnusedPhone(request, body.phone)
    // A number in use can only be changed by verifying the old one.
    if (user.phone && user.phone !== phone) refuse('已绑定手机号，请使用「更换手机号」')
    checker.checkSmsCode(db, phone, 'bind_phone', body.sms_code)
    if (owner) {
      needNoFactory(db, user)
      const { maker, subject } = wechat!
      return askToConfirm(request, { maker, subject, referralCode: '', phone, former: user.id }, owner)
    }
    const password = user.password ?? hashPassword(newPassword(body.new_password))
    changeAccount(db, user.id, { phone, password, must_bind_phone: false })
    return {}
  })

  api.post(
    '/independent/login-by-apple-app',
    ifOffered('apple', (request) => {
      const { identityToken, nonce, userIdentifier } = request.body
      return signIn(request, 'apple', [identityToken, nonce, userIdentifier].map(subjectOf).at(-1)!)
    }),
    open,
  )
  api.post(
    '/independent/apple-first-login/verify-phone',
    ifOffered('apple', (request) => {
      const person = newcomer(bindTickets, request.body.bind_ticket, 'apple')
      const account = accountOfPhone(request, person)
      return linkAndSignIn(
        request,
        person,
        account ?? newAccount(request.db, { phone: person.phone }, person.referralCode),
      )
    }),
    open,
  )

  // Sign-in through WeChat's official account. WeChat's own page is skipped, and each browser counts as a
  // person.
  const redirectTickets = oneTimeTickets<string>()
  api.get(
    '/independent/wechat-oa/authorize',
    ({ query, headers }) => {
      const back = new URLSearchParams(offersWechat() ? undefined : { wechat_error: 'not_configured' })
      const known = /(?:^|;\s*)wechat_visitor=([\w-]+)/.exec(headers.get('cookie') ?? '')?.[1]
      const visitor = known ?? randomUUID()
      if (offersWechat()) {
        back.set('wechat_ticket', redirectTickets.issue(visitor))
        back.set('wechat_redirect', isOwnPath(query.redirect ?? '') ? query.redirect! : '/')
      }
      const cookie = `wechat_visitor=${visitor}; Path=/api; Max-Age=31536000; HttpOnly; SameSite=Lax`
      return new Response(null, {
        status: 302,
        headers: { location: `/login?${back}`, 'set-cookie': cookie },
      })
    },
    open,
  )
  api.post(
    '/independent/wechat-oa/login-exchange',
    ifOffered('wechat', (request) =>
      signIn(
        request,
        'wechat',
        redirectTickets.redeem(request.body.ticket) ?? refuse('授权已过期，请重新点击登录'),
      ),
    ),
    open,
  )

  const bindByCode = ifOffered('wechat', ({ db, user, body }) =>
    link(db, 'wechat', subjectOf(body.code), user.id),
  )
  api.post('/independent/bind-wechat', bindByCode)
  api.post('/independent/bind-wechat-app', bindByCode)
  api.post(
    '/independent/bind-apple-app',
    ifOffered('apple', ({ db, user, body }) => link(db, 'apple', subjectOf(body.userIdentifier), user.id)),
  )
  api.post('/independent/unbind-wechat', ({ db, user }) => {
    const known = wechatOf(db, user.id) ?? refuse('当前账号没有绑定微信')
    const hasOtherWay = user.password || (user.phone && smsMode() !== SMS_OFF)
    if (!hasOtherWay) refuse('微信是当前唯一的登录方式，请先设置登录密码')
    db.remove('identity', known.id)
  })
}
