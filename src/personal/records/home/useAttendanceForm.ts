/*
 * Turns one day's entry for monthly pay into one of three requests: an attendance log, a leave, or
 * a work record for overtime or a penalty. An empty record type stands for plain attendance. The
 * popup's shared `submit` receives the check, the question before sending, the request and the
 * callbacks. `buildRequest` bundles the body with its own sender and success message, so the steps
 * after it need not look at the type again.
 */
import { computed, reactive } from 'vue'
import { independentApi } from '@/core/api/independent'
import { shortDayText, todayIsoDate } from '@/core/format/dates'
import { readFen } from '@/core/format/typedNumber'
import type { WriteOptions } from '@/core/http/client'
import type { NewLeave, NewWorkRecord } from '@/core/model/independent'
import { isRestLeaveType } from '@/core/model/people/attendance'
import { confirmed } from '@/ui/forms/ask'
import type { ValidationErrors } from '@/ui/forms/faults'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { rememberRecordMode } from '../recordMemory'
import {
  type AttendanceEntry,
  type AttendanceType,
  blankAttendance,
  leaveQuestion,
  leaveSalaryTip,
} from './attendanceEntry'
import type { PopupFrame } from './useRecordForm'

/** Form for a day of monthly pay: attendance, overtime, a penalty or leave. */
export function useAttendanceForm({ moment, place, faults, submit, close }: PopupFrame) {
  const entry = reactive(blankAttendance())
  const key = useWriteKey()

  // Plain attendance needs no input and passes at once. An amount that reads as 0 is rejected like
  // an unreadable one, because both are falsy.
  function wrong(): ValidationErrors<AttendanceEntry> {
    const { record_type, leave_type, record_amount } = entry
    if (record_type === 'leave') return { leave_type: !leave_type && '请选择假种' }
    if (!record_type || readFen(record_amount)) return {}
    return { record_amount: record_type === 'overtime' ? '请输入加班金额' : '请输入罚款金额' }
  }

  /** The request's body, how to send it, and the message after success. */
  function buildRequest() {
    const { record_type, leave_type, note } = entry
    const { work_date } = moment
    if (!record_type) {
      const body = { work_date, status: 'work' as const, note: note || undefined }
      const day = work_date === todayIsoDate() ? '今天' : shortDayText(work_date)
      return {
        body,
        send: (options: WriteOptions) => independentApi.saveAttendanceLog(body, options),
        done: `已登记${day}出勤（月薪按天折算）`,
      }
    }
    if (record_type === 'leave') {
      // Start and end are the same day, so one entry covers exactly one day of leave.
      const body: NewLeave = {
        type: leave_type,
        start_date: work_date,
        end_date: work_date,
        reason: note || undefined,
        ...moment.recordFields(),
      }
      return {
        body,
        send: (options: WriteOptions) => independentApi.takeLeave(body, options),
        done: `已登记${leave_type}（${isRestLeaveType(leave_type) ? '不扣工资' : '按天扣本月工资'}）`,
      }
    }
    // The order of the spreads matters: the typed note comes after the moment's fields and wins
    // over a note among them, and the place's fields win over everything before them.
    const body: NewWorkRecord = {
      record_type,
      settlement_mode: 'daily' as const,
      amount_cents: readFen(entry.record_amount),
      ...moment.recordFields(),
      note: note || null,
      ...place.buildPlacePayload(),
    }
    return {
      body,
      send: (options: WriteOptions) => independentApi.createRecord(body, options),
      done: record_type === 'overtime' ? '加班费已录入' : '罚款已录入',
    }
  }

  return reactive({
    entry,
    faults,
    leaveSalaryTip: computed(() => leaveSalaryTip(entry.leave_type)),

    // Clears the input of the kind that was left. The salary tip depends on the leave type alone,
    // so an old choice would otherwise keep its tip under overtime or a penalty.
    selectRecordType(type: AttendanceType) {
      entry.record_type = type
      if (type === 'leave') entry.record_amount = ''
      else entry.leave_type = ''
    },

    handleFixedSubmit: () =>
      submit({
        wrong,
        // Only leave asks a question; the other types yield true without opening a dialog.
        confirm: async () => entry.record_type !== 'leave' || confirmed(leaveQuestion(entry.leave_type)),
        body: buildRequest,
        key,
        // The three senders answer with different types, and `saved` ignores the answer, so it is
        // passed on as unknown.
        send: ({ send }, options) => send(options) as Promise<unknown>,
        close() {
          rememberRecordMode('monthly')
          close()
        },
        saved: (_, { done }) => toast.success(done),
      }),

    startEntry() {
      Object.assign(entry, blankAttendance())
      key.renew()
    },
  })
}
export type AttendanceForm = ReturnType<typeof useAttendanceForm>
