import {
  attendanceStats,
  type AttendanceToday,
  isWorkDay,
} from '../../../../src/core/model/people/attendance'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Account } from '../../../accounts'
import { type Api, type ApiRequest, DAYS_LATE } from '../../../api'
import { addDays, monthOf } from '../../../clock'
import { between, since, within } from '../../../conditions'
import type { Fields, Row, AllFields } from '../../../database'
import { fenOf, flag, requestedMonth, number, plainText, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { ownRules, type Rules, rulesOf, rulesOn, DEFAULT_RULES } from '../base/attendanceRules'
import { changeConfig, configOf } from '../base/config'
import { audit, byId, needBoss, notNegative, ownRows, yuanOf } from '../base/shared'
import type { Attendance } from '../base/rows'
import { updateWages } from '../pay/statements'
import { visiblePeople } from '../base/managedPeople'
import { membersOf } from '../base/members'

const isSwitchedOn = ({ values }: { values: Record<string, string> }) => values.attendance_enabled === '1'

/** Normalizes a time: "8:30" becomes "08:30:00". */
function timeOfDay(value: unknown) {
  const [, hours = '', rest = '', seconds = ':00'] =
    /^([01]?\d|2[0-3])(:[0-5]\d)(:[0-5]\d)?$/.exec(text(value)) ?? refuse('请填写正确的时间，如 08:00')
  return hours.padStart(2, '0') + rest + seconds
}
function requestedMinutes(value: unknown) {
  const minutes = number(value)
  return Number.isInteger(minutes) && minutes >= 0 && minutes < 720 ? minutes : refuse('宽限请填写整数分钟')
}
const requestedFine = (value: unknown) => yuanOf(fenOf(notNegative(value, '请填写有效罚款金额')))

const requestedRules = (fields: Fields): Rules => ({
  work_start: timeOfDay(fields.work_start),
  work_end: timeOfDay(fields.work_end),
  work_days: [...new Set(text(fields.work_days))]
    .filter((day) => /[1-7]/.test(day))
    .sort()
    .join(''),
  late_threshold: requestedMinutes(fields.late_threshold),
  early_threshold: requestedMinutes(fields.early_threshold),
  late_fine: requestedFine(fields.late_fine),
  early_fine: requestedFine(fields.early_fine),
  absent_fine: requestedFine(fields.absent_fine),
})

const DAY = 1440
const minutesOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))

/**
 * The day on which the shift at this moment began, and the minutes from that day's midnight to the moment.
 */
export function shiftOf({ work_start }: Pick<Rules, 'work_start'>, moment: string) {
  const [day, minutes] = [moment.slice(0, 10), minutesOf(moment.slice(11))]
  const isPastMidnight = minutes < minutesOf(work_start) - DAY / 2
  return isPastMidnight ? { day: addDays(day, -1), minutes: minutes + DAY } : { day, minutes }
}

/** Minutes between the start of work and a later punch-in; 0 within the tolerance. */
export function lateBy(rules: Rules, minutes: number) {
  const late = minutes - minutesOf(rules.work_start)
  return late > rules.late_threshold ? late : 0
}
const endOf = ({ work_start, work_end }: Rules) => minutesOf(work_end) + (work_end > work_start ? 0 : DAY)
/** Minutes between an early punch-out and the end of work; 0 within the tolerance. */
export function earlyBy(rules: Rules, minutes: number) {
  const left = endOf(rules) - minutes
  return left > rules.early_threshold ? left : 0
}

/** When a shift ends that began at this minute of the day; null if it began after the regular end. */
const shiftEnd = (rules: Rules, day: string, minutes: number) =>
  endOf(rules) > minutes ? `${addDays(day, Math.floor(endOf(rules) / DAY))} ${rules.work_end}` : null

/** In minutes. A punch-out after more than this doesn't end the shift. */
const LONGEST_SHIFT = 18 * 60

const rowsOfDays = (request: ApiRequest, from: string, until: string) =>
  ownRows(request, 'attendance', { user_id: request.user.id, punch_date: between(from, until) })

const startMinutes = (rules: Rules, { punch_date, punch_in }: Attendance) =>
  shiftOf(rules, `${punch_date} ${punch_in}`).minutes

/** The shift that a punch-out ends: the latest one that began before it, possibly yesterday. */
function shiftToEnd(request: ApiRequest, rules: Rules, moment: string) {
  const day = moment.slice(0, 10)
  const begun = rowsOfDays(request, addDays(day, -1), day).filter(({ punch_in }) => punch_in)
  return begun
    .map((row) => ({ row, minutes: minutesOf(moment.slice(11)) + (row.punch_date < day ? DAY : 0) }))
    .filter(({ row, minutes }) => {
      const worked = minutes - startMinutes(rules, row)
      return worked >= 0 && worked < LONGEST_SHIFT
    })
    .sort((one, other) => other.row.punch_date.localeCompare(one.row.punch_date))[0]
}

const statusOf = ({ late_minutes, early_minutes }: Pick<Attendance, 'late_minutes' | 'early_minutes'>) =>
  late_minutes ? 'late' : early_minutes ? 'early' : 'normal'

