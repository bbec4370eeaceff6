import type { FactoryProfileChanges, FactoryProfile } from '../../../../src/core/model/office/factory'
import type { Api, Ask } from '../../../api'
import { today } from '../../../clock'
import { definedOnly } from '../../../conditions'
import type { AllFields } from '../../../database'
import { flag, plainText, text } from '../../../fields'
import {
  changesWages,
  WAGE_SETTINGS_RIGHT,
  SWITCH_SECTIONS,
} from '../../../../src/core/model/office/switchSections'
import { conflict, refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { audit, auditChanges, notNegative, ownRow, ownRows, positive } from '../base/shared'
import { changeAllowanceTerms, changeConfig, configOf } from '../base/config'
import { needSuperior } from '../base/managedPeople'
import { memberTerms } from '../base/members'
import { mayEarnByPiece } from '../pay/prices'

declare module '../../../database' {
  interface Kinds {
    factory: FactoryFields
  }
}

type FactoryFields = {
  name: string
  industry?: string | null
  scale?: string | null
  address?: string | null
  phone?: string | null
  contact_person?: string | null
}

/** Refuses changes to the full-attendance bonus by a person who can receive it, unless he is the boss. */
function needOthersSalary(ask: Ask) {
  if (memberTerms(ask, ask.user)(today()).salary_type === 'monthly') needSuperior(ask, ask.user.id, '满勤奖')
}
/** Refuses changes to shift allowances by a person who can receive them, unless he is the boss. */
function needOthersShifts(ask: Ask) {
  if (mayEarnByPiece(ask, ask.user)) needSuperior(ask, ask.user.id, '津贴')
}

function timeOfDay(value: unknown) {
  const time = text(value).slice(0, 5)
  return /^([01]\d|2[0-3]):[0-5]\d$/.test(time) ? time : refuse('请填写津贴时段')
}

/** Missing fields stay undefined, so that they aren't changed. */
const optionalText = (value: unknown) => (value === undefined ? undefined : text(value))
const profileAsked = ({ body }: Ask) =>
  ({
    name: optionalText(body.name),
    industry: optionalText(body.industry),
    scale: optionalText(body.scale),
    address: optionalText(body.address),
    phone: optionalText(body.phone),
    contact_person: optionalText(body.contactPerson ?? body.contact_person),
  }) satisfies AllFields<FactoryProfile & Omit<FactoryProfileChanges, 'contactPerson'>>

function profile(ask: Ask): AllFields<FactoryProfile> & { id: number } {
  const factory = ask.db.get('factory', ask.factoryId) ?? refuse('工厂不存在', 404)
  const { id, name, industry, scale, address, phone, contact_person } = factory
  return {
    id,
    name,
    industry: industry ?? '',
    scale: scale ?? '',
    address: address ?? '',
    phone: phone ?? '',
    contact_person: contact_person ?? '',
  }
}

/** All settings as one flat record, including a switch for each allowance. */
function settings(ask: Ask) {
  const { values, revision } = configOf(ask)
  const allowances = ownRows(ask, 'allowance').map(({ id, enabled }) => [`allowance_${id}`, String(enabled)])
  const defaults = { production_mode: 'active', dispatch_enabled: '0' }
  return { ...defaults, ...values, ...Object.fromEntries(allowances), config_revision: String(revision) }
}

const SETTING_NAMES: Record<string, string> = {
  ...Object.fromEntries(
    SWITCH_SECTIONS.flatMap(({ switches }) => switches.map(({ key, label }) => [key, label])),
  ),
  dispatch_enabled: '派工工单',
  full_attendance_days: '满勤天数',
  full_attendance_bonus: '满勤奖',
}

/** Describes a changed setting for the audit log, with its name on the settings page. */
function changeText(ask: Ask, key: string, value: string) {
  if (key === 'production_mode') return `生产模式改为${value === 'dispatch' ? '派工工单' : '主动上报'}`
  const name = key.startsWith('allowance_')
    ? plainText(ask.db.get('allowance', Number(key.slice(10)))?.name)
    : (SETTING_NAMES[key] ?? key)
  if (/_(days|bonus)$/.test(key)) return `${name}改为 ${value}`
  return `${value === '1' ? '开启' : '关闭'}${name}`
}

function settingAsked(key: string, value: unknown) {
  if (!/^[a-z]\w{0,60}$/.test(key) || key === 'config_revision') refuse(`没有这项设置：${key}`)
  const wanted = typeof value === 'boolean' ? String(Number(value)) : text(value)
  if (key === 'production_mode' && !['active', 'dispatch'].includes(wanted)) refuse('没有这种生产模式')
  const days = key === 'full_attendance_days' ? Number(wanted) : 1
  if (!Number.isInteger(days) || days < 1 || days > 31) refuse('满勤天数须为1～31的正整数')
  if (key === 'full_attendance_bonus') notNegative(wanted, '请填写有效的满勤奖')
  return wanted
}

/** Endpoints for the factory's settings, profile and allowances. */
export function answerSettings(api: Api) {
  api.get('/factory/config', settings)
  api.put('/factory/config', (ask) => {
    const { updates, expectedConfigRevision: expected } = ask.body
    if (!updates || typeof updates !== 'object' || Array.isArray(updates)) refuse('没有要保存的设置')
    if (Object.keys(updates).some(changesWages)) ask.demand(WAGE_SETTINGS_RIGHT)
    const current = configOf(ask)
    if (expected != null && String(expected) !== String(current.revision))
      conflict(
        { config_revision: String(current.revision) },
        { config_revision: expected },
        '设置已被他人修改',
      )
    const values: Record<string, string> = {}
    const changes: string[] = []
    for (const [key, value] of Object.entries(updates)) {
      const wanted = settingAsked(key, value)
      changes.push(changeText(ask, key, wanted))
      if (key.startsWith('full_attendance') && wanted !== current.values[key]) needOthersSalary(ask)
      if (!key.startsWith('allowance_')) values[key] = wanted
      else {
        const allowance = ownRow(ask, 'allowance', key.slice(10))
        needOthersShifts(ask)
        const after = ask.db.change('allowance', allowance.id, { enabled: Number(wanted === '1') })
        changeAllowanceTerms(ask, allowance.id, { before: allowance, after })
      }
    }
    changeConfig(ask, values)
    audit(ask, '设置', changes.join('、'))
    return settings(ask)
  })

  api.get('/factory/settings', profile)
  api.put('/factory/settings', (ask) => {
    ask.needUnchanged(profile(ask))
    const fields = definedOnly(profileAsked(ask))
    if (fields.name === '') refuse('请输入工厂名称')
    ask.db.change('factory', ask.factoryId, fields)
    audit(ask, '设置', '修改工厂信息')
    return profile(ask)
  })
  resource(api, '/factory/allowances', 'allowance', {
    after(done, rule, ask) {
      if (done === '新增') changeAllowanceTerms(ask, rule.id, { after: rule })
      auditChanges('津贴')(done, rule, ask)
    },
    check({ name, start_time, end_time, amount, enabled }, ask, before) {
      needOthersShifts(ask)
      const after = {
        name: text(name, 'partner') || refuse('请填写津贴名称'),
        start_time: timeOfDay(start_time),
        end_time: timeOfDay(end_time),
        amount: positive(amount, '请填写津贴金额'),
        enabled: enabled === undefined ? 1 : Number(flag(enabled)),
      }
      if (before) changeAllowanceTerms(ask, before.id, { before, after })
      return after
    },
    beforeDelete(before, ask) {
      needOthersShifts(ask)
      changeAllowanceTerms(ask, before.id, { before })
    },
  })
}
