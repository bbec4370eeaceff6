/*
 * Checks which day is suggested after the last record, and that a suggestion arriving late doesn't
 * replace a day the user has settled on.
 */
import { expect, it, vi } from 'vitest'
import { independentApi } from '@/core/api/independent'
import { dayAfter, shortDayText, todayIsoDate } from '@/core/format/dates'
import { nextWorkDay } from './nextWorkDay'
import { useWorkDay } from './useWorkDay'

// A time after the date is ignored. A last record from today or later gives no suggestion, nor
// does unreadable or missing text.
it.each([
  ['2027-01-04', '2027-01-05'],
  ['2026-12-31 18:00:00', '2027-01-01'],
  ['2027-01-05', undefined],
  ['2027-01-06', undefined],
  ['昨天', undefined],
  [undefined, undefined],
])('after a record of %s, suggests %s on January 5', (last, next) =>
  expect(nextWorkDay(last, '2027-01-05')).toBe(next),
)

it('suggests the day after the last record, unless the user chose or submitted a day', async () => {
  const today = todayIsoDate()
  const [last, next] = [dayAfter(today, -3), dayAfter(today, -2)]
  vi.spyOn(independentApi, 'getRecords').mockResolvedValue({ list: [{ id: 1, work_date: last }], total: 1 })
  const day = useWorkDay()
  await day.followLastEntry()
  expect(day.work_date).toBe(next)
  expect(day.hint).toBe(
    `已自动顺延到 ${shortDayText(next)}（上一笔记的是 ${shortDayText(last)}），可手动改回`,
  )
  day.choose(`${today}T09:30`)
  expect([day.work_time, day.hint]).toEqual([`${today}T09:30`, ''])

  for (const fix of [
    (late: typeof day) => late.choose(`${today}T10:00`),
    (late: typeof day) => late.keepDay(),
  ]) {
    const late = useWorkDay()
    // The request is still pending when `fix` runs, so this covers the check that
    // `followLastEntry` makes after its await, not one made before it.
    const response = late.followLastEntry()
    fix(late)
    await response
    expect([late.work_date, late.hint]).toEqual([today, ''])
  }
})