function saveDay(
  request: ApiRequest,
  day: string,
  row: Row<Attendance> | undefined,
  punch: Partial<Attendance>,
) {
  const { db, user, factoryId } = request
  const nothing = { late_minutes: 0, early_minutes: 0, late_fine: 0, early_fine: 0 }
  const before =
    row && !isAbsence(row) ? row : { ...nothing, punch_in: null, punch_out: null, shift_end: null }
  const next = { ...nothing, ...before, ...punch }
  const fields = {
    ...next,
    status: statusOf(next),
    fine_amount: yuanOf(fenOf(next.late_fine) + fenOf(next.early_fine)),
  }
  const saved = row
    ? db.change('attendance', row.id, fields)
    : db.insert('attendance', {
        ...fields,
        factory_id: factoryId,
        user_id: user.id,
        username: user.nickname,
        punch_date: day,
      })
  updateWages(request, user.id, monthOf(day))
  return saved
}

/**
 * Returns the rules at the time of the punch, which may arrive later. Refuses if attendance was switched off
 * then.
 */
function punchRules(request: ApiRequest) {
  // Dated today instead, it would change the pay of the wrong day.
  if (request.isTooLate) refuse(`打卡已过去 ${DAYS_LATE} 天以上，不能再入账，请联系老板补发`)
  const [config, rules] = [configOf(request), ownRules(request)]
  if (!isSwitchedOn(config.id ? request.asEntered('config', config) : config)) refuse('工厂没有启用打卡')
  return rules && rules.created_at <= request.enteredAt
    ? request.asEntered('attendance_rules', rules)
    : DEFAULT_RULES
}

/** Stores the earliest punch-in of a day, in whichever order they arrive. */
function punchIn(request: ApiRequest) {
  const rules = punchRules(request)
  const { day, minutes } = shiftOf(rules, request.enteredAt)
  const [row] = rowsOfDays(request, day, day)
  const time = request.enteredAt.slice(11)
  const isKnown = row?.punch_in && shiftOf(rules, `${day} ${row.punch_in}`).minutes <= minutes
  if (isKnown) return { ...row, message: `今天 ${row.punch_in!.slice(0, 5)} 已打过上班卡` }
  recordMissedDay(request, day)
  const late_minutes = lateBy(rules, minutes)
  const late_fine = late_minutes ? rules.late_fine : 0
  const saved = saveDay(request, day, row, {
    punch_in: time,
    late_minutes,
    late_fine,
    shift_end: shiftEnd(rules, day, minutes),
  })
  return { ...saved, message: late_minutes ? `已打卡，迟到${late_minutes}分钟` : '打卡成功' }
}

function punchOut(request: ApiRequest) {
  const rules = punchRules(request)
  const ending = shiftToEnd(request, rules, request.enteredAt)
  // A delayed punch-out may arrive before its punch-in.
  if (!ending && !request.wasQueued) refuse('请先打上班卡')
  const shift = shiftOf(rules, request.enteredAt)
  const { minutes } = ending ?? shift
  const row = ending?.row ?? rowsOfDays(request, shift.day, shift.day)[0]
  const day = row?.punch_date ?? shift.day
  const time = request.enteredAt.slice(11)
  const begun = row?.punch_in ? startMinutes(rules, row) : 0
  const minutesOut = (out: string) => minutesOf(out) + (minutesOf(out) < begun ? DAY : 0)
  if (row?.punch_out && minutesOut(row.punch_out) <= minutes)
    return { ...row, message: `${row.punch_out.slice(0, 5)} 已打过下班卡` }
  const early_minutes = earlyBy(rules, minutes)
  const early_fine = early_minutes ? rules.early_fine : 0
  const saved = saveDay(request, day, row, { punch_out: time, early_minutes, early_fine })
  return { ...saved, message: early_minutes ? `已打卡，早退${early_minutes}分钟` : '打卡成功' }
}

function ownToday(request: ApiRequest): AllFields<AttendanceToday> {
  const rules = rulesOf(request)
  const { day } = shiftOf(rules, request.enteredAt)
  const [row] = rowsOfDays(request, day, day)
  const ending = shiftToEnd(request, rules, request.enteredAt)?.row
  const isOn = isSwitchedOn(configOf(request))
  const open = ending && !ending.punch_out ? ending : undefined
  return {
    enabled: isOn,
    record: (row?.punch_in ? row : open) ?? row ?? null,
    can_punch_in: isOn && !row?.punch_in,
    can_punch_out: isOn && Boolean(open),
  }
}

// ---- absences

const isAbsence = ({ status }: Attendance) => status === 'absent'

/**
 * Deletes absences from the first to the last of these days, because the person worked, was on leave or had
 * left. Doesn't update his wages.
 */
export function removeAbsences(request: ApiRequest, userId: number, days: string[]) {
  const [first = '', last = ''] = [days[0], days.at(-1)]
  const rows = ownRows(request, 'attendance', { user_id: userId, punch_date: between(first, last) })
  for (const row of rows.filter(isAbsence)) request.db.remove('attendance', row.id)
}

