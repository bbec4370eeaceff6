/*
 * Registers the endpoints with which a person manages password, phone number and devices, signs
 * out, or deletes the account. A handler checks the request first, refuses it if a condition
 * fails, and only then writes through changeAccount or to the session rows. Changing the password
 * and unbinding the phone both finish with endSignIns, which ends the other sign-ins. Resetting
 * the password and signing out are open routes, so they can't count on a signed-in user.
 */
import type { AccountSecurity } from '../../src/core/model/independent'
import { changeAccount, describeUser, hashPassword, passwordMatches, revokeSessions } from '../accounts'
import type { Api, ApiRequest } from '../api'
import { minutesFromNow, now } from '../clock'
import type { Database, AllFields } from '../database'
import { text, without } from '../fields'
import { refuse } from '../refusal'
import { newPassword, phoneNumber, type SecretChecker } from '../secrets'
import { closeFactory } from './factory/people/joining'
import { endMembership } from './factory/people/membership'
import { forgetPerson } from './personalData'
import { NO_ACCOUNT_OF_PHONE } from './signIn'

const setPassword = (db: Database, id: number, typed: unknown) =>
  changeAccount(db, id, { password: hashPassword(newPassword(typed)), need_change_password: false })

/**
 * The session that sent the request stays valid this long, so that the request can be repeated if its
 * response is lost.
 */
const REPEAT_MINUTES = 10
/**
 * Call this only from routes that need a sign-in, because it relies on the session being set. The
 * current session's id goes to revokeSessions as the exception. Its expiry is then cut, so a
 * request at 12:00 leaves it valid until 12:10.
 */
function endSignIns({ db, user, session }: ApiRequest) {
  revokeSessions(db, user.id, session!.id)
  db.change('session', session!.id, { expires_at: minutesFromNow(REPEAT_MINUTES) })
}

/** Returns the phone number, or refuses the request if it's invalid or another account uses it. */
export function needUnusedPhone({ db, user }: ApiRequest, value: unknown) {
  const phone = phoneNumber(value)
  // An owner with the user's own id is accepted, so sending the number that is already bound isn't
  // refused.
  const owner = db.first('account', { phone })
  return owner && owner.id !== user.id ? refuse('该手机号已绑定其他账号，请换一个手机号') : phone
}

/** Phone number, password and devices of an account, signing out, and deleting the account. */
export function addAccountSecurityRoutes(api: Api, checker: SecretChecker) {
  api.get('/independent/account-security', ({ db, user }): AllFields<AccountSecurity> => {
    const { phone, phone_bound, wechat_bound, has_usable_password, id_changed_count } = describeUser(db, user)
    return { phone, phone_bound, wechat_bound, has_usable_password, id_changed_count }
  })
  api.post('/independent/change-password', (request) => {
    const { db, user, body } = request
    // If the response was lost, the person sends the same new password again: it is already the current one.
    const isDone = passwordMatches(String(body.new_password), user.password)
    checker.checkPassword(user, isDone ? body.new_password : body.old_password, '', '旧密码不正确')
    // A real repeat finds need_change_password already cleared by setPassword. If it is still set,
    // the person is trying to keep the password that has to be replaced.
    if (isDone && user.need_change_password) refuse('请换一个和原来不同的密码')
    setPassword(db, user.id, body.new_password)
    endSignIns(request)
    return { force_relogin: true }
  })
  api.post('/independent/set-password', ({ db, user, body }) => {
    const phone = phoneNumber(body.phone)
    if (phone !== user.phone) refuse('请使用已绑定的手机号')
    checker.checkSmsCode(db, phone, 'set_password', body.sms_code)
    setPassword(db, user.id, body.new_password)
  })
  api.post(
    '/independent/reset-password',
    ({ db, body }) => {
      const phone = phoneNumber(body.phone)
      checker.checkSmsCode(db, phone, 'reset_password', body.sms_code)
      const account = db.first('account', { phone }) ?? refuse(NO_ACCOUNT_OF_PHONE)
      setPassword(db, account.id, body.new_password)
      // No session is named as an exception here, unlike in endSignIns.
      revokeSessions(db, account.id)
      return { reset: true }
    },
    { open: true },
  )
  api.post('/independent/change-phone', (request) => {
    const { db, user, body } = request
    if (text(body.old_phone) !== user.phone) refuse('旧手机号不正确，请核对后重试')
    const phone = needUnusedPhone(request, body.new_phone)
    checker.checkSmsCode(db, user.phone, 'change_phone_old', body.sms_code)
    checker.checkSmsCode(db, phone, 'change_phone_new', body.new_sms_code)
    changeAccount(db, user.id, { phone })
  })
  api.post('/independent/unbind-phone', (request) => {
    const { db, user } = request
    // Setting and resetting a password by SMS both need the bound number, so a password has to
    // exist before the number is removed.
    if (!user.password) refuse('请先设置登录密码，再解绑手机号')
    changeAccount(db, user.id, { phone: null })
    endSignIns(request)
  })

  api.post(
    '/independent/logout',
    ({ db, session }) => {
      // Removes the row, so the device leaves the list, whereas a session revoked through
      // /devices/:id stays listed. Without a session there is nothing to do, and the request still
      // succeeds.
      if (session) db.remove('session', session.id)
    },
    { open: true },
  )
  api.post('/independent/delete-account', (request) => {
    const { db, user } = request
    if (user.factory_role === 'boss') closeFactory(request)
    else if (user.factory_id) endMembership(request, user, { phone: null, reason: '已注销账号' })
    // Comes last, so that the factory or membership is ended while the person's data is still
    // there.
    forgetPerson(db, user.id)
  })

  // Revoked sessions are listed even after they expire; the others drop out once expired. The
  // token hash is taken out before the rows are sent.
  api.get('/devices', ({ db, user, session }) =>
    db
      .find('session', { user_id: user.id })
      .filter(({ revoked_at, expires_at }) => revoked_at || expires_at > now())
      .reverse()
      .map((device) => ({
        ...without(device, 'token_hash'),
        last_active: device.last_seen_at,
        is_current: device.id === session?.id,
      })),
  )
  api.delete('/devices/:id', ({ db, user, id }) => {
    const device = db.first('session', { user_id: user.id, id }) ?? refuse('设备不存在', 404)
    db.change('session', device.id, { revoked_at: now() })
  })
}
