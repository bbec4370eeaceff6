import { randomBytes } from 'node:crypto'
import type { FactoryInviteCode, JoinedFactory } from '../../../../src/core/model/people/staff'
import { positionName } from '../../../../src/core/model/people/positions'
import type { AccountFields } from '../../../accounts'
import type { Api, ApiRequest } from '../../../api'
import { minutesFromNow, now } from '../../../clock'
import type { Database, Kinds, AllFields } from '../../../database'
import { number, plainText, text } from '../../../fields'
import { refuse } from '../../../refusal'
import type { SecretChecker } from '../../../secrets'
import { sendMessage } from '../../messages'
import { memberOf, membersOf } from '../base/members'
import { ownRows } from '../base/shared'
import { putIntoTier } from '../pay/tierBindings'
import { endMembership, enterFactory } from './membership'
import { insertPresetRoles } from './roles'

declare module '../../../database' {
  interface Kinds {
    employment_invite: EmploymentInvite
    invite_code: { factory_id: number; code: string; expires_at: string }
  }
}

const CODE_DAYS = 7
/** An existing code is shown again if it stays valid for at least this long. */
const MIN_DAYS_LEFT = 3

/** Generates a code of six letters and digits, without characters that look alike. */
export function createReadableCode() {
  const signs = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'
  return Array.from(randomBytes(6), (byte) => signs[byte % signs.length]).join('')
}

/**
 * Creates a code that lets anyone join the factory, and is valid for the given number of days. Every member
 * may create one, unless the boss has withdrawn that right.
 */
function newInviteCode(request: ApiRequest, days = CODE_DAYS): AllFields<FactoryInviteCode> {
  const expires = minutesFromNow(days * 24 * 60)
  const code = { factory_id: request.factoryId, code: createReadableCode(), expires_at: expires }
  request.db.insert('invite_code', code)
  return { code: code.code, invite_code: code.code, expires_at: expires, expiresAt: expires }
}

const invitationOf = (db: Database, code: unknown) => {
  const invitation = db.first('invite_code', { code: text(code).toUpperCase() })
  return invitation && invitation.expires_at >= now() ? invitation : undefined
}

/**
 * Returns the factory of an invitation code, or refuses an invalid one. Limits the failed attempts of each
 * `caller`.
 */
export function invitingFactory(
  db: Database,
  checker: SecretChecker,
  caller: string | number,
  code: unknown,
) {
  const invitation = invitationOf(db, code)
  checker.check(`factory code ${caller}`, () => Boolean(invitation), '工厂邀请码无效或已过期')
  return db.get('factory', invitation!.factory_id) ?? refuse('工厂不存在', 404)
}

/** Adds a person who joins by himself, and notifies the bosses. */
export function admitMember(
  request: ApiRequest,
  userId: number,
  factoryId: number,
  fields: Partial<AccountFields> = {},
) {
  const { db } = request
  const member = enterFactory(request, userId, factoryId, fields)
  const { id, nickname } = member
  const action = `${nickname}加入工厂`
  db.insert('audit', { factory_id: factoryId, module: '人员', action, user_id: id, user_name: nickname })
  const content = `${action}，职位是${positionName(member.factory_role)}。\n职位、班组和工资等级在「员工花名册」里定。`
  const bosses = db.find('account', { factory_id: factoryId, factory_role: 'boss' })
  sendMessage(db, bosses, { type: 'system', title: '有新员工加入', content })
  return member
}

/** Adds the user to the factory of an invitation code. */
function joinByCode(request: ApiRequest, checker: SecretChecker): AllFields<JoinedFactory> {
  const { db, user } = request
  if (user.factory_id) refuse('您已加入工厂，请先退出原工厂')
  const factory = invitingFactory(db, checker, user.id, request.body.code)
  admitMember(request, user.id, factory.id)
  return { factory_id: factory.id, factory_name: factory.name, role: 'worker' }
}

interface EmploymentInvite {
  factory_id: number
  user_id: number
  status: 'pending' | 'accept' | 'reject'
  /** For a returning person: the previous position, team and pay. */
  terms?: Partial<AccountFields>
  tier_id?: number | null
}

