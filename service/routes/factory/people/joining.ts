import { randomBytes } from 'node:crypto'
import type { Api, Ask } from '../../../api'
import { minutesFromNow, now } from '../../../clock'
import type { Database } from '../../../database'
import { number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { endMembership, enterFactory, memberOf } from './members'
import { presetRoles } from './rights'
import { ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    employment_invite: EmploymentInvite
    invite_code: { factory_id: number; code: string; expires_at: string }
  }
}

const CODE_DAYS = 7

/** Letters and digits that nobody mixes up when reading them aloud. */
export function codeToRead() {
  const signs = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'
  return Array.from(randomBytes(6), (byte) => signs[byte % signs.length]).join('')
}

/** A code that lets anyone who knows it join, for some days. Every member may bring colleagues. */
function newInviteCode(ask: Ask, days = CODE_DAYS) {
  const expires = minutesFromNow(days * 24 * 60)
  const code = { factory_id: ask.factoryId, code: codeToRead(), expires_at: expires }
  ask.db.insert('invite_code', code)
  return { code: code.code, invite_code: code.code, expires_at: expires, expiresAt: expires }
}

/** The factory that takes in whoever knows this code. */
export function invitingFactory(db: Database, code: unknown) {
  const wanted = text(code).toUpperCase()
  const invitation = db.first('invite_code', { code: wanted })
  if (!invitation || invitation.expires_at < now()) refuse('工厂邀请码无效或已过期')
  return db.get('factory', invitation.factory_id) ?? refuse('工厂不存在', 404)
}

/** Lets the asker into the factory of an invitation code. */
function joinByCode(ask: Ask, code: unknown) {
  const { db, user } = ask
  if (user.factory_id) refuse('您已加入工厂，请先退出原工厂')
  const factory = invitingFactory(db, code)
  enterFactory(ask, user.id, factory.id)
  return { factory_id: factory.id, factory_name: factory.name, factory_role: 'worker' }
}

interface EmploymentInvite {
  factory_id: number
  user_id: number
  status: 'pending' | 'accept' | 'reject'
}

/** An invitation is answered once, by the person it is for; saying the same again changes nothing. */
function answerInvitation(ask: Ask) {
  const { db, user, id, body } = ask
  const invite = db.first('employment_invite', { id, user_id: user.id })
  if (!invite) return refuse('邀请不存在或已撤回', 404)
  const decision = text(body.decision)
  if (decision !== 'accept' && decision !== 'reject') refuse('请选择接受或拒绝')
  if (invite.status !== 'pending' && invite.status !== decision)
    refuse(invite.status === 'accept' ? '您已接受这份邀请' : '您已拒绝这份邀请')
  if (invite.status === 'pending') {
    if (decision === 'accept' && user.factory_id) refuse('您已加入工厂，请先退出原工厂')
    db.change('employment_invite', id, { status: decision })
    if (decision === 'accept') enterFactory(ask, user.id, invite.factory_id)
  }
  const factory = db.get('factory', invite.factory_id)!
  return { status: decision, factory_id: factory.id, factory_name: factory.name, factory_role: 'worker' }
}

function createFactory(ask: Ask) {
  const { db, user, body } = ask
  if (user.factory_id) refuse('您已加入工厂，不能再创建')
  const name = text(body.factory_name ?? body.name, 50) || refuse('请输入工厂名称')
  const factory = db.insert('factory', { name })
  enterFactory(ask, user.id, factory.id, { factory_role: 'boss' })
  presetRoles(db, factory.id)
  return { factory_id: factory.id, factory_name: name, factory_role: 'boss' }
}

/** How people come into a factory, and out of it. */
export function answerMembership(api: Api) {
  api.post('/factory/create', createFactory)
  // Whoever hands it out is told that it holds for a day.
  api.post('/factory/invite', (ask) => newInviteCode(ask, 1))
  api.post('/factory/invite-codes/generate', (ask) => {
    const count = Math.min(20, Math.max(1, Math.trunc(number(ask.body.count)) || 1))
    return { codes: Array.from({ length: count }, () => newInviteCode(ask)) }
  })
  api.get('/factory/invite-code', (ask) => {
    const valid = ownRows(ask, 'invite_code').filter(({ expires_at }) => expires_at > now())
    const { code = '', expires_at = null } = valid.at(-1) ?? {}
    return { code, invite_code: code, expires_at }
  })
  api.post('/factory/invite-codes/redeem', (ask) => joinByCode(ask, ask.body.code))
  api.post('/factory/staff/employment-invites/:id/respond', answerInvitation)
  api.post('/factory/leave', (ask) => {
    endMembership(ask, memberOf(ask, ask.user.id))
    return { left: true }
  })
}
