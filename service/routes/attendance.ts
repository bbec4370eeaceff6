/*
 * Keeps the days that independent workers mark as worked, rest or leave, and the salary agreed for
 * a month. A change passes isLatestChange before markDay or unmarkDay writes it, because changes
 * can arrive out of order and the one entered last must win. Leave also adds a work record with an
 * amount of 0, which is removed when the day is marked again. attendanceMonth combines marks,
 * agreement and earnings into the summary of a month.
 */
import type { AttendanceMonth, NewLeave } from '../../src/core/model/independent'
import { isRestLeaveType } from '../../src/core/model/people/attendance'
import type { Api, ApiRequest } from '../api'
import { addDays, daysOfMonth, today } from '../clock'
import type { Database, AllFields } from '../database'
import { earningsOf, total } from '../earnings'
import { amountFen, isMonth, requestedMonth, number, text, wholeFen, workDay } from '../fields'
import { refuse } from '../refusal'
import { type WorkDayFields, type WorkMonthFields, recordsOf } from '../workBook'

/** Sets the mark of a day. It replaces the previous mark and its leave record. */
function markDay(db: Database, fields: WorkDayFields) {
  const day = { user_id: fields.user_id, work_date: fields.work_date }
  unmarkDay(db, day)
  return db.insert('work_day', fields)
}

function unmarkDay(db: Database, day: { user_id: number; work_date: string }) {
  for (const mark of db.find('work_day', day)) db.remove('work_day', mark.id)
  // Only leave records are removed; records of work done on that day stay.
  for (const leave of db.find('work_record', { ...day, record_type: 'leave' }))
    db.remove('work_record', leave.id)
}

/** When the mark of a day was last set or removed. */
interface DayChange {
  user_id: number
  work_date: string
  entered_ms: number
}

declare module '../database' {
  interface Kinds {
    /**
     * This row stays when the mark is removed, so the time of a removal is remembered too.
     */
    day_word: DayChange
  }
}

/**
 * Whether this is the latest change for the day by time of entry. If so, that time is stored; if not, the
 * change arrived late and must be ignored.
 */
function isLatestChange({ db, user, enteredMs: entered_ms }: ApiRequest, work_date: string) {
  const ownDay = { user_id: user.id, work_date }
  const last = db.first('day_word', ownDay)
  // An equal time passes, so a repeated request is applied again with the same result. A change
  // entered at 9:00 that arrives after one entered at 10:00 is turned away. After true, the caller
  // must write the change, because its time is already stored.
  if (last && last.entered_ms > entered_ms) return false
  if (last) db.change('day_word', last.id, { entered_ms })
  else db.insert('day_word', { ...ownDay, entered_ms })
  return true
}

/**
 * Marks a day as leave or rest, depending on the type, and adds a leave record in both cases. Returns the
 * mark, which replaces any earlier one.
 */
export function addLeave(
  db: Database,
  { user_id, work_date, type: work_content, work_time, shift, reason = '' }: DayOff,
) {
  const status = isRestLeaveType(work_content) ? 'rest' : 'leave'
  // Has to come before the insert below: markDay deletes the day's leave records and would delete
  // the new one too.
  const mark = markDay(db, { user_id, work_date, status, note: reason })
  db.insert('work_record', {
    user_id,
    record_type: 'leave',
    settlement_mode: 'daily',
    work_content,
    work_date,
    work_time: work_time ?? null,
    shift: shift ?? null,
    place_id: null,
    temporary_location: null,
    paid_on_workday: 0,
    amount_cents: 0,
    paid_cents: 0,
    note: reason || null,
    deleted_at: null,
  })
  return mark
}
/** One day of a leave request. */
type DayOff = AllFields<NewLeave, 'start_date' | 'end_date'> & { user_id: number }

function markLeave(request: ApiRequest) {
  const { db, user, body } = request
  // After a registration, clients send an invitation code to this address, without any leave.
  if (!body.type && !body.work_date && !body.start_date) return { marked: 0 }
  request.needOwnWork()
  const type = text(body.type, 'word') || refuse('请选择假种')
  const first = workDay(body.start_date ?? body.work_date)
  const last = workDay(body.end_date ?? first)
  // Both ends count, so a request covers at most 31 days: from 1 March, 31 March is accepted as
  // the end and 1 April is refused.
  if (last < first || last > addDays(first, 30)) refuse('请假日期不正确')
  const days = []
  for (let day = first; day <= last; day = addDays(day, 1)) {
    // A day with a later change is skipped, while the other days of the request are still marked.
    // The work time goes only to the day it starts with, so in a leave of three days at most one
    // record has it.
    if (!isLatestChange(request, day)) continue
    days.push(
      addLeave(db, {
        user_id: user.id,
        work_date: day,
        type,
        work_time: text(body.work_time).startsWith(day) ? text(body.work_time) : undefined,
        shift: text(body.shift) || undefined,
        reason: text(body.reason, 'note'),
      }),
    )
  }
  // The first mark is included for requests about a single day. If every day was skipped, days[0]
  // is undefined, the spread adds nothing, and the reply is just a count of 0.
  return { ...days[0], marked: days.length }
}

