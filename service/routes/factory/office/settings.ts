/*
 * Reads and changes the factory's switches, its profile and its shift allowances. Switches are
 * stored as text in a configuration with a revision, while each allowance is a row of its own that
 * appears among the settings as "allowance_" and its ID. A change of settings passes the right to
 * change wages, the revision and the check of each value before the configuration is saved.
 * Changes to allowances are also passed to changeAllowanceTerms, whether they come from a switch
 * or from the allowance endpoints. Who could profit from a bonus or allowance himself needs a
 * superior for it.
 */
import type { FactoryProfileChanges, FactoryProfile } from '../../../../src/core/model/office/factory'
import type { Api, ApiRequest } from '../../../api'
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
function needOthersSalary(request: ApiRequest) {
  // The bonus concerns people who have a monthly salary today; others may change it without this
  // check.
  if (memberTerms(request, request.user)(today()).salary_type === 'monthly')
    needSuperior(request, request.user.id, '满勤奖')
}
/** Refuses changes to shift allowances by a person who can receive them, unless he is the boss. */
function needOthersShifts(request: ApiRequest) {
  if (mayEarnByPiece(request, request.user)) needSuperior(request, request.user.id, '津贴')
}

function timeOfDay(value: unknown) {
  // Cuts off seconds, so "08:30:00" becomes "08:30". Hours need two digits and end at 23, so
  // "8:30" and "24:00" are refused.
  const time = text(value).slice(0, 5)
  return /^([01]\d|2[0-3]):[0-5]\d$/.test(time) ? time : refuse('请填写津贴时段')
}

/** Missing fields stay undefined, so that they aren't changed. */
const optionalText = (value: unknown) => (value === undefined ? undefined : text(value))
/**
 * Contains only the known fields, so nothing else from the body can reach the factory's row. The
 * contact is accepted under both spellings, and contactPerson wins if both are sent.
 */
const requestedProfile = ({ body }: ApiRequest) =>
  ({
    name: optionalText(body.name),
    industry: optionalText(body.industry),
    scale: optionalText(body.scale),
    address: optionalText(body.address),
    phone: optionalText(body.phone),
    contact_person: optionalText(body.contactPerson ?? body.contact_person),
  }) satisfies AllFields<FactoryProfile & Omit<FactoryProfileChanges, 'contactPerson'>>

/**
 * Missing values become empty text. The same form is used to answer requests and to find out
 * whether the profile was changed in the meantime.
 */
