/*
 * Checks the texts shown for a day of attendance and the way the rules travel through the form's
 * text fields and back. The dates that are compared with the clock lie far in the past or future.
 */
import { expect, it } from 'vitest'
import type { AttendanceRecord } from '@/core/model/people/attendance'
import { dayDetail, rulesForm, rulesOf, todayTag, wrongInRules } from './attendanceDay'

/**
 * `shift_end` is left out on purpose: undefined isn't null, so neither note about a missing
 * clock-out appears unless a case sets it.
 */
const day = (more: Partial<AttendanceRecord>): AttendanceRecord => ({
  id: 1,
  user_id: 1,
  punch_date: '2027-03-05',
  punch_in: '08:00:00',
  status: 'normal',
  late_minutes: 0,
  early_minutes: 0,
  fine_amount: 0,
  ...more,
})

it.each([
  [undefined, '未打卡'],
  [day({ punch_in: null, status: 'absent' }), '未打卡'],
  [day({ status: 'late', late_minutes: 9, early_minutes: 4 }), '迟到'],
  [day({ status: 'early', early_minutes: 4 }), '已打卡'],
  [day({}), '正常'],
])('shows today’s record %o as %s', (record, text) => {
  // The tag brings its own table, so the label has to be looked up by the returned code.
  const [code, table] = todayTag(record)
  expect(table[code]?.[0]).toBe(text)
})

it('lists only what was wrong with a day', () => {
  expect(dayDetail(day({}))).toBe('上班: 08:00 | 下班: --')
  expect(dayDetail(day({ late_minutes: 9, fine_amount: 5 }))).toBe(
    '上班: 08:00 | 下班: -- · 迟到9分 · 罚¥5.00元',
  )
  // This shift end has passed, so hours count up to 17:00; the one in 2999 below hasn't, so
  // nothing is added.
  expect(dayDetail(day({ shift_end: '2020-03-05 17:00:00' }))).toBe(
    '上班: 08:00 | 下班: -- · 未打下班卡，工时算到17:00',
  )
  expect(dayDetail(day({ punch_date: '2020-03-05', shift_end: null }))).toContain('没有算工时')
  expect(dayDetail(day({ shift_end: '2999-03-05 17:00:00' }))).toBe('上班: 08:00 | 下班: --')
})

it('keeps all rules unchanged through the form, also a grace period of 0', () => {
  const rules = {
    work_start: '08:30:00',
    work_end: '17:30:00',
    work_days: '12345',
    late_threshold: 0,
    early_threshold: 10,
    late_fine: 5.5,
    early_fine: 0,
    absent_fine: 50,
  }
  // "08:30:00" is cut to "08:30" for the form and gets its seconds back.
  expect(rulesOf(rulesForm(rules))).toEqual(rules)
  // 7.5 minutes are cut to 7, unreadable minutes become 5, and an empty fine becomes 0.
  expect(
    rulesOf({ ...rulesForm({}), late_threshold: '7.5', early_threshold: 'x', late_fine: '' }),
  ).toMatchObject({ late_threshold: 7, early_threshold: 5, late_fine: 0 })
})

it('reads a fine in full-width digits, and rejects unreadable text instead of saving 0', () => {
  expect(rulesOf({ ...rulesForm({}), late_fine: '２０．５' })).toMatchObject({ late_fine: 20.5 })
  expect(wrongInRules({ ...rulesForm({}), late_fine: '', absent_fine: '五十' })).toEqual({
    late_fine: false,
    early_fine: false,
    absent_fine: '请填写有效罚款金额',
  })
})