/** Invites a person who manages his own account. Does nothing if he hasn't answered an earlier invitation. */
export function invite(
  request: ApiRequest,
  userId: number,
  formerEmployment: Pick<EmploymentInvite, 'terms' | 'tier_id'> = {},
) {
  const { db, factoryId, user } = request
  const open = { factory_id: factoryId, user_id: userId, status: 'pending' as const }
  if (db.first('employment_invite', open)) return
  const { id } = db.insert('employment_invite', { ...open, ...formerEmployment })
  const factory = plainText(db.get('factory', factoryId)?.name)
  const position = positionName(formerEmployment.terms?.factory_role) ?? '生产工人'
  const summary = `工厂：${factory}，邀请人：${user.nickname}，岗位：${position}`
  const title = `${factory}邀请您加入`
  sendMessage(db, [{ id: userId }], {
    type: 'employment_invite',
    title,
    summary,
    content: JSON.stringify({ invite_id: id }),
  })
}

/** Accepts or rejects an invitation to the user. Repeating the same decision changes nothing. */
function respondToInvitation(request: ApiRequest): AllFields<JoinedFactory> {
  const { db, user, id, body } = request
  const invite = db.first('employment_invite', { id, user_id: user.id })
  if (!invite) return refuse('邀请不存在或已撤回', 404)
  const decision = text(body.decision)
  if (decision !== 'accept' && decision !== 'reject') refuse('请选择接受或拒绝')
  if (invite.status !== 'pending' && invite.status !== decision)
    refuse(invite.status === 'accept' ? '您已接受这份邀请' : '您已拒绝这份邀请')
  const { factory_id, terms, tier_id } = invite
  if (invite.status === 'pending') {
    if (decision === 'accept' && user.factory_id) refuse('您已加入工厂，请先退出原工厂')
    db.change('employment_invite', id, { status: decision })
    if (decision === 'accept') {
      const member = admitMember(request, user.id, factory_id, terms)
      const tier = db.get('tier', tier_id ?? 0)
      if (tier?.status === 'active') putIntoTier(request.as(member), member, tier.id)
    }
  }
  const factory = db.get('factory', factory_id)!
  return { factory_id, factory_name: factory.name, role: terms?.factory_role ?? 'worker' }
}

/** Creates a factory with the preset roles. */
export function insertFactory(db: Database, fields: Kinds['factory']) {
  const factory = db.insert('factory', fields)
  insertPresetRoles(db, factory.id)
  return factory
}

/**
 * Deletes the factory of a boss who deletes his account; call it only for a boss. Refuses if the factory ever
 * had other members, because their wages must stay readable.
 */
export function closeFactory(request: ApiRequest) {
  if (membersOf(request).length > 1 || ownRows(request, 'exit').length)
    refuse(
      '您的工厂有过其他成员，他们的工资记录要保留，账号不能自助注销。如需帮助，请在「意见反馈」里告诉我们',
    )
  request.db.remove('factory', request.factoryId)
}

function createFactory(request: ApiRequest): AllFields<JoinedFactory> {
  const { db, user, body } = request
  if (user.factory_id) refuse('您已加入工厂，不能再创建')
  const name = text(body.factory_name ?? body.name, 'partner') || refuse('请输入工厂名称')
  const factory = insertFactory(db, { name })
  enterFactory(request, user.id, factory.id, { factory_role: 'boss' })
  return { factory_id: factory.id, factory_name: name, role: 'boss' }
}

/** Endpoints for creating, joining and leaving a factory, and for invitation codes. */
export function addMembershipRoutes(api: Api, checker: SecretChecker) {
  api.post('/factory/create', createFactory)
  // The screen that shows this code says that it is valid for a day.
  api.post('/factory/invite', (request) => newInviteCode(request, 1))
  api.post('/factory/invite-codes/generate', (request) => {
    const count = Math.min(20, Math.max(1, Math.trunc(number(request.body.count)) || 1))
    return { codes: Array.from({ length: count }, () => newInviteCode(request)) }
  })
  api.get('/factory/invite-code', (request) => {
    // A code that expires soon could be invalid by the time the newcomer has filled in the form.
    const soon = minutesFromNow(MIN_DAYS_LEFT * 24 * 60)
    const valid = ownRows(request, 'invite_code').filter(({ expires_at }) => expires_at > soon)
    const { code = '', expires_at = null } = valid.at(-1) ?? {}
    return { code, invite_code: code, expires_at }
  })
  api.get(
    '/factory/invite-codes/check',
    ({ db, query }) => {
      // Before signing in, all attempts share one limit. When it is exceeded, the form simply shows no
      // result.
      invitingFactory(db, checker, 'before signing in', query.code)
      return { valid: true }
    },
    { open: true },
  )
  api.post('/factory/invite-codes/redeem', (request) => joinByCode(request, checker))
  api.post('/factory/staff/employment-invites/:id/respond', respondToInvitation)
  api.post('/factory/leave', (request) => {
    endMembership(request, memberOf(request, request.user.id))
    return { left: true }
  })
}
