/*
 * Answers how a user founds, joins and leaves a factory and how its settings are read and saved,
 * and hands the other factory endpoints to their own modules. Founding and joining by code both
 * end in `enterFactory`, and both refuse a user who already has a factory. What `/factory/config`
 * shows as one record is spread over the config values and the allowance rows, while name, address
 * and contact live in the factory row itself. `answerFactory` registers it all on one `Api`.
 */
import { newShareCode } from '../accounts'
import type { Api, Ask } from '../api'
import { minutesFromNow, now } from '../clock'
import type { Database } from '../database'
import { number, pick, text } from '../fields'
import { conflict, featureDisabled, refuse } from '../refusal'
import { paged } from '../resource'
import { answerAnnouncements } from './factoryAnnouncements'
import { answerDispatch } from './factoryDispatch'
import { answerEquipment } from './factoryEquipment'
import { answerGroups } from './factoryGroups'
import { endMembership, enterFactory, memberOf } from './factoryMembers'
import { answerOutput } from './factoryOutput'
import { answerOverview } from './factoryOverview'
import { answerPapers } from './factoryPapers'
import { answerPay } from './factoryPay'
import { answerProducts } from './factoryProducts'
import { answerQuality } from './factoryQuality'
import { answerRights } from './factoryRights'
import { audit, changeConfig, configOf, needBoss, own, ownRows } from './factoryShared'
import { answerStaff } from './factoryStaff'
import { answerStock } from './factoryStock'
import { answerTiers } from './factoryTiers'
import { answerTools } from './factoryTools'
import { answerTrade } from './factoryTrade'
import { later } from './later'

const CODE_DAYS = 7

/** A code that lets anyone who knows it join, for some days. */
function newInviteCode(ask: Ask) {
  ask.demand('member_mgmt', 'staff.add')
  const expires = minutesFromNow(CODE_DAYS * 24 * 60)
  const code = { factory_id: ask.factoryId, code: newShareCode(), expires_at: expires }
  ask.db.insert('invite_code', code)
  return { code: code.code, invite_code: code.code, expires_at: expires, expiresAt: expires }
}

/** The factory that takes in whoever knows this code. */
export function invitingFactory(db: Database, code: unknown) {
  // Typing the code in lower case works, provided that codes are stored in upper case.
  const wanted = text(code).toUpperCase()
  const invitation = db.first<{ factory_id: number; expires_at: string }>('invite_code', { code: wanted })
  // Times are compared as text, so `expires_at` and `now()` need one format that sorts by time.
  // Unknown and expired codes get the same answer.
  if (!invitation || invitation.expires_at < now()) refuse('工厂邀请码无效或已过期')
  return db.get<{ name: string }>('factory', invitation.factory_id) ?? refuse('工厂不存在', 404)
}

/** Lets the asker into the factory of an invitation code. */
function joinByCode(ask: Ask, code: unknown) {
  const { db, user } = ask
  if (user.factory_id) refuse('您已加入工厂，请先退出原工厂')
  const factory = invitingFactory(db, code)
  // The invitation stays as it is, so the same code admits others until it expires. No role is
  // passed; the answer below says `worker`, which has to match the one `enterFactory` gives by
  // default.
  enterFactory(ask, user.id, factory.id)
  return { factory_id: factory.id, factory_name: factory.name, factory_role: 'worker' }
}

function createFactory(ask: Ask) {
  const { db, user, body } = ask
  if (user.factory_id) refuse('您已加入工厂，不能再创建')
  const name = text(body.factory_name ?? body.name, 50) || refuse('请输入工厂名称')
  const factory = db.insert('factory', { name })
  enterFactory(ask, user.id, factory.id, { factory_role: 'boss' })
  return { factory_id: factory.id, factory_name: name, factory_role: 'boss' }
}

function answerMembership(api: Api) {
  api.post('/factory/create', createFactory)
  api.post('/factory/invite', newInviteCode)
  api.post('/factory/invite-codes/generate', (ask) => {
    // The result is 1 to 20: 3.7 becomes 3, 50 becomes 20 and -5 becomes 1. Zero and NaN are
    // falsy, so `|| 1` catches them; `Math.max` alone would let NaN through.
    const count = Math.min(20, Math.max(1, Math.trunc(number(ask.body.count)) || 1))
    return { codes: Array.from({ length: count }, () => newInviteCode(ask)) }
  })
  api.get('/factory/invite-code', (ask) => {
    ask.demand('member_mgmt', 'staff.add')
    const valid = ownRows<{ code: string; expires_at: string }>(ask, 'invite_code').filter(
      ({ expires_at }) => expires_at > now(),
    )
    const { code, expires_at } = valid.at(-1) ?? refuse('还没有有效的邀请码，请先生成', 404)
    return { code, invite_code: code, expires_at }
  })
  api.post('/factory/invite-codes/redeem', (ask) => joinByCode(ask, ask.body.code))
  api.post('/factory/leave', (ask) => {
    endMembership(ask, memberOf(ask, ask.user.id))
    return { left: true }
  })

  const suppliersOff = () => featureDisabled('supplier_invite_codes')
  api.get('/factory/supplier-invite-codes', suppliersOff)
  api.post('/factory/supplier-invite-codes/generate', suppliersOff)
  api.delete('/factory/supplier-invite-codes/:code', suppliersOff)
}