function profile(request: ApiRequest): AllFields<FactoryProfile> & { id: number } {
  const factory = request.db.get('factory', request.factoryId) ?? refuse('工厂不存在', 404)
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
function settings(request: ApiRequest) {
  const { values, revision } = configOf(request)
  const allowances = ownRows(request, 'allowance').map(({ id, enabled }) => [
    `allowance_${id}`,
    String(enabled),
  ])
  // Stored values follow the defaults and replace them. The revision comes last, so no setting can
  // hide it.
  const defaults = { production_mode: 'active', dispatch_enabled: '0' }
  return { ...defaults, ...values, ...Object.fromEntries(allowances), config_revision: String(revision) }
}

/**
 * Names for the audit log. The switches take theirs from the sections of the settings page, and a
 * key without a name is logged as it is.
 */
const SETTING_NAMES: Record<string, string> = {
  ...Object.fromEntries(
    SWITCH_SECTIONS.flatMap(({ switches }) => switches.map(({ key, label }) => [key, label])),
  ),
  dispatch_enabled: '派工工单',
  full_attendance_days: '满勤天数',
  full_attendance_bonus: '满勤奖',
}

/** Describes a changed setting for the audit log, with its name on the settings page. */
function changeText(request: ApiRequest, key: string, value: string) {
  if (key === 'production_mode') return `生产模式改为${value === 'dispatch' ? '派工工单' : '主动上报'}`
  // The prefix "allowance_" has 10 characters, so "allowance_12" gives the ID 12.
  const name = key.startsWith('allowance_')
    ? plainText(request.db.get('allowance', Number(key.slice(10)))?.name)
    : (SETTING_NAMES[key] ?? key)
  // Days and bonuses are logged with their value, everything else as switched on or off.
  if (/_(days|bonus)$/.test(key)) return `${name}改为 ${value}`
  return `${value === '1' ? '开启' : '关闭'}${name}`
}

function requestedSetting(key: string, value: unknown) {
  // The revision is part of the settings that are sent out, but it is counted by the service and
  // can't be set.
  if (!/^[a-z]\w{0,60}$/.test(key) || key === 'config_revision') refuse(`没有这项设置：${key}`)
  // Settings are stored as text, so true becomes "1" and false becomes "0".
  const wanted = typeof value === 'boolean' ? String(Number(value)) : text(value)
  if (key === 'production_mode' && !['active', 'dispatch'].includes(wanted)) refuse('没有这种生产模式')
  // Other keys get 1, which passes the next check. For the days themselves, "0", "32" and "2.5"
  // are refused.
  const days = key === 'full_attendance_days' ? Number(wanted) : 1
  if (!Number.isInteger(days) || days < 1 || days > 31) refuse('满勤天数须为1～31的正整数')
  if (key === 'full_attendance_bonus') notNegative(wanted, '请填写有效的满勤奖')
  return wanted
}

/** Endpoints for the factory's settings, profile and allowances. */
export function addSettingsRoutes(api: Api) {
  api.get('/factory/config', settings)
  api.put('/factory/config', (request) => {
    const { updates, expectedConfigRevision: expected } = request.body
    if (!updates || typeof updates !== 'object' || Array.isArray(updates)) refuse('没有要保存的设置')
    // One key that affects wages is enough to require the right for the whole request.
    if (Object.keys(updates).some(changesWages)) request.demand(WAGE_SETTINGS_RIGHT)
    const current = configOf(request)
    // Refuses to overwrite settings that someone else has saved since they were read. A request
    // without a revision is not compared. Both sides are converted to text, so 5 and "5" are
    // equal.
    if (expected != null && String(expected) !== String(current.revision))
      conflict(
        { config_revision: String(current.revision) },
        { config_revision: expected },
        '设置已被他人修改',
      )
    // Ordinary settings are collected here and saved together after the loop, whereas allowances
    // are changed one by one within it.
    const values: Record<string, string> = {}
    const changes: string[] = []
    for (const [key, value] of Object.entries(updates)) {
      const wanted = requestedSetting(key, value)
      changes.push(changeText(request, key, wanted))
      // A form may send all settings at once, so the bonus is only an obstacle if its value really
      // differs.
      if (key.startsWith('full_attendance') && wanted !== current.values[key]) needOthersSalary(request)
      if (!key.startsWith('allowance_')) values[key] = wanted
      else {
        // Finds the allowance among the factory's own rows, so the ID of another factory's
        // allowance can't be used.
        const allowance = ownRow(request, 'allowance', key.slice(10))
        needOthersShifts(request)
        const after = request.db.change('allowance', allowance.id, { enabled: Number(wanted === '1') })
        // Gets the row before and after the change, as in the check of the allowance endpoint.
        changeAllowanceTerms(request, allowance.id, { before: allowance, after })
      }
    }
    changeConfig(request, values)
    audit(request, '设置', changes.join('、'))
    return settings(request)
  })

  api.get('/factory/settings', profile)
  api.put('/factory/settings', (request) => {
    // Has to come before the change, since it compares the request with the profile as it is now.
    request.needUnchanged(profile(request))
    // A field that wasn't sent keeps its value, while an empty one is cleared. Only the name can't
    // be emptied.
    const fields = definedOnly(requestedProfile(request))
    if (fields.name === '') refuse('请输入工厂名称')
    request.db.change('factory', request.factoryId, fields)
    audit(request, '设置', '修改工厂信息')
    return profile(request)
  })
  resource(api, '/factory/allowances', 'allowance', {
    // Only a new allowance is passed on here, because it has no ID before it is stored. Changes
    // are passed on in check and deletions in beforeDelete, so doing it here as well would repeat
    // them.
    after(done, rule, request) {
      if (done === '新增') changeAllowanceTerms(request, rule.id, { after: rule })
      auditChanges('津贴')(done, rule, request)
    },
    // Used for new and changed allowances; before is set only for a change. An allowance is
    // enabled unless the request says otherwise.
    check({ name, start_time, end_time, amount, enabled }, request, before) {
      needOthersShifts(request)
      const after = {
        name: text(name, 'partner') || refuse('请填写津贴名称'),
        start_time: timeOfDay(start_time),
        end_time: timeOfDay(end_time),
        amount: positive(amount, '请填写津贴金额'),
        enabled: enabled === undefined ? 1 : Number(flag(enabled)),
      }
      // Follows the checks of all fields, so a refused change doesn't reach the terms.
      if (before) changeAllowanceTerms(request, before.id, { before, after })
      return after
    },
    // The row still exists at this point, so its last state can be passed on. Without a state
    // after the change, it counts as removed.
    beforeDelete(before, request) {
      needOthersShifts(request)
      changeAllowanceTerms(request, before.id, { before })
    },
  })
}