/**
 * Workers who neither punched in, reported work nor requested leave on a day. Returns none for days off, and
 * none if less than half of the workers came. The day of joining doesn't count.
 */
function absentOn(request: ApiRequest, day: string) {
  if (!isWorkDay(rulesOn(request, day).work_days, day)) return []
  const workers = membersOf(request).filter(
    ({ factory_role, joined_at }) => isShopFloor(factory_role) && text(joined_at).slice(0, 10) < day,
  )
  const rows = ownRows(request, 'attendance', { punch_date: day })
  const came = new Set(rows.filter((row) => !isAbsence(row)).map(({ user_id }) => user_id))
  if (workers.filter(({ id }) => came.has(id)).length * 2 < workers.length) return []
  const leaves = ownRows(request, 'leave_request').filter(
    ({ status, start_date, end_date }) => status !== 'rejected' && start_date <= day && day <= end_date,
  )
  const accountedFor = [...rows, ...ownRows(request, 'output', { work_date: day }), ...leaves]
  const known = new Set(accountedFor.map(({ user_id }) => user_id))
  return workers.filter(({ id }) => !known.has(id))
}

function insertAbsences(request: ApiRequest, day: string, people: Account[]) {
  const { absent_fine } = rulesOn(request, day)
  for (const { id, nickname } of people) {
    request.db.insert('attendance', {
      factory_id: request.factoryId,
      user_id: id,
      username: nickname,
      punch_date: day,
      punch_in: null,
      punch_out: null,
      shift_end: null,
      status: 'absent',
      late_minutes: 0,
      early_minutes: 0,
      fine_amount: absent_fine,
    })
    updateWages(request, id, monthOf(day))
  }
}

/** The first punch of a day records who was absent on the last day with punches. */
function recordMissedDay(request: ApiRequest, day: string) {
  if (ownRows(request, 'attendance', { punch_date: day }).length) return
  const before = ownRows(request, 'attendance', { punch_date: between(addDays(day, -10), addDays(day, -1)) })
  const last = before
    .map(({ punch_date }) => punch_date)
    .sort()
    .at(-1)
  if (last) insertAbsences(request, last, absentOn(request, last))
}

/** Records absences for refused leave, on the days that have already been checked for absences. */
export function markRefusedLeaveAbsent(request: ApiRequest, userId: number, days: string[]) {
  const isClosed = (day: string) =>
    request.db.first('attendance', { factory_id: request.factoryId, punch_date: since(addDays(day, 1)) })
  for (const day of days.filter(isClosed)) {
    const absent = absentOn(request, day).filter(({ id }) => id === userId)
    insertAbsences(request, day, absent)
  }
}

// ---- monthly records

const newestFirst = (one: Row<Attendance>, other: Row<Attendance>) =>
  other.punch_date.localeCompare(one.punch_date) ||
  plainText(one.username).localeCompare(plainText(other.username), 'zh-CN') ||
  one.id - other.id

function monthOfAll(request: ApiRequest) {
  const people = visiblePeople(request, 'attendance.read')
  const members = byId(membersOf(request))
  const rows = ownRows(request, 'attendance', {
    ...people.rows(),
    punch_date: within(requestedMonth(request.query)),
  })
    .map((row) => ({ ...row, username: members.get(row.user_id)?.nickname ?? plainText(row.username) }))
    .sort(newestFirst)
  return { ...paged(rows, request.query, 50), stats: attendanceStats(rows) }
}

/** Endpoints for punching in and out, for the attendance rules, and for reading the records. */
export function addAttendanceRoutes(api: Api) {
  // Hourly pay depends on punches, so they are accepted even if the person has left before they arrive.
  api.post('/attendance/punch-in', (request) => punchIn(request.asOfEntry))
  api.post('/attendance/punch-out', (request) => punchOut(request.asOfEntry))
  api.get('/attendance/today', ownToday)
  api.get('/attendance/records', (request) => {
    const punch_date = within(requestedMonth(request.query))
    return paged(
      ownRows(request, 'attendance', { user_id: request.user.id, punch_date }).sort(newestFirst),
      {},
    )
  })
  api.get('/attendance/all-records', monthOfAll)

  api.get('/attendance/rules', (request) => rulesOf(request))
  api.put('/attendance/rules', (request) => {
    needBoss(request)
    const before = ownRules(request)
    const rules = requestedRules({ ...DEFAULT_RULES, ...before, ...request.body })
    audit(request, '考勤', `考勤规则改为 ${rules.work_start.slice(0, 5)}～${rules.work_end.slice(0, 5)}`)
    if (before) return request.db.change('attendance_rules', before.id, rules)
    return request.db.insert('attendance_rules', { ...rules, factory_id: request.factoryId })
  })
  api.get('/attendance/settings/enabled', (request) => ({ enabled: isSwitchedOn(configOf(request)) }))
  api.put('/attendance/settings/enabled', (request) => {
    needBoss(request)
    const enabled = flag(request.body.enabled)
    changeConfig(request, { attendance_enabled: enabled ? '1' : '0' })
    audit(request, '设置', `${enabled ? '开启' : '关闭'}考勤打卡`)
    return { enabled }
  })
}