function attendanceMonth({ db, user, query }: ApiRequest): AllFields<AttendanceMonth> {
  const month = requestedMonth(query)
  const own = { user_id: user.id }
  const agreement = db.first('work_month', { ...own, salary_month: month })
  const logs = db
    .find('work_day', own)
    .filter(({ work_date }) => work_date.startsWith(month))
    .sort((a, b) => a.work_date.localeCompare(b.work_date))
  const count = (status: string) => logs.filter((log) => log.status === status).length
  // Counts days up to today, so a future month has 0. Leave can be marked ahead, so the
  // subtraction below is kept from going negative: 10 past days with 12 marks give 0 unmarked
  // days.
  const past = daysOfMonth(month).filter((day) => day <= today()).length
  const amount = total(earningsOf(db, user, month).filter(({ kind }) => kind === 'attendance'))
  // Without an agreement there is no pay part. With 650000 cents for 26 full days, the daily
  // average is 25000 cents, and capped becomes true at 27 worked days.
  return {
    engine: agreement ? 'attendance' : 'legacy',
    agreement: agreement ?? null,
    logs,
    summary: {
      workDays: count('work'),
      restDays: count('rest'),
      leaveDays: count('leave'),
      unmarkedDays: Math.max(0, past - logs.length),
    },
    pay: agreement
      ? {
          amount_cents: amount,
          work_days: count('work'),
          daily_average_cents: wholeFen(agreement.monthly_salary_cents / agreement.full_attendance_days),
          capped: count('work') > agreement.full_attendance_days,
        }
      : null,
  }
}

function saveAgreement({ db, user, body }: ApiRequest) {
  const month = text(body.salary_month)
  if (!isMonth(month)) refuse('月份不正确')
  const days = number(body.full_attendance_days)
  // Number.isInteger is also false for NaN, so input that isn't a number is refused here. The
  // lower bound matters because attendanceMonth divides by this value.
  if (!(Number.isInteger(days) && days > 0 && days <= 31)) refuse('请输入满勤天数')
  if (recordsOf(db, user.id, month).some((record) => record.settlement_mode === 'monthly'))
    refuse('该月已记过月薪，请先删除那条记录，避免重复计薪')
  const agreed = { user_id: user.id, salary_month: month }
  const fields: WorkMonthFields = {
    ...agreed,
    monthly_salary_cents: amountFen(body.monthly_salary_cents, '请输入约定月薪'),
    full_attendance_days: days,
  }
  // A user has one agreement per month, so saving again overwrites its figures.
  const before = db.first('work_month', agreed)
  return before ? db.change('work_month', before.id, fields) : db.insert('work_month', fields)
}

/** Endpoints for independent workers: marked days, leave, and the agreed monthly salary. */
export function addAttendanceRoutes(api: Api) {
  api.get('/independent/attendance/months', ({ db, user }) => db.find('work_month', { user_id: user.id }))
  api.post('/independent/attendance/months', saveAgreement)
  api.get('/independent/attendance/logs', attendanceMonth)
  api.post('/independent/attendance/logs', (request) => {
    request.needOwnWork()
    const { db, user, body } = request
    const status = text(body.status)
    if (status !== 'work' && status !== 'rest' && status !== 'leave') refuse('打卡状态不正确')
    const fields: WorkDayFields = {
      user_id: user.id,
      work_date: workDay(body.work_date),
      status,
      note: text(body.note, 'note'),
    }
    const { user_id, work_date } = fields
    // A late change isn't treated as an error: the reply is the mark that already holds for the
    // day.
    if (!isLatestChange(request, work_date)) return db.first('work_day', { user_id, work_date })
    return markDay(db, fields)
  })
  api.delete('/independent/attendance/logs/:day', (request) => {
    const day = request.params.day ?? ''
    // Asking first also stores the time of the removal, so a mark that was entered earlier but
    // sent later doesn't come back.
    if (isLatestChange(request, day)) unmarkDay(request.db, { user_id: request.user.id, work_date: day })
  })
  api.post('/independent/mark-leave', markLeave)
}
