/*
 * Follows the wage fields from the agreed wage through typing to the two results: the values for
 * the service and the sentence that explains them. Each step works on the same `fields` object, so
 * the order of calls within a test matters.
 */
import { expect, it } from 'vitest'
import { currentSalaryMonth } from '@/core/format/salaryMonth'
import { typedWages, typeWage, wageNote, wagesFromFields } from './wageForm'

it('replaces the previous wage by the one typed last, and explains the change', () => {
  const packer = { salary_type: 'daily' as const, daily_salary: 210, monthly_salary: null }
  const fields = typedWages(packer)
  expect(wageNote(packer, fields, true)).toMatch(/^现在每天 ¥210\.00.*不另算计件$/)
  expect(wageNote(packer, fields, false)).toMatch(/还没开启考勤打卡，开启前报了工才算一天$/)
  typeWage(fields, 'monthly_salary', '6500', packer)
  expect(wagesFromFields(fields)).toEqual({
    salary_type: 'monthly',
    monthly_salary: 6500,
    daily_salary: 0,
    hourly_rate: 0,
  })
  expect(wageNote(packer, fields, true)).toMatch(/^从今天起每月 ¥6,500\.00.*不再按日薪 ¥210\.00$/)
  // The emptied field held 6500, so the agreed daily 210 is put back first.
  typeWage(fields, 'monthly_salary', '', packer)
  expect(fields).toEqual(typedWages(packer))
  // Here the agreed wage itself is deleted: 210 is restored and then overwritten by the empty
  // text, which leaves piecework.
  typeWage(fields, 'daily_salary', '', packer)
  expect(wageNote(packer, fields, true)).toMatch(/^从今天起按计件/)
  typeWage(fields, 'hourly_rate', '25', packer)
  expect(wageNote(packer, fields, false)).toContain('还没开启考勤打卡')
})

it('keeps the current wage while another field holds 0 or no number', () => {
  const clerk = { salary_type: 'monthly' as const, monthly_salary: 6500 }
  const fields = typedWages(clerk)
  // "0" and "0." aren't above 0, so 6500 stays. "0.5" empties it, and the last "0" replaces a
  // positive amount, which brings 6500 back.
  const wages = ['0', '0.', '0.5', '0'].map((typed) => {
    typeWage(fields, 'daily_salary', typed, clerk)
    return fields.monthly_salary
  })
  expect(wages).toEqual(['6500', '6500', '', '6500'])
  // The "0" left in the daily field doesn't count as a wage.
  expect(wagesFromFields(fields)).toMatchObject({ salary_type: 'monthly', monthly_salary: 6500 })
})

it('a first wage applies from the day of joining only if that is in the current month', () => {
  const typed = { ...typedWages(), monthly_salary: '6200' }
  const joined = (joined_at: string) => wageNote({ joined_at }, typed, true)
  expect(joined(`${currentSalaryMonth()}-01 08:00:00`)).toContain('从入职那天算起')
  expect(joined('2024-01-31 08:00:00')).toMatch(/^从今天起.*保存后可以补/)
})

it('ignores stored wages of another salary type', () => {
  expect(typedWages({ salary_type: 'piece', monthly_salary: 4800 }).monthly_salary).toBe('')
})
