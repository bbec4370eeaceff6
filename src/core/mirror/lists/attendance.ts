/*
 * Answers attendance questions from the mirrored attendance_records, for the user alone or for the
 * whole factory. Both reads fetch rows from the first day of the month, cut them to that month,
 * and sort them. A local read that returns undefined leaves the answer to `load`.
 */
import { monthOf } from '../../format/dates'
import type { ListReply } from '../../http/readList'
import { type AttendanceRecord, attendanceStats, type AttendanceStats } from '../../model/people/attendance'
import type { StaffMember } from '../../model/people/staff'
import {
  byId,
  firstNotBlank,
  localPage,
  isNotBlank,
  isMine,
  hasOnlyKnownFilters,
  localFirst,
  pageOf,
  type Paging,
  readLocalFirst,
  readLocalTable,
  staffId,
  viewer,
} from './local'

/**
 * Needed after readDays, which sets a first day but no last one. Rows without a punch_date drop
 * out here, so byDayAndName, which calls localeCompare on it, has to come afterwards.
 */
const ofMonth = (rows: AttendanceRecord[], month?: string) =>
  rows.filter(({ punch_date }) => String(punch_date ?? '').startsWith(requestedMonth(month)))

const byDayAndName = (one: AttendanceRecord, other: AttendanceRecord) =>
  other.punch_date.localeCompare(one.punch_date) ||
  String(one.username ?? '').localeCompare(String(other.username ?? ''), 'zh-CN') ||
  one.id - other.id

/**
 * Takes a month or a whole day: '2026-03-15' becomes '2026-03'. Blank text counts as no month.
 */
const requestedMonth = (month?: string) => month?.trim().slice(0, 7) || monthOf()
const readDays = (month?: string) =>
  readLocalFirst<AttendanceRecord>('attendance_records', undefined, { from: `${requestedMonth(month)}-01` })

/** The user's own attendance in a month, by default the current one: see `localFirst`. */
export const ownAttendance = (
  month: string | undefined,
  load: () => Promise<ListReply<AttendanceRecord>>,
): Promise<ListReply<AttendanceRecord>> =>
  localFirst(
    '[attendanceApi] local records read',
    async () => {
      const rows = await readDays(month)
      if (!rows?.length || viewer().id == null) return
      // If the month has rows but none are the user's, the result is an empty page and not a
      // question to the service.
      const own = ofMonth(rows.filter(isMine), month)
      return localPage(own.sort(byDayAndName))
    },
    load,
  )

/** A page of attendance records, with totals of the whole month. */
export type AttendanceMonth = ListReply<AttendanceRecord> & { stats?: AttendanceStats }

/**
 * Everybody's attendance of a month. Only the boss's device reads it from the mirror; all others ask the
 * service.
 */
export const allAttendance = (
  query: Paging & { month?: string },
  load: () => Promise<AttendanceMonth>,
): Promise<AttendanceMonth> =>
  localFirst(
    '[attendanceApi] local allRecords',
    async () => {
      if (!hasOnlyKnownFilters(query, 'month') || viewer().role !== 'boss') return
      const rows = await readDays(query.month)
      if (!rows?.length) return
      const person = byId(await readLocalTable<StaffMember & { username?: string }>('factory_users'), staffId)
      const named = ofMonth(rows, query.month).map((row) => {
        const worker = person.get(String(row.user_id))
        return { ...row, username: firstNotBlank(worker?.name, worker?.username, row.username) }
      })
      // Sorted before the page is cut, or each page would be in order only within itself.
      const list = pageOf(named.sort(byDayAndName), query, 50)
      // One person without a name on this page sends the whole question to the service; names on
      // other pages aren't checked. The totals come from `named`, so they cover the month and not
      // just the page.
      if (list.every(({ username }) => isNotBlank(username)))
        return { ...localPage(list, named.length), stats: attendanceStats(named) }
    },
    load,
  )
