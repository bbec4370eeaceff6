import { serviceNow } from '@/core/clock'
import { factoryToday } from '@/core/format/dates'
import { yuanText } from '@/core/format/money'
import { readDecimal, readTyped } from '@/core/format/typedNumber'
import {
  type AttendanceRecord,
  type AttendanceRules,
  type AttendanceToday,
  USUAL_WORK_DAYS,
} from '@/core/model/people/attendance'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Labels of day states in the boss's list. */
export const DAY_STATES: StatusTable = {
  normal: ['正常', 'good'],
  late: ['迟到', 'bad'],
  early: ['早退', 'warn'],
  absent: ['缺勤', 'bad'],
}
/** Day states as employees see their own: leaving early is marked as bad too, because it may cost a fine. */
export const OWN_DAY_STATES: StatusTable = { ...DAY_STATES, early: ['早退', 'bad'] }

/**
 * The end of the shift (HH:MM), up to which hours are counted if the employee forgot to clock out. Undefined
 * before that time, or if the employee did clock out.
 */
export const assumedEnd = ({ punch_in, punch_out, shift_end }: AttendanceRecord) =>
  punch_in && !punch_out && shift_end && Date.parse(`${shift_end.replace(' ', 'T')}+08:00`) <= serviceNow()
    ? shift_end.slice(11, 16)
    : undefined

/**
 * No hours are paid for a past day on which the employee clocked in after the shift and never clocked out.
 */
const isUncounted = ({ punch_in, punch_out, shift_end, punch_date }: AttendanceRecord) =>
  punch_in && !punch_out && shift_end === null && punch_date < factoryToday()

/**
 * One line about a day: arrival and departure, then a missing clock-out, lateness, early departure and fines,
 * if any.
 */
export function dayDetail(day: AttendanceRecord): string {
  const { punch_in, punch_out, late_minutes, early_minutes, fine_amount } = day
  return [
    `上班: ${punch_in?.slice(0, 5) || '--'} | 下班: ${punch_out?.slice(0, 5) || '--'}`,
    assumedEnd(day) && `未打下班卡，工时算到${assumedEnd(day)}`,
    isUncounted(day) && '未打下班卡，没有算工时',
    late_minutes > 0 && `迟到${late_minutes}分`,
    early_minutes > 0 && `早退${early_minutes}分`,
    Number(fine_amount) > 0 && `罚${yuanText(fine_amount)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

type Tag = [code: string, of: StatusTable]
const tag = (...shown: StatusTable[string]): Tag => ['now', { now: shown }]

/** Status tag for today. A late arrival takes precedence over an early departure. */
export function todayTag(record: AttendanceToday['record']): Tag {
  if (!record?.punch_in) return tag('未打卡')
  if (record.status === 'late' || record.late_minutes > 0) return tag('迟到', 'bad')
  return record.early_minutes > 0 ? tag('已打卡', 'warn') : tag('正常', 'good')
}

type RulesForm = Record<keyof AttendanceRules, string>

/** The form's text fields for the given rules, with defaults for missing ones. */
export const rulesForm = (rules: Partial<AttendanceRules>): RulesForm => ({
  work_start: (rules.work_start || '08:00:00').slice(0, 5),
  work_end: (rules.work_end || '17:00:00').slice(0, 5),
  work_days: rules.work_days ?? USUAL_WORK_DAYS,
  late_threshold: String(rules.late_threshold ?? 5),
  early_threshold: String(rules.early_threshold ?? 5),
  late_fine: String(rules.late_fine ?? 0),
  early_fine: String(rules.early_fine ?? 0),
  absent_fine: String(rules.absent_fine ?? 0),
})

const minutes = (text: string) => Math.trunc(readDecimal(text) ?? 5)

/** Messages for fines that aren't numbers. An empty fine is valid and counts as 0. */
export function wrongInRules({ late_fine, early_fine, absent_fine }: RulesForm) {
  const wrong = (text: string) => Number.isNaN(readTyped(text)) && '请填写有效罚款金额'
  return {
    late_fine: wrong(late_fine),
    early_fine: wrong(early_fine),
    absent_fine: wrong(absent_fine),
  }
}

/** Converts the form's text fields back to rules. Missing or invalid minutes become 5. */
export const rulesOf = (form: RulesForm): AttendanceRules => ({
  work_start: `${form.work_start}:00`,
  work_end: `${form.work_end}:00`,
  work_days: form.work_days,
  late_threshold: minutes(form.late_threshold),
  early_threshold: minutes(form.early_threshold),
  late_fine: readTyped(form.late_fine),
  early_fine: readTyped(form.early_fine),
  absent_fine: readTyped(form.absent_fine),
})

const NAMES = '一二三四五六日'
/** The days to choose from, with the values "1" (Monday) to "7". */
export const WEEKDAYS = [...NAMES].map((name, place) => ({ value: String(place + 1), label: `周${name}` }))
/** For example "周一、二、三、四、五"; "无" for an empty text. Without an argument, the usual days. */
export const workDaysText = (work_days = USUAL_WORK_DAYS) =>
  work_days ? `周${[...work_days].map((day) => NAMES[Number(day) - 1]).join('、')}` : '无'