/**
 * Limits both what the profile shows and what a save may change.
 */
const PROFILE = ['name', 'industry', 'scale', 'address', 'phone', 'contact_person']

/** All settings in one flat record; each allowance has its switch among them. */
function settings(ask: Ask) {
  const { values, revision } = configOf(ask)
  const allowances = ownRows(ask, 'allowance').map(({ id, enabled }) => [`allowance_${id}`, String(enabled)])
  // An enabled allowance with the id 12 appears as `allowance_12: "1"`. The revision comes last so
  // that no stored value can hide it.
  return { ...values, ...Object.fromEntries(allowances), config_revision: String(revision) }
}

function settingAsked(key: string, value: unknown) {
  // Keys have up to 61 characters and begin with a lower-case letter. `config_revision` is
  // excluded because `settings` adds it as a counter, not as a setting.
  if (!/^[a-z]\w{0,60}$/.test(key) || key === 'config_revision') refuse(`没有这项设置：${key}`)
  const wanted = typeof value === 'boolean' ? String(Number(value)) : text(value)
  if (key === 'production_mode' && !['active', 'dispatch'].includes(wanted)) refuse('没有这种生产模式')
  return wanted
}

function answerSettings(api: Api) {
  api.get('/factory/config', settings)
  api.put('/factory/config', (ask) => {
    ask.demand('factory.settings')
    const { updates, expectedConfigRevision: expected } = ask.body
    if (!updates || typeof updates !== 'object' || Array.isArray(updates)) refuse('没有要保存的设置')
    const current = configOf(ask)
    // Guards against overwriting: if two people load revision 4 and one save raises it to 5, the
    // other's 4 no longer matches and ends in a conflict. Both sides become text because
    // `settings` sends the revision as a string. A request without a revision skips the check.
    if (expected != null && String(expected) !== String(current.revision))
      conflict(
        { config_revision: String(current.revision) },
        { config_revision: expected },
        '设置已被他人修改',
      )
    const values: Record<string, string> = {}
    for (const [key, value] of Object.entries(updates)) {
      const wanted = settingAsked(key, value)
      // `allowance_12` loses its 10 leading characters, which leaves the id 12 to look up among
      // this factory's allowances. Only "1" switches it on. These keys stay out of `values`, so
      // the config gets no second copy of the switch.
      if (!key.startsWith('allowance_')) values[key] = wanted
      else
        ask.db.change('allowance', own(ask, 'allowance', key.slice(10)).id, {
          enabled: Number(wanted === '1'),
        })
    }
    changeConfig(ask, values)
    audit(ask, '设置', `修改设置：${Object.keys(updates).join('、')}`)
    // Read again after the change, so the client gets the revision to send next time.
    return settings(ask)
  })

  const profile = (ask: Ask) => {
    const factory = ask.db.get('factory', ask.factoryId) ?? refuse('工厂不存在', 404)
    return { id: factory.id, ...Object.fromEntries(PROFILE.map((field) => [field, factory[field] ?? ''])) }
  }
  api.get('/factory/settings', profile)
  api.put('/factory/settings', (ask) => {
    ask.demand('factory.settings')
    // Accepts both spellings; `contact_person` is spread later and wins if both are sent.
    const { contactPerson: contact_person, ...body } = ask.body
    const asked = pick({ contact_person, ...body }, ...PROFILE)
    const fields = Object.fromEntries(Object.entries(asked).map(([field, value]) => [field, text(value)]))
    // Only an empty name is refused; a request that leaves the name out passes.
    if (fields.name === '') refuse('请输入工厂名称')
    ask.db.change('factory', ask.factoryId, fields)
    return profile(ask)
  })
  api.get('/factory/audit-logs', (ask) => {
    needBoss(ask)
    const { module = '', page, limit = '50' } = ask.query
    // Matches part of the module's name; without `module` every row passes.
    const rows = ownRows(ask, 'audit').filter((row) => String(row.module).includes(module.trim()))
    return paged(rows.reverse(), { page, pageSize: limit })
  })
}

/** Everything a factory asks for. */
export function answerFactory(api: Api) {
  const families = [
    answerMembership,
    answerSettings,
    answerRights,
    answerOverview,
    answerAnnouncements,
    answerStaff,
    answerGroups,
    answerProducts,
    answerOutput,
    answerPay,
    answerTiers,
    answerStock,
    answerTools,
    answerTrade,
    answerDispatch,
    answerQuality,
    answerEquipment,
    answerPapers,
  ]
  for (const answer of families) answer(api)
  api.get('/factory/progress/dashboard', later('产量看板'))
  api.get('/factory/reconcile', later('核验中心'))
  api.get('/factory/reports/cash-flow-forecast', later('现金流预测'))
  api.get('/factory/staff/pay-equity', later('同工不同酬分析'))
  api.post('/vision/work-report-hint', later('拍照识别报工'))
}
